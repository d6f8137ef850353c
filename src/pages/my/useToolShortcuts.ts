import { computed } from 'vue'
import { useFeatureTools } from '@/components/home/useFeatureTools'
import { openFeatureCenter, openHomeTool } from '@/services/home/homeTools'
import { resolveHomeTools, type FeatureTool } from '@/services/home/toolCatalogue'

const maxShortcuts = 9

/** The first few of the user's tools, and a link to all tools. */
export function useToolShortcuts() {
  const { config, tools, hasNew } = useFeatureTools()
  const shortcuts = computed(() => [
    ...resolveHomeTools(config.value, tools.value).slice(0, maxShortcuts),
    moreTile(hasNew.value),
  ])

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
