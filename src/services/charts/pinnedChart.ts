import type { ChartData, ChartDefinition } from '@/records/charts'

/** A chart of the months of one year. */
export const isMonthlyBars = ({ scenario, chart_type, advanced_config }: ChartDefinition) =>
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
