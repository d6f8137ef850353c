import { computed, type ShallowRef } from 'vue'
import { showToast } from '@/platform/dialogs'
import { useUserStore } from '@/stores/user'
import { analytics } from '@/utils/analytics'
import { saveHomeToolsRows, saveHomeToolsVisible } from '@/services/home/homeTools'
import {
  chunkTools,
  getToolRowsPerPage,
  resolveHomeTools,
  type FeatureTool,
  type HomeToolsConfig,
} from '@/services/home/toolCatalogue'

const toolsPerRow = 5

/** How the tools stand on the home tab; each change is kept at once, the latest order last. */
export function useHomeOrder(config: ShallowRef<HomeToolsConfig | null>, tools: ShallowRef<FeatureTool[]>) {
  const user = useUserStore()
  const homeTools = computed(() => resolveHomeTools(config.value, tools.value))
  const rows = computed(() => getToolRowsPerPage(config.value))
  const pageCount = computed(() => chunkTools(homeTools.value, toolsPerRow * rows.value).length)

  const warn = (saved: boolean) => {
    if (!saved) showToast({ title: '保存失败，可能不会保留' })
  }

  let waiting: string[] | undefined
  let isSaving = false
  async function reorder(ordered: FeatureTool[]) {
    const visible = ordered.map((tool) => tool.key)
    config.value = { ...config.value, visible }
    analytics.track('feature_center_reorder', { order: visible.join(',') })
    waiting = visible
    if (isSaving) return
    isSaving = true
    while (waiting) {
      const next: string[] = waiting
      waiting = undefined
      warn(await saveHomeToolsVisible(next, config.value, user.userInfo))
    }
    isSaving = false
  }

  async function setRows(rowsPerPage: 1 | 2) {
    if (rowsPerPage === rows.value) return
    config.value = { ...config.value, rowsPerPage }
    analytics.track('feature_center_rows_change', { rows: rowsPerPage })
    warn(await saveHomeToolsRows(rowsPerPage, config.value, user.userInfo))
  }

  return { homeTools, rows, pageCount, reorder, setRows }
}
