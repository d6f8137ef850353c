import type { ChartDefinition } from '@/api/charts'
import { sendHomeChoices, useHomeChoices } from '@/components/home/useHomeChoices'
import { maxPinnedCharts, usePinnedCharts } from '@/components/home/usePinnedCharts'
import { showToast } from '@/platform/dialogs'
import { analytics } from '@/utils/analytics'
import { mergeEdits } from '@/utils/mergeEdits'
import { showSuccess } from '@/utils/toast'

/** Adds charts to the home tab and removes them. */
export function useChartPins() {
  const { settings, choose } = useHomeChoices()
  const { rows, arrange } = usePinnedCharts(
    () => settings.value.pinnedCharts,
    (charts) => choose('home_pinned_charts', charts),
  )
  const isPinned = (id: string) => rows.value.some((row) => row.id === id)

  async function save(charts: { id: string }[], errorText: string): Promise<boolean> {
    const before: { id: string }[] = rows.value
    arrange(charts)
    if (await sendHomeChoices()) return true
    // Undo only this change, as the user may have made others meanwhile.
    arrange(mergeEdits({ charts: rows.value }, { charts }, { charts: before }).charts)
    showToast({ title: errorText })
    return false
  }
  const pinsWithout = ({ id }: ChartDefinition) => rows.value.filter((row) => row.id !== id)
  const report = ({ id, name }: ChartDefinition) => ({ chart_id: id, chart_name: name })

  return {
    isPinned,
    async pin(chart: ChartDefinition) {
      if (isPinned(chart.id)) return showToast({ title: '该图表已在首页' })
      if (rows.value.length >= maxPinnedCharts) {
        return showToast({ title: `最多只能置顶 ${maxPinnedCharts} 张图表到首页` })
      }
      if (!(await save([...rows.value, chart], '添加失败'))) return
      showSuccess('已添加到首页')
      analytics.track('chart_pin_to_home', report(chart))
    },
    async unpin(chart: ChartDefinition) {
      if (!(await save(pinsWithout(chart), '移除失败'))) return
      showSuccess('已从首页移除')
      analytics.track('chart_unpin_from_home', report(chart))
    },
    /** Unpins a deleted chart, as the number of pinned charts is limited. */
    drop: (chart: ChartDefinition) => isPinned(chart.id) && void save(pinsWithout(chart), '移除失败'),
  }
}
