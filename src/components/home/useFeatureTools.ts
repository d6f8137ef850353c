import { computed, shallowRef } from 'vue'
import { onShow } from '@/platform/pageLife'
import { useUserStore } from '@/stores/user'
import {
  getVisibleHomeTools,
  hasNewTools,
  loadFeatureVisibilityCache,
  markNewTools,
  readHomeToolsConfig,
  refreshFeatureVisibility,
} from '@/services/home/homeTools'
import type { FeatureTool, HomeToolsConfig } from '@/services/home/toolCatalogue'

/** The tools that the user may open, in their order, and how they arranged them; fresh on every show. */
export function useFeatureTools() {
  const user = useUserStore()
  const config = shallowRef<HomeToolsConfig | null>(null)
  const tools = shallowRef<FeatureTool[]>([])
  const hasNew = computed(() => hasNewTools(tools.value))

  function build() {
    const { userInfo, isLoggedIn } = user
    config.value = readHomeToolsConfig(userInfo)
    tools.value = markNewTools(getVisibleHomeTools(config.value, userInfo), userInfo).map((tool) => ({
      ...tool,
      isNew: isLoggedIn && tool.isNew,
    }))
  }

  build()
  onShow(async () => {
    loadFeatureVisibilityCache(user.userInfo)
    build()
    if (await refreshFeatureVisibility(user.userInfo)) build()
  })

  return { config, tools, hasNew, build }
}
