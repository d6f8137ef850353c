import { getChartData, getCharts, type ChartDefinition } from '../../src/records/charts'
import { chartData } from '../books/charts/chartData'
import { mainCurrency } from '../books/display'
import { fail } from '../context'
import { serve } from '../serve'

/** Charts that every user starts with. */
const everybodys: ChartDefinition[] = [
  { id: 'chart_total', name: '总资产走势', chart_type: 'area', scenario: 'trend', time_range: '1y' },
  { id: 'chart_category', name: '资产大类分布', chart_type: 'pie', scenario: 'composition' },
  { id: 'chart_portfolio', name: '组合与持仓', chart_type: 'sunburst', scenario: 'composition' },
  {
    id: 'chart_allocation',
    name: '大类与市场',
    chart_type: 'allocation_tree',
    scenario: 'composition',
    advanced_config: {
      hierarchy: [
        { level: 1, tag_type_id: 'asset_category', name: '资产大类' },
        { level: 2, tag_type_id: 'invest_market', name: '投资市场' },
      ],
    },
  },
]

export const charts = [
  serve(getCharts, () => everybodys.map((chart) => ({ ...chart, is_hidden: false, tags_detail: [] }))),
  serve(getChartData, ({ account, id, time_range }) => {
    const chart = everybodys.find((one) => one.id === id) ?? fail(404, '图表不存在或已删除')
    const display_currency = mainCurrency(account)
    const data = chartData(account, chart, time_range ?? chart.time_range ?? '3m', display_currency)
    return { success: true, display_currency, data: { ...data, display_currency } }
  }),
]
