import { computed } from 'vue'
import { getChartData, type ChartData, type ChartDataResponse, type ChartDefinition } from '@/api/charts'
import type { RequestOf } from '@/api/endpoint'
import { fetchChartData } from '@/components/charts/fetchChartData'
import { useQuery } from '@/composables/useQuery'
import { fromFirstValue, isMonthlyBars, readChartData } from '@/services/charts/chartResponse'
import { devicePersister } from '@/utils/devicePersister'

const staleTime = 5 * 60_000
const pause = (duration: number) => new Promise((resolve) => setTimeout(resolve, duration))

type Params = RequestOf<typeof getChartData>

/** The data of a custom chart for a time range or year; cached per range. */
export function useChartData(
  chart: () => ChartDefinition,
  time: () => { range?: string; year: number },
  /** A delay in milliseconds, so that the charts of a page load one after the other. */
  firstAfter = 0,
) {
  let waits = firstAfter
  const query = useQuery<Params, ChartDataResponse>(
    async (params, options) => {
      const wait = waits
      waits = 0
      if (wait) await pause(wait)
      return fetchChartData(params, options)
    },
    () => {
      const { id, scenario } = chart()
      const { range, year } = time()
      if (isMonthlyBars(chart())) return { id, year }
      // Only trends have a time range: a composition always shows today.
      return { id, ...(scenario === 'trend' && range && { time_range: range }) }
    },
    {
      name: getChartData.path,
      staleTime,
      persister: devicePersister(`chart:${chart().id}`),
      about: getChartData,
    },
  )
  const drawn = computed(() => {
    if (!query.data.value) return undefined
    const drawnData = readChartData(query.data.value, '暂无数据')
    const isWhole = !drawnData.data || Array.isArray(drawnData.data) || isMonthlyBars(chart())
    return isWhole ? drawnData : { ...drawnData, data: fromFirstValue(drawnData.data as ChartData) }
  })
  return { ...query, drawn }
}
