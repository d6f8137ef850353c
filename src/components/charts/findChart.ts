import { getCharts, type ChartDefinition } from '@/api/charts'
import { call } from '@/utils/call'

/** A stored chart like the one whose fate is unknown. */
export const findChart = async ({ name, chart_type }: Pick<ChartDefinition, 'name' | 'chart_type'>) =>
  (await call(getCharts, {}, { errorDisplay: 'silent' })).find(
    (chart) => chart.name === name && chart.chart_type === chart_type,
  )
