import { computed, onMounted, reactive, shallowRef, watch } from 'vue'
import { useFeatureTools } from '@/components/home/useFeatureTools'
import { stale, useLatest } from '@/composables/useLatest'
import {
  keepHomeSetting,
  mergeServerSettings,
  readCardSettings,
  readHomeSettings,
  readLayout,
  sendHomeSettings,
  upgradeLayout,
} from '@/services/home/homeSettings'
import { useUserStore } from '@/stores/user'
import {
  currentHomeLayoutVersion,
  hasHomeCard,
  isHomeLayoutCurrent,
  isHomeModuleVisible,
  recommendedHomeModuleOrder,
  sortHomeModules,
} from '@/services/home/homeLayout'
import { getUserSettings, settingsApi } from '@/utils/settings'
import { normalizeRowsPerPage, resolveHomeTools } from '@/services/home/toolCatalogue'

/** Which cards the home tab shows in which order, and how the total-assets card looks. */
export function useHomeLayout() {
  const user = useUserStore()
  const { ask } = useLatest()

  const layout = shallowRef(readLayout(readHomeSettings(user.userInfo)))
  const card = reactive(readCardSettings(readHomeSettings(user.userInfo)))

  const { config, tools: allTools, hasNew, build: rebuildHomeTools } = useFeatureTools()
  const tools = computed(() => resolveHomeTools(config.value, allTools.value))
  const toolRows = computed(() => normalizeRowsPerPage(config.value?.rowsPerPage))

  const modules = computed(() => {
    const { order, visibility } = layout.value
    return sortHomeModules(user.isLoggedIn ? order : recommendedHomeModuleOrder)
      .filter((module) => hasHomeCard(module) && isHomeModuleVisible(module, visibility))
      .map((module) => module.key)
  })

  /** Takes over what the settings page changed. */
  function readLocal() {
    const settings = readHomeSettings(user.userInfo)
    layout.value = readLayout(settings)
    Object.assign(card, readCardSettings(settings))
  }

  /** What was arranged on another device; a layout of an older version is brought up to date on the way. */
  async function loadFromServer() {
    if (!user.isLoggedIn) return
    try {
      const answer = await ask(async () => {
        await sendHomeSettings(user.userInfo)
        return getUserSettings({ errorDisplay: 'silent' })
      })
      if (answer === stale || !answer?.settings) return
      const settings = mergeServerSettings(answer.settings, user.userInfo)
      const upgraded = upgradeLayout(settings)
      if (upgraded.changed) {
        keepHomeSetting('home_module_order', upgraded.order, user.userInfo)
        keepHomeSetting('home_module_visibility', upgraded.visibility, user.userInfo)
        void settingsApi.set('home_module_order', upgraded.order)
      }
      if (!isHomeLayoutCurrent(settings.layoutVersion)) {
        keepHomeSetting('home_module_layout_version', currentHomeLayoutVersion, user.userInfo)
        void settingsApi.set('home_module_layout_version', currentHomeLayoutVersion)
      }
      readLocal()
      rebuildHomeTools()
    } catch (error) {
      console.warn('[Home] 拉取用户配置失败，保留本地缓存:', error)
    }
  }

  onMounted(loadFromServer)
  watch(
    () => user.userInfo?.id,
    () => {
      readLocal()
      rebuildHomeTools()
      void loadFromServer()
    },
  )

  return { modules, card, tools, toolRows, hasNew, readLocal }
}
