import type { ChartData, ChartDataResponse, ChartDefinition, ChartSlice } from '@/api/charts'

/** Whether the chart has one bar per month of the selected year. */
export const isMonthlyBars = ({
  scenario,
  chart_type,
  advanced_config,
}: Pick<ChartDefinition, 'scenario' | 'chart_type' | 'advanced_config'>) =>
  scenario === 'trend' && chart_type === 'bar' && advanced_config?.aggregation === 'monthly'

/** Removes the points without a value at the start, except for the last of them. */
export function fromFirstValue(data: ChartData): ChartData {
  const { xAxis, series } = data
  if (!xAxis || !series?.length) return data
  const first = xAxis.findIndex((_, index) => series.some((line) => line.data[index]))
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

/** The data to draw; without data, only a message. */
export interface DrawnData {
  data?: ChartData | ChartSlice[]
  currency: string
  /** Why the chart is empty. */
  hint: string
}

/**
 * Reads the data to draw: the response's field `data`, or the response itself if that field is missing or a list of
 * slices.
 */
export function readChartData(
  response: ChartDataResponse | ChartData | { display_currency?: string; data: ChartData },
  emptyHint: string,
): DrawnData {
  const inner: unknown = response.data
  const data = (inner && !Array.isArray(inner) ? inner : response) as ChartData
  const currency = response.display_currency || data.display_currency || 'CNY'
  return data.empty ? { currency, hint: data.hint || emptyHint } : { data, currency, hint: '' }
}
