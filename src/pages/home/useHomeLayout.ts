import { computed } from 'vue'
import { useFeatureTools } from '@/components/home/useFeatureTools'
import { sendHomeChoices, useHomeChoices } from '@/components/home/useHomeChoices'
import { usePinnedCharts } from '@/components/home/usePinnedCharts'
import { onShow } from '@/platform/pageLifecycle'
import { isHomeModuleVisible, recommendedHomeModuleOrder, sortHomeModules } from '@/services/home/homeLayout'
import { readCardSettings, readLayout } from '@/services/home/homeSettings'
import { normalizeRowsPerPage, resolveHomeTools } from '@/services/home/toolCatalogue'
import { useUserStore } from '@/stores/user'

/** The cards of the home tab in the user's order, and the options of the total-assets card. */
export function useHomeLayout() {
  const user = useUserStore()
  const choices = useHomeChoices()
  const { settings } = choices
  const { config, tools: allTools, hasNew } = useFeatureTools(choices)

  const modules = computed(() => {
    const { order, visibility } = readLayout(settings.value)
    return sortHomeModules(user.ledgerOwner ? order : recommendedHomeModuleOrder)
      .filter((module) => module.key === 'pinned_charts' || isHomeModuleVisible(module, visibility))
      .map((module) => module.key)
  })

  // Retry settings that couldn't be saved before.
  onShow(() => void sendHomeChoices())

  const pinned = usePinnedCharts(
    () => settings.value.pinnedCharts,
    (charts) => {
      choices.choose('home_pinned_charts', charts)
      void sendHomeChoices()
    },
  )

  return {
    pinned,
    modules,
    card: computed(() => readCardSettings(settings.value)),
    tools: computed(() => resolveHomeTools(config.value, allTools.value)),
    toolRows: computed(() => normalizeRowsPerPage(config.value?.rowsPerPage)),
    hasNew,
  }
}
