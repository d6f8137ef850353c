import { computed } from 'vue'
import { useAnswer } from '@/composables/useAnswer'
import { getChartData, type ChartData, type ChartDataAnswer, type ChartDefinition } from '@/records/charts'
import type { GivenTo } from '@/records/endpoint'
import { fromFirstValue, isMonthlyBars, readChartData } from '@/services/charts/chartAnswer'
import { call } from '@/utils/call'
import { lastAnswer } from '@/utils/lastAnswer'

const freshFor = 5 * 60_000
const pause = (duration: number) => new Promise((resolve) => setTimeout(resolve, duration))

type Question = GivenTo<typeof getChartData>

/** What a chart of the user's draws over a range or in a year; each has its own answer. */
export function useChartData(
  chart: () => ChartDefinition,
  time: () => { range?: string; year: number },
  /** Many charts at once ask one after the other. */
  firstAfter = 0,
) {
  let waits = firstAfter
  const answer = useAnswer<Question, ChartDataAnswer>(
    async (question, options) => {
      const wait = waits
      waits = 0
      if (wait) await pause(wait)
      return call(getChartData, question, options)
    },
    () => {
      const { id, scenario } = chart()
      const { range, year } = time()
      if (isMonthlyBars(chart())) return { id, year }
      // A composition is of today, whatever range the charts around it have.
      return { id, ...(scenario === 'trend' && range && { time_range: range }) }
    },
    { name: getChartData.path, freshFor, copy: lastAnswer(`chart:${chart().id}`), about: getChartData },
  )
  const drawn = computed(() => {
    if (!answer.data.value?.success) return undefined
    const found = readChartData(answer.data.value, '暂无数据')
    const isWhole = !found.data || Array.isArray(found.data) || isMonthlyBars(chart())
    return isWhole ? found : { ...found, data: fromFirstValue(found.data as ChartData) }
  })
  return { ...answer, drawn }
}
