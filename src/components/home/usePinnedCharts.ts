import { computed } from 'vue'
import { lastAnswer } from '@/utils/lastAnswer'
import { useAnswer } from '@/composables/useAnswer'
import { getCharts } from '@/records/charts'

export interface PinnedChart {
  chart_id: string | number
  sort_order?: number
}

export const mostPinnedCharts = 3

/** In their order, from what was stored. */
export const readPinnedCharts = (stored: unknown): PinnedChart[] =>
  (Array.isArray(stored) ? (stored as (PinnedChart | null)[]) : [])
    .filter((one) => one !== null)
    .toSorted((one, other) => (one.sort_order ?? 0) - (other.sort_order ?? 0))

/** The user's own charts on the home tab: pinned where they are drawn, arranged and taken off here. */
export function usePinnedCharts(stored: () => unknown, keep: (pinned: PinnedChart[]) => void) {
  const pinned = computed(() => readPinnedCharts(stored()))
  const charts = useAnswer(
    'charts',
    () => (pinned.value.length ? { filter_type: 'all' } : undefined),
    getCharts,
    { copy: lastAnswer('pinned charts') },
  )
  const nameOf = (chartId: string) =>
    charts.data.value?.find(({ id }) => String(id) === chartId)?.name || '未命名图表'

  const rows = computed(() =>
    pinned.value.map(({ chart_id }) => ({ id: String(chart_id), name: nameOf(String(chart_id)) })),
  )
  /** Hidden and deleted ones have no place on the home tab. */
  const shown = computed(() =>
    rows.value.flatMap(
      ({ id }) => charts.data.value?.find((chart) => chart.id === id && !chart.is_hidden) ?? [],
    ),
  )
  const arrange = (arranged: { id: string }[]) =>
    keep(arranged.map(({ id }, sort_order) => ({ chart_id: id, sort_order })))

  return {
    /** Without the charts nobody knows their names. */
    ...charts,
    rows,
    shown,
    arrange,
    remove: (id: string) => arrange(rows.value.filter((row) => row.id !== id)),
  }
}
