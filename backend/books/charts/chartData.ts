import type { ChartData, ChartDefinition, ChartNode } from '../../../src/records/charts'
import { round } from '../../../src/records/numbers'
import type { Account } from '../../account'
import { findInstrument } from '../../market/instruments'
import { groupBy, showIn, sum } from '../display'
import type { Holding } from '../holding'
import type { Money } from '../ledger'
import { listPortfolios } from '../portfolios/portfolioRecord'
import type { Total } from '../totals'
import { wealthTrend } from '../trend'
import { wealthOf, type Wealth } from '../wealth'

/** A holding, the cash or something else that counts, with the names of the groups that it stands in, the widest first. */
interface Part {
  groups: string[]
  value: Total
  position?: Total
  cumulative?: Total
}

export function chartData(
  account: Account,
  chart: ChartDefinition,
  range: string,
  currency: string,
): ChartData {
  const nothing = { empty: true, hint: '暂无数据，添加资产后即可查看' }
  if (chart.scenario === 'trend') {
    const trend = wealthTrend(account, range, currency, false)
    if (!trend) return nothing
    const { dates, cny, display } = trend
    return { empty: false, xAxis: dates, series: [{ name: '总资产', data: cny, display_data: display }] }
  }

  const wealth = wealthOf(account, currency)
  const names = new Map(listPortfolios(account).map(({ id, name }) => [id, name]))
  const category = (holding: Holding) =>
    holding.custom_asset_category || findInstrument(holding.system_asset_id)?.category || '其他类'
  const market = (holding: Holding) =>
    holding.custom_invest_market || findInstrument(holding.system_asset_id)?.investMarket || '其他'
  const nodes = (groupsOf: (holding: Holding) => string[], othersIn: (kind: string) => string[]) =>
    nodesOf(partsOf(account, currency, wealth, groupsOf, othersIn), wealth)
  const classOf = (kind: string) => (kind === cashKind ? '现金类' : '其他类')

  if (chart.chart_type === 'pie') {
    const data = nodes(
      (holding) => [category(holding)],
      (kind) => [classOf(kind)],
    )
    return data.length ? { data } : nothing
  }
  if (chart.chart_type === 'sunburst') {
    const inPortfolio = (holding: Holding) => [
      names.get(holding.portfolio_id) ?? '',
      account.book.nameOf(holding),
    ]
    const data = nodes(inPortfolio, (kind) => [kind, kind])
    return data.length ? { data } : nothing
  }
  const tree = nodes(
    (holding) => [category(holding), market(holding)],
    (kind) => [classOf(kind), kind],
  )
  if (!tree.length) return nothing
  return {
    tree,
    total_value: wealth.total.cny,
    display_total_value: wealth.total.display,
    hierarchy: chart.advanced_config?.hierarchy,
  }
}

const cashKind = '现金账户'

/** Only what is worth something can be drawn. */
function partsOf(
  { book, today }: Account,
  currency: string,
  { cash, possessions }: Wealth,
  groupsOf: (holding: Holding) => string[],
  othersIn: (kind: string) => string[],
): Part[] {
  const holdings = book.holdings().map((holding): Part => {
    const { value, position, cumulative } = book.valuation(holding)
    const both = (money: Money) => ({ cny: money.cny, display: showIn(currency, money, holding, today) })
    return {
      groups: groupsOf(holding),
      value: both(value),
      position: position && both(position),
      cumulative: cumulative && both(cumulative),
    }
  })
  const others = [{ kind: cashKind, ...cash }, ...possessions].map(({ kind, ...value }) => ({
    ...{ groups: othersIn(kind), value },
  }))
  return [...holdings, ...others].filter(({ value }) => value.cny > 0)
}

/** Parts in groups within groups, the largest first. */
function nodesOf(parts: Part[], wealth: Wealth, level = 0): ChartNode[] {
  const grouped = groupBy(
    parts.filter(({ groups }) => level < groups.length),
    ({ groups }) => groups[level]!,
  )
  const nodes = [...grouped].map(([name, group]): ChartNode => {
    const total = (pick: (part: Part) => Total | undefined) => {
      const found = group.flatMap((part) => pick(part) ?? [])
      if (!found.length) return [null, null] as const
      return [sum(found.map(({ cny }) => cny)), sum(found.map(({ display }) => display))] as const
    }
    const [value, shown] = total((part) => part.value)
    const [position, shownPosition] = total((part) => part.position)
    const [cumulative, shownCumulative] = total((part) => part.cumulative)
    return {
      name,
      value: value ?? 0,
      display_value: shown,
      ratio: round(wealth.shareOf(value ?? 0) * 100, 2),
      position_pnl: position,
      display_position_pnl: shownPosition,
      cumulative_pnl: cumulative,
      display_cumulative_pnl: shownCumulative,
      children: nodesOf(group, wealth, level + 1),
    }
  })
  return nodes.sort((one, other) => other.value - one.value)
}
