import { computed } from 'vue'
import { getDailyQuoteEntry } from '@/api/market'
import { useQuery } from '@/composables/useQuery'
import { getVisibleHomeTools, hasNewTools, markNewTools, toHomeToolsConfig } from '@/services/home/homeTools'
import { useUserStore } from '@/stores/user'
import { devicePersister } from '@/utils/devicePersister'
import { useHomeChoices } from './useHomeChoices'

/** The tools that the user may open, in their order, and how they arranged them. */
export function useFeatureTools({ settings } = useHomeChoices()) {
  const user = useUserStore()
  const quotes = useQuery(getDailyQuoteEntry, () => ({}), {
    staleTime: 30_000,
    persister: devicePersister('daily quote entry'),
  })

  const configOf = () => toHomeToolsConfig(settings.value.homeTools)
  // Worked out on every show, when the settings are read: a tool that was opened meanwhile isn't new any more.
  const tools = computed(() => {
    const hidden = quotes.data.value?.visible === false ? ['daily_quote'] : []
    const offered = getVisibleHomeTools(configOf(), user.userInfo, hidden)
    return markNewTools(offered, user.userInfo).map((tool) => ({
      ...tool,
      isNew: user.isLoggedIn && tool.isNew,
    }))
  })

  return { config: computed(configOf), tools, hasNew: computed(() => hasNewTools(tools.value)) }
}
