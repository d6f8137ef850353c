import { computed, shallowRef } from 'vue'
import { stale, useLatest } from '@/composables/useLatest'
import type { ChartDefinition } from '@/records/charts'
import { getAnalysisCharts } from '@/services/charts/analysisCharts'

interface PinnedChart {
  chart_id: string | number
  sort_order?: number
}

export const mostPinnedCharts = 3

/** The user's own charts on the home tab: pinned where they are drawn, arranged and taken off here. */
export function usePinnedCharts(stored: unknown, keep: (pinned: PinnedChart[]) => void) {
  const pinned = shallowRef<PinnedChart[]>(Array.isArray(stored) ? stored : [])
  const charts = shallowRef<ChartDefinition[]>([])

  const rows = computed(() =>
    [...pinned.value]
      .sort((a, b) => (a.sort_order ?? 0) - (b.sort_order ?? 0))
      .map(({ chart_id }) => ({
        id: String(chart_id),
        name: charts.value.find(({ id }) => String(id) === String(chart_id))?.name || '未命名图表',
      })),
  )

  function arrange(arranged: { id: string }[]) {
    pinned.value = arranged.map(({ id }, sort_order) => ({ chart_id: id, sort_order }))
    keep(pinned.value)
  }

  const { ask } = useLatest()
  ask(getAnalysisCharts()).then(
    (answer) => {
      if (answer !== stale) charts.value = answer
    },
    (error: unknown) => console.warn('[Home Settings] 获取图表列表失败:', error),
  )

  return { rows, arrange, remove: (id: string) => arrange(rows.value.filter((row) => row.id !== id)) }
}
