import { Hono } from 'hono'
import type { ChartData, ChartDataAnswer, ChartDefinition, ChartNode } from '../../src/records/charts'
import { bookOf, type Book } from '../books/book'
import { fromCny, groupBy, mainCurrency, showIn, sum } from '../books/display'
import type { Holding } from '../books/holding'
import type { Money } from '../books/ledger'
import { listPortfolios } from '../books/portfolioRecord'
import { rangeStart, recordedSince, totalValues, trendDates } from '../books/trend'
import { fail, userId, type Context } from '../context'
import { findInstrument } from '../market/instruments'
import { round } from '../market/prices'

/** Charts that every user starts with. */
const charts: ChartDefinition[] = [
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

export function analysis(context: Context): Hono {
  const routes = new Hono()

  routes.get('/analysis/charts', (call) => {
    userId(call)
    return call.json(charts.map((chart) => ({ ...chart, is_hidden: false, tags_detail: [] })))
  })

  routes.get('/analysis/charts/:id/data', (call) => {
    const owner = userId(call)
    const chart = charts.find(({ id }) => id === call.req.param('id')) ?? fail(404, '图表不存在或已删除')
    const range = call.req.query('time_range') ?? chart.time_range ?? '3m'
    const currency = mainCurrency(context, owner)
    const data = { ...chartData(context, owner, chart, range, currency), display_currency: currency }
    const answer: ChartDataAnswer = { success: true, display_currency: currency, data }
    return call.json(answer)
  })

  return routes
}

function chartData(
  context: Context,
  owner: string,
  chart: ChartDefinition,
  range: string,
  currency: string,
): ChartData {
  const book = bookOf(context, owner)
  const held = book.holdings().filter((holding) => book.valuation(holding).value.cny > 0)
  if (!held.length) return { empty: true, hint: '暂无数据，添加资产后即可查看' }
  const today = context.clock.today()
  if (chart.scenario === 'trend') return totalTrend(book, range, today, currency)

  const nodes = (holdings: Holding[], ...levels: ((holding: Holding) => string)[]): ChartNode[] =>
    nodesOf(book, holdings, levels, currency, today, totalOf(book, held))
  const category = (holding: Holding) =>
    holding.custom_asset_category || findInstrument(holding.system_asset_id)?.category || '其他类'
  const market = (holding: Holding) =>
    holding.custom_invest_market || findInstrument(holding.system_asset_id)?.investMarket || '其他'
  if (chart.chart_type === 'pie') return { data: nodes(held, category) }
  if (chart.chart_type === 'sunburst') {
    const names = new Map(listPortfolios(context, owner).map(({ id, name }) => [id, name]))
    const shown = (holding: Holding) => holding.alias || holding.name
    return { data: nodes(held, (holding) => names.get(holding.portfolio_id) ?? '', shown) }
  }
  const tree = nodes(held, category, market)
  return {
    tree,
    total_value: totalOf(book, held),
    display_total_value: sum(tree.map((node) => node.display_value ?? 0)),
    hierarchy: chart.advanced_config?.hierarchy,
  }
}

const totalOf = (book: Book, holdings: Holding[]) => sum(holdings.map((one) => book.valuation(one).value.cny))

function totalTrend(book: Book, range: string, today: string, currency: string): ChartData {
  const holdings = book.holdings()
  const begun = holdings.flatMap((holding) => recordedSince(book, holding, false) ?? [])
  const first = begun.reduce((earliest, date) => (date < earliest ? date : earliest), today)
  const start = rangeStart(range, today)
  const dates = trendDates(start > first ? start : first, today)
  const data = totalValues(book, holdings, dates, false)
  const shown = data.map((value, place) => fromCny(value, currency, dates[place]!))
  return { empty: false, xAxis: dates, series: [{ name: '总资产', data, display_data: shown }] }
}

/** Holdings in groups within groups, the largest first. */
function nodesOf(
  book: Book,
  holdings: Holding[],
  [level, ...deeper]: ((holding: Holding) => string)[],
  currency: string,
  today: string,
  total: number,
): ChartNode[] {
  if (!level) return []
  const groups = [...groupBy(holdings, level)].map(([name, group]): ChartNode => {
    const both = (pick: (holding: Holding) => Money | undefined) => {
      const found = group.flatMap((holding) => {
        const money = pick(holding)
        return money ? [{ cny: money.cny, shown: showIn(currency, money, holding, today) }] : []
      })
      return found.length
        ? [sum(found.map(({ cny }) => cny)), sum(found.map(({ shown }) => shown))]
        : [null, null]
    }
    const [value, shown] = both((holding) => book.valuation(holding).value)
    const [position, shownPosition] = both((holding) => book.valuation(holding).position)
    const [cumulative, shownCumulative] = both((holding) => book.valuation(holding).cumulative)
    return {
      name,
      value: value ?? 0,
      display_value: shown,
      ratio: total > 0 ? round(((value ?? 0) / total) * 100, 2) : 0,
      position_pnl: position,
      display_position_pnl: shownPosition,
      cumulative_pnl: cumulative,
      display_cumulative_pnl: shownCumulative,
      children: nodesOf(book, group, deeper, currency, today, total),
    }
  })
  return groups.sort((one, other) => other.value - one.value)
}
