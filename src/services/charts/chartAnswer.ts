import type { ChartData, ChartDataAnswer, ChartDefinition, ChartSlice } from '@/api/charts'

/** A chart of the months of one year. */
export const isMonthlyBars = ({
  scenario,
  chart_type,
  advanced_config,
}: Pick<ChartDefinition, 'scenario' | 'chart_type' | 'advanced_config'>) =>
  scenario === 'trend' && chart_type === 'bar' && advanced_config?.aggregation === 'monthly'

/** Begins one point before the first value: years without any say nothing. */
export function fromFirstValue(data: ChartData): ChartData {
  const { xAxis, series } = data
  if (!xAxis || !series?.length) return data
  const first = xAxis.findIndex((_, place) => series.some((line) => line.data[place]))
  if (first <= 1) return data
  const start = first - 1
  return {
    ...data,
    xAxis: xAxis.slice(start),
    series: series.map((line) => ({
      ...line,
      data: line.data.slice(start),
      ...(Array.isArray(line.display_data) && { display_data: line.display_data.slice(start) }),
    })),
  }
}

/** What is drawn of an answer; without data there is only a hint. */
export interface DrawnData {
  data?: ChartData | ChartSlice[]
  currency: string
  /** Why nothing is drawn. */
  hint: string
}

/** The data of a chart lie below a member of the answer, or are the answer; a flat composition may be its slices alone. */
export function readChartData(
  answer: ChartDataAnswer | ChartData | { display_currency?: string; data: ChartData },
  emptyHint: string,
): DrawnData {
  const inner: unknown = answer.data
  const data = (inner && !Array.isArray(inner) ? inner : answer) as ChartData
  const currency = answer.display_currency || data.display_currency || 'CNY'
  return data.empty ? { currency, hint: data.hint || emptyHint } : { data, currency, hint: '' }
}
