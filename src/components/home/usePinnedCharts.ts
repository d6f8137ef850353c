import { computed } from 'vue'
import { getCharts } from '@/api/charts'
import { useQuery } from '@/composables/useQuery'
import { toPinnedCharts, pinnedIds, type PinnedChart } from '@/services/home/homeSettings'
import { devicePersister } from '@/utils/devicePersister'

export const maxPinnedCharts = 3

/** The custom charts on the home tab, with functions to reorder and remove them. */
export function usePinnedCharts(stored: () => unknown, keep: (pinned: PinnedChart[]) => void) {
  const pinned = computed(() => pinnedIds(stored()))
  const charts = useQuery(getCharts, () => (pinned.value.length ? { filter_type: 'all' } : undefined), {
    persister: devicePersister('pinned charts'),
  })
  const nameOf = (chartId: string) =>
    charts.data.value?.find(({ id }) => String(id) === chartId)?.name || '未命名图表'

  const rows = computed(() => pinned.value.map((id) => ({ id, name: nameOf(id) })))
  /** The charts on the home tab: pinned, and neither hidden nor deleted. */
  const shown = computed(() =>
    rows.value.flatMap(
      ({ id }) => charts.data.value?.find((chart) => chart.id === id && !chart.is_hidden) ?? [],
    ),
  )
  const arrange = (arranged: { id: string }[]) => keep(toPinnedCharts(arranged.map(({ id }) => id)))

  return {
    /** Includes the query's state: until the charts are loaded, their names are unknown. */
    ...charts,
    rows,
    shown,
    arrange,
    remove: (id: string) => arrange(rows.value.filter((row) => row.id !== id)),
  }
}
