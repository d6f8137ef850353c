import {
  deleteChart,
  getChartData,
  getCharts,
  matchScope,
  updateChart,
  type ChartDefinition,
} from '../../src/records/charts'
import type { Account } from '../account'
import { chartData } from '../books/charts/chartData'
import { portfoliosIn, readScope } from '../books/charts/scope'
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

const chartsOf = (account: Account) =>
  everybodys.filter(({ id }) => account.get('chart_choices', id)?.state !== 'deleted')
const requireChart = (account: Account, id: string) =>
  chartsOf(account).find((chart) => chart.id === id) ?? fail(404, '图表不存在或已删除')

export const charts = [
  serve(matchScope, ({ account, body }) => portfoliosIn(account, readScope(body)).map(({ id }) => ({ id }))),
  serve(getCharts, ({ account }) =>
    chartsOf(account).map((chart) => ({
      ...{ ...chart, tags_detail: [] },
      is_hidden: account.get('chart_choices', chart.id)?.state === 'hidden',
    })),
  ),
  serve(updateChart, ({ account, id, body }) => {
    const chart = requireChart(account, id)
    if (body.is_hidden === true) account.put('chart_choices', id, { id: chart.id, state: 'hidden' })
    else account.remove('chart_choices', id)
  }),
  serve(deleteChart, ({ account, id }) =>
    account.put('chart_choices', id, { id: requireChart(account, id).id, state: 'deleted' }),
  ),
  serve(getChartData, ({ account, id, time_range }) => {
    const chart = requireChart(account, id)
    const display_currency = mainCurrency(account)
    const data = chartData(account, chart, time_range ?? chart.time_range ?? '3m', display_currency)
    return { success: true, display_currency, data: { ...data, display_currency } }
  }),
]
