import type { ChartData, ChartSlice, ChartTemplate } from '@/api/charts'

/** The sample data of a template, in the format of its chart type. */
export function templateSample(template: ChartTemplate): ChartData | ChartSlice[] {
  const { preview_mock_data: sample, chart_config } = template
  const type = chart_config.chart_type ?? template.chart_type
  const scenario = chart_config.scenario ?? template.scenario
  if (!sample) return []
  const isWhole = type === 'sunburst' || type === 'sankey' || scenario === 'trend'
  return isWhole ? (sample as ChartData) : (sample.data ?? [])
}
