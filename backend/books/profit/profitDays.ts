import { toDate, toDay } from '../../../src/api/days'
import { round } from '../../../src/api/numbers'
import type { ProfitMetric } from '../../../src/api/profit'
import type { Account } from '../../accounts/account'
import type { Holding } from '../../schema/assets'
import { fromCny, mainCurrency } from '../display'
import type { Amounts, HoldingDays } from '../holdingDays'
import { holdingsOf } from '../portfolios/portfolioRecord'

/** Days of all listed holdings together, or of one portfolio's; all there are where no date is given. */
export interface Asked {
  portfolioId?: string
  from?: string
  to?: string
}

/** What a day brought: in CNY, and in the user's currency at the rates of the day. */
export interface ProfitDay {
  date: string
  pnl: number
  displayPnl: number
  /** What everything was worth the evening before, with what was bought since, in the user's currency. */
  opening: number
}

/** The profit of the units held, or all since the beginning, as it stood on a day. */
export interface TrendDay {
  date: string
  cny: number
  display: number
}

export const holdingsIn = ({ book }: Account, portfolioId?: string) =>
  portfolioId ? holdingsOf(book, portfolioId) : book.holdings()

/** The days on which a profit came in, oldest first. */
export function profitDays(account: Account, asked: Asked): ProfitDay[] {
  const currency = mainCurrency(account)
  const { parts, evening, places } = find(account, asked)
  const pnl = places()
  const displayPnl = places()
  const worth = places()
  const bought = places()
  const isKnown = places()
  for (const { holding, days } of parts) {
    const { cny } = days.daily
    const shown = amountsIn(currency, days.daily, days, holding)
    const value = amountsIn(currency, days.value, days, holding)
    const opening = amountsIn(currency, days.dailyOpening, days, holding)
    for (let place = days.from(evening + 1); place < days.length; place++) {
      const day = days.days[place]! - evening
      if (day >= isKnown.length) break
      bought[day]! += opening[place]! - (value[place - 1] ?? 0)
      if (Number.isNaN(cny[place])) continue
      isKnown[day] = 1
      pnl[day]! += cny[place]!
      displayPnl[day]! += shown[place]!
    }
    addLasting(worth, evening, days, value)
  }
  addUp(worth)
  const found: ProfitDay[] = []
  isKnown.forEach((known, day) => {
    if (!known) return
    const date = toDate(evening + day)
    found.push({
      date,
      pnl: pnl[day]!,
      displayPnl: displayPnl[day]!,
      // Of what was sold out, sums leave traces that no profit may be held against.
      opening: round(worth[day - 1]! + bought[day]!, 2),
    })
  })
  return found
}

/** Every day with a price, oldest first. */
export function trendDays(account: Account, metric: ProfitMetric, asked: Asked): TrendDay[] {
  const currency = mainCurrency(account)
  const { parts, evening, places } = find(account, asked)
  const hasPrice = places()
  const cny = places()
  const display = currency === 'CNY' ? cny : places()
  for (const { holding, days } of parts) {
    for (let place = days.from(evening + 1); place < days.length; place++) {
      hasPrice[days.days[place]! - evening] = 1
    }
    const profit = metric === 'holding' ? days.position : days.cumulative
    const shown = (amounts: Amounts) => amountsIn(currency, amounts, days, holding)
    addProfit(cny, evening, days, profit.cny, days.daily.cny)
    if (display !== cny) addProfit(display, evening, days, shown(profit), shown(days.daily))
  }
  addUp(cny)
  if (display !== cny) addUp(display)
  const found: TrendDay[] = []
  hasPrice.forEach((isPriced, day) => {
    if (isPriced) found.push({ date: toDate(evening + day), cny: cny[day]!, display: display[day]! })
  })
  return found
}

/** The holdings with their days, and the evening before the first day that is asked for. */
function find(account: Account, { portfolioId, from, to }: Asked) {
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
  /** One for that evening and for each day after it. */
  const places = () => new Float64Array(Math.max(0, last - evening + 1))
  return { parts: last < first ? [] : parts, evening, places }
}

/** Notes how much a figure changed on each day: what has no price on a day stands as it did. */
function addLasting(changes: Float64Array, evening: number, days: HoldingDays, figure: Float64Array) {
  let place = days.from(evening + 1)
  let before = figure[place - 1] ?? 0
  changes[0]! += before
  for (; place < days.length; place++) {
    const day = days.days[place]! - evening
    if (day >= changes.length) return
    changes[day]! += figure[place]! - before
    before = figure[place]!
  }
}

/**
 * The same for a profit. What became known later was there before, less what the days since had brought: it makes no
 * jump. What can't be told any more stays in the days on which it could.
 */
function addProfit(
  changes: Float64Array,
  evening: number,
  { days, quantity }: HoldingDays,
  profit: Float64Array,
  daily: Float64Array,
) {
  const last = days.length - 1
  let later: number | undefined
  for (let place = last; place >= 0; place--) {
    if (!Number.isNaN(profit[place])) later = profit[place]!
    else if (quantity[place]! <= 0) later = undefined
    else if (later !== undefined) later -= daily[place + 1] || 0
    // It stands until the next day with a price.
    const day = Math.max(0, days[place]! - evening)
    changes[day]! += later ?? 0
    if (place < last) changes[days[place + 1]! - evening]! -= later ?? 0
    if (!day) return
  }
}

function addUp(changes: Float64Array) {
  for (let day = 1; day < changes.length; day++) changes[day]! += changes[day - 1]!
}

const converted = new WeakMap<Amounts, { currency: string; shown: Float64Array }>()

/** As `toDisplayCurrency` has it, on each day at its exchange rate. */
function amountsIn(
  currency: string,
  amounts: Amounts,
  { days }: HoldingDays,
  holding: Holding,
): Float64Array {
  if (currency === 'CNY') return amounts.cny
  if (currency === holding.original_currency) return amounts.own
  let known = converted.get(amounts)
  if (known?.currency !== currency) {
    const shown = amounts.cny.map((cny, place) =>
      Number.isNaN(cny) ? NaN : fromCny(cny, currency, toDate(days[place]!)),
    )
    converted.set(amounts, (known = { currency, shown }))
  }
  return known.shown
}
