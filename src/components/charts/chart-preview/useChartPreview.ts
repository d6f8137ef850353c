import { computed } from 'vue'
import { previewChart, type ChartDraft } from '@/api/charts'
import { useQuery } from '@/composables/useQuery'
import { fromFirstValue, readChartData } from '@/services/charts/chartResponse'

/** The data of a chart that isn't saved yet. */
export function useChartPreview(draft: () => ChartDraft | undefined) {
  const query = useQuery(previewChart, () => {
    const body = draft()
    return body && { body }
  })
  const drawn = computed(() => {
    if (!query.data.value) return undefined
    const drawnData = readChartData(query.data.value, '当前选择的范围内暂无数据')
    return drawnData.data && !Array.isArray(drawnData.data)
      ? { ...drawnData, data: fromFirstValue(drawnData.data) }
      : drawnData
  })
  return {
    drawn,
    data: computed(() => drawn.value?.data),
    state: query.state,
    problem: query.problem,
    reload: query.reload,
  }
}
