import type { ChartData, ChartDefinition, ChartNode } from '../../../src/records/charts'
import { round } from '../../../src/records/numbers'
import type { Account } from '../../account'
import { findInstrument } from '../../market/instruments'
import type { Book } from '../book'
import { fromCny, groupBy, showIn, sum } from '../display'
import type { Holding } from '../holding'
import type { Money } from '../ledger'
import { listPortfolios } from '../portfolios/portfolioRecord'
import { rangeStart, recordedSince, totalValues, trendDates } from '../trend'

export function chartData(
  account: Account,
  chart: ChartDefinition,
  range: string,
  currency: string,
): ChartData {
  const { book } = account
  const held = book.holdings().filter((holding) => book.valuation(holding).value.cny > 0)
  if (!held.length) return { empty: true, hint: '暂无数据，添加资产后即可查看' }
  const { today } = account
  if (chart.scenario === 'trend') return totalTrend(book, range, today, currency)

  const nodes = (holdings: Holding[], ...levels: ((holding: Holding) => string)[]): ChartNode[] =>
    nodesOf(book, holdings, levels, currency, today, totalOf(book, held))
  const category = (holding: Holding) =>
    holding.custom_asset_category || findInstrument(holding.system_asset_id)?.category || '其他类'
  const market = (holding: Holding) =>
    holding.custom_invest_market || findInstrument(holding.system_asset_id)?.investMarket || '其他'
  if (chart.chart_type === 'pie') return { data: nodes(held, category) }
  if (chart.chart_type === 'sunburst') {
    const names = new Map(listPortfolios(account).map(({ id, name }) => [id, name]))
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
