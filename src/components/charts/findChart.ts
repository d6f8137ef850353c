import { getCharts, type ChartDefinition } from '@/api/charts'
import { call } from '@/utils/call'

/** Finds a stored chart with the same name and type, after a save without a response. */
export const findChart = async ({ name, chart_type }: Pick<ChartDefinition, 'name' | 'chart_type'>) =>
  (await call(getCharts, {}, { errorDisplay: 'silent' })).find(
    (chart) => chart.name === name && chart.chart_type === chart_type,
  )
