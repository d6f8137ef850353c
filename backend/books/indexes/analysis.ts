import { oldestFirst } from '../../../src/api/days'
import type { IndexAnalysis, IndexMember, IndexProfits, IndexTrade } from '../../../src/api/indexes'
import { round } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import type { Index } from '../../market/indexes'
import { levelsSince, tradingLevel } from '../../market/indexLevels'
import { findInstrument } from '../../market/instruments'
import type { Holding } from '../../schema/assets'
import { mainCurrency, toDisplayCurrency } from '../display'
import { portfolioNames } from '../portfolios/portfolioRecord'
import { totalsOf, type Total, type Totals } from '../totals'
import { rangeStart } from '../trend'
import { costPoint, exclusionReason, netPurchases } from './costPoint'
import { membersOf } from './members'
import { changeBetween, performanceOf, viewOf } from './overview'

const bothCurrencies = <Name extends string>(name: Name, total: Total | undefined) =>
  ({ [name]: total?.cny ?? null, [`display_${name}`]: total?.display ?? null }) as Record<
    Name | `display_${Name}`,
    number | null
  >

type Named = Pick<IndexTrade, 'asset_id' | 'asset_name' | 'code' | 'portfolio_name'>

interface Trades {
  trades: IndexTrade[]
  /** `trades` with the amounts actually paid or received, fees included. */
  cashFlows: IndexTrade[]
}

/** A cache by the holding's list of entries, which is replaced when one changes. */
const cache = new WeakMap<object, Trades & { key: string }>()

/** The purchases and sales of a holding up to today, oldest first. */
function tradesOf(
  { book, today }: Account,
  index: Index,
  holding: Holding,
  named: Named,
  currency: string,
): Trades {
  const entries = book.entries(holding.id)
  const key = JSON.stringify([index.code, today, currency, named])
  const cached = cache.get(entries)
  if (cached?.key === key) return cached
  const { asset_id, asset_name, code, portfolio_name } = named
  const result: Trades = { trades: [], cashFlows: [] }
  for (const entry of entries) {
    const { date, type } = entry
    if (date > today) break
    if (type !== 'buy' && type !== 'sell') continue
    const amounts = (own: number, cny: number) => ({
      amount: round(cny, 2),
      display_amount: round(toDisplayCurrency(currency, { own, cny }, holding, date), 2),
    })
    const level = tradingLevel(index, date, today)
    const own = entry.original_amount ?? 0
    const cny = entry.amount ?? 0
    const trade: IndexTrade = {
      date,
      point_date: level?.date === date ? undefined : level?.date,
      direction: type === 'buy' ? 'buy' : 'sell',
      point: level?.close ?? null,
      asset_id,
      asset_name,
      code,
      portfolio_name,
      ...amounts(own, cny),
    }
    result.trades.push(trade)
    const hasFee = type === 'sell' && entry.fee
    result.cashFlows.push(
      hasFee ? { ...trade, ...amounts(own - (entry.original_fee ?? 0), cny - (entry.fee ?? 0)) } : trade,
    )
  }
  cache.set(entries, { key, ...result })
  return result
}

function assignedHoldings(account: Account, index: Index, holdings: Holding[], currency: string) {
  const { book, today } = account
  const portfolios = portfolioNames(account)
  return holdings.map((holding) => {
    const named = {
      asset_id: holding.id,
      asset_name: book.nameOf(holding),
      code: findInstrument(holding.system_asset_id)?.code ?? '',
      portfolio_name: portfolios.get(holding.portfolio_id) ?? '',
    }
    const { trades, cashFlows } = tradesOf(account, index, holding, named, currency)
    const { cleared, value } = book.valuation(holding)
    const reason = exclusionReason(cashFlows, cleared)
    const member: IndexMember = {
      ...named,
      market_value: value.cny,
      display_market_value: toDisplayCurrency(currency, value, holding, today),
      cost_included: reason === undefined,
      cost_excluded_reason: reason ?? null,
      recorded_net_buy: netPurchases(cashFlows, 'amount'),
      display_recorded_net_buy: netPurchases(cashFlows, 'display_amount'),
      tx_count: trades.length,
    }
    return { member, trades, cashFlows, cleared }
  })
}

function profitsOf(
  { book, today }: Account,
  holdings: Holding[],
  totals: Totals,
  currency: string,
): IndexProfits {
  return {
    ...bothCurrencies('cumulative_pnl_total', totals.cumulative),
    ...bothCurrencies('holding_pnl_total', totals.position),
    ...bothCurrencies('daily_pnl_total', totals.daily),
    items: holdings.map((holding) => {
      const { cumulative } = book.valuation(holding)
      return {
        asset_id: holding.id,
        cumulative_pnl: cumulative?.cny ?? null,
        display_cumulative_pnl: cumulative ? toDisplayCurrency(currency, cumulative, holding, today) : null,
        enabled_cumulative: holding.enable_cumulative_pnl,
        included_cumulative: cumulative !== undefined,
      }
    }),
  }
}

/** The user's investment in one index, from the trades of all assigned holdings. */
export function indexAnalysis(account: Account, index: Index, range = '1y'): IndexAnalysis {
  const { book, today } = account
  const currency = mainCurrency(account)
  const holdings = membersOf(account, index)
  const members = assignedHoldings(account, index, holdings, currency)
  const held = members.filter(({ cleared }) => !cleared)
  const included = held.filter(({ member }) => member.cost_included)
  const cost = costPoint(included.flatMap(({ cashFlows }) => cashFlows))
  const quotes = levelsSince(index, rangeStart(range, today), today)
  const latest = quotes.at(-1)!
  const totals = totalsOf(book, holdings, currency, today)
  const timeline = members.flatMap(({ trades }) => trades)
  const cashFlows = members.flatMap((member) => member.cashFlows)
  return {
    index_code: index.code,
    index_name: index.name,
    index_short_name: index.shortName,
    plan_id: account.list('index_plans').find(({ index_code }) => index_code === index.code)?.id ?? '',
    display_currency: currency,
    visibility: { is_hidden: viewOf(account, index).is_hidden },
    quotes,
    current_point: latest.close,
    as_of_date: latest.date,
    cost_point: cost,
    deviation_pct: cost && changeBetween({ close: cost }, latest),
    has_position: held.length > 0,
    cleared: members.length > 0 && !held.length,
    cost_candidate_count: held.length,
    cost_included_count: included.length,
    skipped_count: held.flatMap(({ trades }) => trades.filter(({ point }) => point === null)).length,
    range_performance: changeBetween(quotes[0], latest),
    performance: performanceOf(index, today),
    ...bothCurrencies('total_market_value', totals.value),
    net_invest: netPurchases(cashFlows, 'amount'),
    display_net_invest: netPurchases(cashFlows, 'display_amount'),
    pnl_summary: profitsOf(account, holdings, totals, currency),
    assets: members.map(({ member }) => member),
    timeline: timeline.sort(oldestFirst(({ date }) => date)),
  }
}
