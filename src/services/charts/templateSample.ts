import type { ChartData, ChartSlice, ChartTemplate } from '@/api/charts'

/** The sample data of a template, in the format of its chart type. */
export function templateSample(template: ChartTemplate): ChartData | ChartSlice[] {
  const { chart_config, preview_mock_data: sample } = template
  if (!sample) return []
  const { chart_type, scenario } = chart_config
  const isWhole = chart_type === 'sunburst' || chart_type === 'sankey' || scenario === 'trend'
  return isWhole ? (sample as ChartData) : (sample.data ?? [])
}
