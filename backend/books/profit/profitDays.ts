import { toDate, toDay } from '../../../src/api/days'
import { round } from '../../../src/api/numbers'
import type { ProfitMetric } from '../../../src/api/profit'
import type { Account } from '../../accounts/account'
import type { Holding } from '../../schema/assets'
import { mainCurrency, toDisplayCurrency } from '../display'
import type { Amounts, HoldingDays } from '../holdingDays'
import { holdingsOf } from '../portfolios/portfolioRecord'

/** Which days to return: in all portfolios or in one, and in which period. Without dates, all days. */
export interface DaysParams {
  portfolioId?: string
  from?: string
  to?: string
}

/** The profit of a day, in CNY and in the user's currency at that day's rates. */
export interface ProfitDay {
  date: string
  pnl: number
  displayPnl: number
  /** The value at the end of the previous day, in the user's currency. */
  before: number
  /** `before` plus purchases since. */
  opening: number
}

/** The position profit or the cumulative profit at the end of a day. */
export interface TrendDay {
  date: string
  cny: number
  display: number
}

export const holdingsIn = ({ book }: Account, portfolioId?: string) =>
  portfolioId ? holdingsOf(book, portfolioId) : book.holdings()

/** The days with a profit or loss, oldest first. */
export function profitDays(account: Account, params: DaysParams): ProfitDay[] {
  const currency = mainCurrency(account)
  const { parts, evening, emptyFigures } = find(account, params)
  const pnl = emptyFigures()
  const displayPnl = emptyFigures()
  const worth = emptyFigures()
  const bought = emptyFigures()
  const isKnown = emptyFigures()
  for (const { holding, days } of parts) {
    const { cny } = days.daily
    const dailyInDisplayCurrency = amountsIn(currency, days.daily, days, holding)
    const value = amountsIn(currency, days.value, days, holding)
    const opening = amountsIn(currency, days.dailyOpening, days, holding)
    for (let index = days.from(evening + 1); index < days.length; index++) {
      const day = days.days[index]! - evening
      if (day >= isKnown.length) break
      bought[day]! += opening[index]! - (value[index - 1] ?? 0)
      if (Number.isNaN(cny[index])) continue
      isKnown[day] = 1
      pnl[day]! += cny[index]!
      displayPnl[day]! += dailyInDisplayCurrency[index]!
    }
    addDailyChanges(worth, evening, days, value)
  }
  accumulate(worth)
  const result: ProfitDay[] = []
  isKnown.forEach((isDayKnown, day) => {
    if (!isDayKnown) return
    const date = toDate(evening + day)
    result.push({
      date,
      pnl: pnl[day]!,
      displayPnl: displayPnl[day]!,
      // Rounded, as rounding errors remain after a sale of all units, and would give an absurd rate of return.
      before: round(worth[day - 1]!, 2),
      opening: round(worth[day - 1]! + bought[day]!, 2),
    })
  })
  return result
}

/** All days on which at least one holding has a price, oldest first. */
export function trendDays(account: Account, metric: ProfitMetric, params: DaysParams): TrendDay[] {
  const { book, today } = account
  const currency = mainCurrency(account)
  const { parts, evening, emptyFigures } = find(account, params)
  const hasPrice = emptyFigures()
  const cny = emptyFigures()
  const display = currency === 'CNY' ? cny : emptyFigures()
  for (const { holding, days } of parts) {
    const figures = book.valuation(holding)
    // Trades before the opening quantity only count if they explain it. Otherwise, the line would jump on that day.
    const since = figures.unexplainedUntil ? toDay(figures.unexplainedUntil) : 0
    for (let index = days.from(Math.max(evening + 1, since)); index < days.length; index++) {
      hasPrice[days.days[index]! - evening] = 1
    }
    const profit = metric === 'holding' ? days.position : days.cumulative
    const inDisplayCurrency = (amounts: Amounts) => amountsIn(currency, amounts, days, holding)
    const now = metric === 'holding' ? figures.position : figures.cumulative
    addProfit(cny, evening, days, { metric, since, profit: profit.cny, daily: days.daily.cny, now: now?.cny })
    if (display !== cny) {
      addProfit(display, evening, days, {
        metric,
        since,
        profit: inDisplayCurrency(profit),
        daily: inDisplayCurrency(days.daily),
        now: now && toDisplayCurrency(currency, now, holding, today),
      })
    }
  }
  accumulate(cny)
  if (display !== cny) accumulate(display)
  const result: TrendDay[] = []
  hasPrice.forEach((isPriced, day) => {
    if (isPriced) result.push({ date: toDate(evening + day), cny: cny[day]!, display: display[day]! })
  })
  return result
}

/** The holdings with their days, and the day before the requested period. */
function find(account: Account, { portfolioId, from, to }: DaysParams) {
  const parts = holdingsIn(account, portfolioId).flatMap((holding) => {
    const days = account.book.days(holding)
    return days.length ? { holding, days } : []
  })
  let first = Infinity
  let last = 0
  for (const { days } of parts) {
    first = Math.min(first, days.days[0]!)
    last = Math.max(last, days.days.at(-1)!)
  }
  if (from) first = Math.max(first, toDay(from))
  if (to) last = Math.min(last, toDay(to))
  const evening = first - 1
  /** One element for the previous day, and one for each day of the period. */
  const emptyFigures = () => new Float64Array(Math.max(0, last - evening + 1))
  return { parts: last < first ? [] : parts, evening, emptyFigures }
}

/** Adds a figure's change since the previous day with a price. Days without a price have no change. */
function addDailyChanges(changes: Float64Array, evening: number, days: HoldingDays, figure: Float64Array) {
  let index = days.from(evening + 1)
  let before = figure[index - 1] ?? 0
  changes[0]! += before
  for (; index < days.length; index++) {
    const day = days.days[index]! - evening
    if (day >= changes.length) return
    changes[day]! += figure[index]! - before
    before = figure[index]!
  }
}

/**
 * Like `addDailyChanges`, for a profit that is unknown on some days. Before a known profit, unknown ones are
 * calculated backwards from the daily profits, so that the line doesn't jump. This starts with `now`, the current
 * profit: if the user stated it after the last price, the last day has none. After the last known profit, the holding
 * doesn't count.
 */
function addProfit(
  changes: Float64Array,
  evening: number,
  { days, quantity }: HoldingDays,
  {
    metric,
    since,
    profit,
    daily,
    now,
  }: {
    metric: ProfitMetric
    /** The first day that counts. */
    since: number
    profit: Float64Array
    daily: Float64Array
    now: number | undefined
  },
) {
  const last = days.length - 1
  let later = now
  for (let index = last; index >= 0 && days[index]! >= since; index--) {
    if (!Number.isNaN(profit[index])) later = profit[index]!
    // Without units there is no position profit, but the cumulative profit remains.
    else if (metric === 'holding' && quantity[index]! <= 0) later = undefined
    else if (later !== undefined) later -= daily[index + 1] || 0
    // The profit of a day applies until the next day with a price.
    const day = Math.max(0, days[index]! - evening)
    changes[day]! += later ?? 0
    if (index < last) changes[days[index + 1]! - evening]! -= later ?? 0
    if (!day) return
  }
}

function accumulate(changes: Float64Array) {
  for (let day = 1; day < changes.length; day++) changes[day]! += changes[day - 1]!
}

const converted = new WeakMap<Amounts, { currency: string; shown: Float64Array }>()

/** Converts amounts like `toDisplayCurrency`, each at its day's exchange rate. */
function amountsIn(
  currency: string,
  amounts: Amounts,
  { days }: HoldingDays,
  holding: Holding,
): Float64Array {
  if (currency === 'CNY') return amounts.cny
  if (currency === holding.original_currency && !holding.is_hk_connect) return amounts.own
  let cached = converted.get(amounts)
  if (cached?.currency !== currency) {
    const shown = amounts.cny.map((cny, index) =>
      Number.isNaN(cny)
        ? NaN
        : toDisplayCurrency(currency, { own: amounts.own[index]!, cny }, holding, toDate(days[index]!)),
    )
    converted.set(amounts, (cached = { currency, shown }))
  }
  return cached.shown
}
