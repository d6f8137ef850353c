import { computed, shallowRef } from 'vue'
import { onShow } from '@/platform/pageLife'
import { useUserStore } from '@/stores/user'
import {
  getVisibleHomeTools,
  hasNewTools,
  loadFeatureVisibilityCache,
  markNewTools,
  openFeatureCenter,
  openHomeTool,
  readHomeToolsConfig,
  refreshFeatureVisibility,
} from '@/utils/home-tools'
import { resolveHomeTools, type FeatureTool } from '@/utils/tool-catalogue'

const mostShortcuts = 9

/** The user's first tools, and the way to all of them. */
export function useToolShortcuts() {
  const user = useUserStore()
  const shortcuts = shallowRef<FeatureTool[]>([])
  const hasNew = computed(() => hasNewTools(shortcuts.value))

  function build() {
    const config = readHomeToolsConfig(user.userInfo)
    const visible = markNewTools(getVisibleHomeTools(config, user.userInfo), user.userInfo).map((tool) => ({
      ...tool,
      isNew: user.isLoggedIn && tool.isNew,
    }))
    const ordered = [...resolveHomeTools(config, visible), ...visible]
    const first = [...new Map(ordered.map((tool) => [tool.key, tool])).values()].slice(0, mostShortcuts)
    shortcuts.value = [...first, moreTile(hasNewTools(visible))]
  }

  build()
  onShow(async () => {
    loadFeatureVisibilityCache(user.userInfo)
    build()
    if (await refreshFeatureVisibility(user.userInfo)) build()
  })

  const select = (tool: FeatureTool) =>
    tool.isMore ? openFeatureCenter('my') : openHomeTool(tool, { from: 'my' })

  return { shortcuts, hasNew, select }
}

function moreTile(isNew: boolean): FeatureTool {
  return {
    key: '__feature_center_more__',
    group: 'other',
    name: '全部功能',
    desc: '',
    icon: 'view-module',
    url: '',
    defaultVisible: true,
    isMore: true,
    isNew,
  }
}
