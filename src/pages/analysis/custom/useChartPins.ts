import { computed } from 'vue'
import { sendHomeChoices, useHomeChoices } from '@/components/home/useHomeChoices'
import { mostPinnedCharts, readPinnedCharts, type PinnedChart } from '@/components/home/usePinnedCharts'
import { showToast } from '@/platform/dialogs'
import type { ChartDefinition } from '@/records/charts'
import { analytics } from '@/utils/analytics'
import { showSuccess } from '@/utils/toast'

/** Puts charts on the home tab and takes them off again. */
export function useChartPins() {
  const { settings, choose } = useHomeChoices()
  const pinned = computed(() => readPinnedCharts(settings.value.pinnedCharts))
  const isPinned = (id: string) => pinned.value.some(({ chart_id }) => String(chart_id) === id)

  async function arrange(charts: PinnedChart[], refused: string): Promise<boolean> {
    const before = pinned.value
    choose(
      'home_pinned_charts',
      charts.map(({ chart_id }, sort_order) => ({ chart_id, sort_order })),
    )
    if (await sendHomeChoices()) return true
    choose('home_pinned_charts', before)
    showToast({ title: refused })
    return false
  }
  const without = (id: string) => pinned.value.filter(({ chart_id }) => String(chart_id) !== id)
  const report = ({ id, name }: ChartDefinition) => ({ chart_id: id, chart_name: name })

  return {
    isPinned,
    async pin(chart: ChartDefinition) {
      if (isPinned(chart.id)) return showToast({ title: '该图表已在首页' })
      if (pinned.value.length >= mostPinnedCharts) {
        return showToast({ title: `最多只能置顶 ${mostPinnedCharts} 张图表到首页` })
      }
      if (!(await arrange([...pinned.value, { chart_id: chart.id }], '添加失败'))) return
      showSuccess('已添加到首页')
      analytics.track('chart_pin_to_home', report(chart))
    },
    async unpin(chart: ChartDefinition) {
      if (!(await arrange(without(chart.id), '移除失败'))) return
      showSuccess('已从首页移除')
      analytics.track('chart_unpin_from_home', report(chart))
    },
    /** Nothing that is gone keeps one of the few places. */
    drop: ({ id }: ChartDefinition) => isPinned(id) && void arrange(without(id), '移除失败'),
  }
}
