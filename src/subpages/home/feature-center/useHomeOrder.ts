import { computed, type Ref } from 'vue'
import { sendHomeChoices, type HomeChoices } from '@/components/home/useHomeChoices'
import { showToast } from '@/platform/dialogs'
import { toHomeToolsConfig } from '@/services/home/homeTools'
import {
  chunkTools,
  getToolRowsPerPage,
  resolveHomeTools,
  type FeatureTool,
  type HomeToolsConfig,
} from '@/services/home/toolCatalogue'
import { analytics } from '@/utils/analytics'

const toolsPerRow = 5

/** The tools on the home tab. Each change is saved immediately. */
export function useHomeOrder({ settings, choose }: HomeChoices, tools: Ref<FeatureTool[]>) {
  const config = computed(() => toHomeToolsConfig(settings.value.homeTools))
  const homeTools = computed(() => resolveHomeTools(config.value, tools.value))
  const rows = computed(() => getToolRowsPerPage(config.value))
  const pageCount = computed(() => chunkTools(homeTools.value, toolsPerRow * rows.value).length)

  async function save(change: HomeToolsConfig) {
    choose('home_tools_config', { ...config.value, ...change })
    if (!(await sendHomeChoices())) showToast({ title: '保存失败，可能不会保留' })
  }

  function reorder(ordered: FeatureTool[]) {
    const visible = ordered.map((tool) => tool.key)
    analytics.track('feature_center_reorder', { order: visible.join(',') })
    return save({ visible, order: config.value?.order?.length ? config.value.order : visible })
  }

  async function setRows(rowsPerPage: 1 | 2) {
    if (rowsPerPage === rows.value) return
    analytics.track('feature_center_rows_change', { rows: rowsPerPage })
    await save({ rowsPerPage })
  }

  return { homeTools, rows, pageCount, reorder, setRows }
}
