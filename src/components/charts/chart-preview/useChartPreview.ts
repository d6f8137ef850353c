import { computed } from 'vue'
import { previewChart, type ChartDraft } from '@/api/charts'
import { useQuery } from '@/composables/useQuery'
import { fromFirstValue, readChartData } from '@/services/charts/chartAnswer'

/** The data of a chart that isn't saved yet. */
export function useChartPreview(draft: () => ChartDraft | undefined) {
  const answer = useQuery(previewChart, () => {
    const body = draft()
    return body && { body }
  })
  const drawn = computed(() => {
    if (!answer.data.value) return undefined
    const found = readChartData(answer.data.value, '当前选择的范围内暂无数据')
    return found.data && !Array.isArray(found.data) ? { ...found, data: fromFirstValue(found.data) } : found
  })
  return {
    drawn,
    data: computed(() => drawn.value?.data),
    state: answer.state,
    problem: answer.problem,
    reload: answer.reload,
  }
}
