import { computed } from 'vue'
import { getChartData, getCharts, type ChartNode } from '@/api/charts'
import { fetchChartData } from '@/components/charts/fetchChartData'
import { combineQueries } from '@/composables/combineQueries'
import { useQuery } from '@/composables/useQuery'
import { usePage } from '@/platform/pageLifecycle'
import { readChartData } from '@/services/charts/chartResponse'

function parse<T extends object>(text: string | undefined, none: T): T {
  try {
    return (JSON.parse(text || 'null') as T | null) ?? none
  } catch (error) {
    console.warn('解析图表参数失败', error)
    return none
  }
}

/**
 * The allocation whose targets are edited: a stored chart, or an unsaved one that the previous page passes in the
 * URL.
 */
export function useAllocation() {
  const { query } = usePage()
  const id = query.chartId === 'preview' ? undefined : query.chartId
  const charts = useQuery(getCharts, () => (id ? {} : undefined))
  const chartData = useQuery(fetchChartData, () => (id ? { id } : undefined), {
    name: getChartData.path,
    about: getChartData,
  })

  const chart = computed(() => charts.data.value?.find((each) => each.id === id))
  const passedTree = id ? undefined : parse<ChartNode[]>(query.treeData, [])
  const isGone = computed(() => charts.data.value !== undefined && !chart.value)
  return {
    chart,
    /** Refetches the chart, which another device may have changed. */
    renewChart: async () => {
      await charts.renew()
      return chart.value
    },
    storedTargets: computed<Record<string, number>>(
      () => (id ? chart.value?.advanced_config?.targets : parse(query.targets, {})) ?? {},
    ),
    tree: {
      ...combineQueries({ charts, chartData }),
      /** Undefined until loaded; an empty array if the chart has no groups. */
      data: computed(() => {
        if (passedTree) return passedTree
        if (!chart.value || !chartData.data.value) return undefined
        const { data } = readChartData(chartData.data.value, '')
        return data && !Array.isArray(data) ? (data.tree ?? []) : []
      }),
      problem: computed(() =>
        isGone.value ? '图表不存在或已删除' : charts.problem.value || chartData.problem.value,
      ),
    },
  }
}
