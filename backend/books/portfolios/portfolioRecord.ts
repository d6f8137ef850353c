import { round, shareOf, sumOfPositive } from '../../../src/api/numbers'
import type { AssetTypeSummary, Portfolio } from '../../../src/api/portfolios'
import type { TagDetail } from '../../../src/api/tags'
import type { Account } from '../../accounts/account'
import { fail } from '../../input/apiError'
import type { Holding } from '../../schema/assets'
import type { StoredPortfolio } from '../../schema/portfolios'
import { annualReturn } from '../annualReturn'
import type { Book } from '../book'
import { mainCurrency, portfolioCurrency, toDisplayCurrency } from '../display'
import { pricedInstrument } from '../holding'
import { memoize } from '../memoize'
import { progressTo } from '../rates'
import { chosenTags } from '../tags/tags'
import { ownProfit, totalsOf, totalValue, type Totals } from '../totals'

export const requirePortfolio = (account: Account, id: unknown): StoredPortfolio =>
  account.get('portfolios', id) ?? fail(404, '组合不存在或已删除')

/** In the user's order; new portfolios come last. */
export const listPortfolios = (account: Account): StoredPortfolio[] =>
  account
    .list('portfolios')
    .sort((one, other) => (one.sort_order ?? Infinity) - (other.sort_order ?? Infinity) || 0)

/** By id. */
export const portfolioNames = (account: Account): Map<string, string> =>
  new Map(listPortfolios(account).map(({ id, name }) => [id, name]))

export const holdingsOf = (book: Book, portfolioId: string) =>
  book.holdings().filter((holding) => holding.portfolio_id === portfolioId)

/** All holdings in the user's order, by portfolio; new ones come last. */
export function arrangedHoldings(account: Account): Holding[] {
  const portfolios = new Map(listPortfolios(account).map(({ id }, index) => [id, index]))
  const positionOf = ({ sort_order }: Holding) => sort_order ?? Infinity
  return account.book
    .holdings()
    .sort(
      (one, other) =>
        (portfolios.get(one.portfolio_id) ?? 0) - (portfolios.get(other.portfolio_id) ?? 0) ||
        positionOf(one) - positionOf(other) ||
        0,
    )
}

const threeDays = 3 * 24 * 60 * 60 * 1000

export function portfolioRecord(
  account: Account,
  portfolio: StoredPortfolio,
  tags: Map<string, TagDetail>,
): Required<Portfolio> {
  const { book, today } = account
  const holdings = holdingsOf(book, portfolio.id)
  const currency = portfolioCurrency(account, portfolio)
  const main = mainCurrency(account)
  const day = holdings.some((holding) => holding.system_asset_id) ? book.profitDay : ''
  const totals = totalsOf(book, holdings, currency, today)
  const age = account.clock.now().getTime() - Date.parse(portfolio.create_time)
  const second = main === currency ? null : main
  const { tags: chosen, settings: _settings, xirr_enabled: _xirr, sort_order: _order, ...rest } = portfolio
  return {
    ...rest,
    ...goalFields(account, portfolio, holdings),
    tags_detail: chosenTags(tags, chosen),
    is_cleared:
      holdings.length > 0 && age > threeDays && holdings.every((one) => book.valuation(one).value.own === 0),
    total_amount: totals.value.cny,
    display_currency: currency,
    display_total_amount: totals.value.display,
    secondary_currency: second,
    secondary_total_amount: second === null ? null : totalValue(book, holdings, second, today).display,
    total_count: totals.priced,
    updated_count: totals.updated,
    effective_date: day || today,
    system_effective_date: day,
    ...compositionFields(holdings, totals, today),
    ...profitFields(totals),
    xirr: portfolioReturn(account, portfolio, currency),
    currency_summaries: totals.currencies,
    asset_type_summaries: kindSummaries(book, holdings, currency, today),
  }
}

function goalFields(
  { book, today }: Account,
  { goal_amount, goal_currency }: StoredPortfolio,
  holdings: Holding[],
) {
  if (!goal_amount) return { goal_progress: 0, goal_remaining: null }
  const { display: reached } = totalValue(book, holdings, goal_currency || 'CNY', today)
  return {
    goal_progress: progressTo(goal_amount, reached),
    goal_remaining: round(goal_amount - reached, 2),
  }
}

function compositionFields(holdings: Holding[], { interest }: Totals, today: string) {
  const listed = holdings.some((holding) => holding.system_asset_id)
  return {
    has_system_assets: listed,
    has_mixed_assets: listed && holdings.some((holding) => !holding.system_asset_id),
    has_deposit_interest: interest !== undefined,
    deposit_interest_calculated: interest !== undefined,
    deposit_interest: interest?.cny ?? 0,
    display_deposit_interest: interest?.display ?? null,
    deposit_interest_date: interest ? today.slice(5) : '',
  }
}

function profitFields(totals: Totals) {
  const { daily, position, cumulative } = totals
  const currency = totals.original?.currency ?? 'CNY'
  return {
    holding_pnl: daily?.cny ?? null,
    holding_pnl_original: ownProfit(totals, 'daily'),
    original_currency: currency,
    display_holding_pnl: daily?.display ?? null,
    holding_pnl_rate: totals.dailyRate ?? null,
    position_pnl: position?.cny ?? null,
    position_pnl_original: ownProfit(totals, 'position'),
    position_pnl_currency: currency,
    display_position_pnl: position?.display ?? null,
    position_pnl_rate: totals.positionRate ?? null,
    position_coverage: totals.positionCoverage,
    cumulative_pnl: cumulative?.cny ?? null,
    cumulative_pnl_original: ownProfit(totals, 'cumulative'),
    cumulative_pnl_currency: currency,
    display_cumulative_pnl: cumulative?.display ?? null,
    cumulative_pnl_counts: totals.cumulativeCounts,
  }
}

function kindSummaries(book: Book, holdings: Holding[], currency: string, today: string): AssetTypeSummary[] {
  const active = holdings.filter((holding) => !book.valuation(holding).cleared)
  const kinds = ['system', 'custom'].flatMap((type) => {
    const group = active.filter((holding) => (type === 'system') === Boolean(holding.system_asset_id))
    if (!group.length) return []
    const { cny: amount, display } = totalValue(book, group, currency, today)
    const shown = { original_amount: display, original_currency: currency }
    return [{ type, amount, ...shown, asset_count: group.length }]
  })
  const owned = sumOfPositive(kinds.map(({ amount }) => amount))
  return kinds.map((kind) => ({ ...kind, percent: round(shareOf(kind.amount, owned), 1) }))
}

/**
 * The annual return of the holdings for which it is switched on. Null if it is switched off for the portfolio and for
 * at least one holding. Money-market funds only count if their history is complete: users can neither switch their
 * return off nor see that transactions are missing.
 */
export function portfolioReturn(
  account: Account,
  portfolio: StoredPortfolio,
  currency = portfolioCurrency(account, portfolio),
): number | null {
  const { book } = account
  const listed = holdingsOf(book, portfolio.id).filter((holding) => holding.system_asset_id)
  const figures = listed.map((holding) => book.valuation(holding))
  return memoize(account, `return ${portfolio.id} ${portfolio.xirr_enabled} ${currency}`, figures, () =>
    calculateReturn(account, portfolio, listed, currency),
  )
}

/** Whether the user has switched off the annual return of a listed holding. */
export const isReturnOff = (holding: Holding) => Boolean(pricedInstrument(holding)) && !holding.xirr_enabled

/** Whether the annual return is switched on, but some transactions are missing. */
export function isIncomplete(book: Book, holding: Holding): boolean {
  const { flows, steps } = book.valuation(holding)
  return Boolean(pricedInstrument(holding)) && holding.xirr_enabled && !flows && steps.length > 0
}

function calculateReturn(
  { book, today }: Account,
  portfolio: StoredPortfolio,
  listed: Holding[],
  currency: string,
): number | null {
  const held = listed.filter((holding) => book.valuation(holding).quantity > 0)
  if (!portfolio.xirr_enabled && held.some(isReturnOff)) return null
  const byDate = new Map<string, number>()
  // With incomplete transactions of one holding, the result would be wrong.
  if (listed.some((holding) => isIncomplete(book, holding))) return null
  for (const holding of listed.filter((one) => one.xirr_enabled)) {
    const { flows, value } = book.valuation(holding)
    if (!flows) continue
    // A closed position ended with its last sale, which may be less than a year after the first purchase.
    const worth = value.own ? [{ date: today, ...value }] : []
    for (const { date, ...money } of [...flows, ...worth]) {
      // At today's rate, like the profit: the return in USD of a holding in CNY is the one on its card.
      byDate.set(date, (byDate.get(date) ?? 0) + toDisplayCurrency(currency, money, holding, today))
    }
  }
  const rate = annualReturn([...byDate].map(([date, amount]) => ({ date, amount })))
  return rate === undefined ? null : round(rate * 100, 2)
}
