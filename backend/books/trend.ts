import type { TimeRange } from '../../src/api/charts'
import { dayInChina, shiftDays, toDate, toDay } from '../../src/api/days'
import { round } from '../../src/api/numbers'
import type { Account } from '../accounts/account'
import { fail } from '../input/apiError'
import { exchangeRate } from '../market/currencies'
import { findInstrument } from '../market/instruments'
import { priceOn } from '../market/prices'
import type { Holding } from '../schema/assets'
import type { DayWorth } from '../schema/insurance'
import type { Book } from './book'
import { countedCash } from './cash/cash'
import { cashDays, type CashDay } from './cash/cashBook'
import { fromCny } from './display'
import { otherAssetsOf } from './otherAssets'
import { unitGrowth, type Valuation } from './valuation'
import { wealthOf } from './wealth'

const days = { '7d': 7, '1m': 30, '3m': 91, '6m': 182 } satisfies Partial<Record<TimeRange, number>>

/** The first day of a period that ends today. */
export function rangeStart(range: string, today: string): string {
  if (range === 'all') return '0000-00-00'
  if (range === 'ytd') return `${today.slice(0, 4)}-01-01`
  const years = /^(\d\d?)y$/.exec(range)?.[1]
  if (years) return `${Number(today.slice(0, 4)) - Number(years)}${today.slice(4)}`
  if (!Object.hasOwn(days, range)) fail(422, '时间范围无效')
  return shiftDays(today, -days[range as keyof typeof days])
}

/**
 * The dates of a trend: every day of a short period, about `points` dates of a long one. The last date is included.
 */
function trendDates(from: string, to: string, points: number): string[] {
  const last = toDay(to)
  const first = Math.min(toDay(from), last)
  const step = Math.max(1, Math.round((last - first) / points))
  const dates: string[] = []
  for (let day = last; day >= first; day -= step) dates.push(toDate(day))
  return dates.reverse()
}

/** The value in CNY on each date; 0 before the holding began. The last date must be today. */
function valuesOn(book: Book, holding: Holding, dates: string[], since: string): number[] {
  const { steps, value } = book.valuation(holding)
  const instrument = findInstrument(holding.system_asset_id)
  const growth = instrument && unitGrowth(instrument, dates.at(-1)!)
  let next = 0
  return dates.map((date, index) => {
    if (index === dates.length - 1) return value.cny
    if (date < since) return 0
    while (next < steps.length && steps[next]!.date <= date) next++
    const step = steps[next - 1]
    if (!step) return 0
    const rate = exchangeRate(holding.original_currency, date)
    if (!instrument || !growth) return round(step.quantity * rate, 2)
    // Entries before the opening baseline may give a negative quantity.
    if (step.quantity <= 0) return 0
    return round(step.quantity * growth(step.date, date) * priceOn(instrument, date) * rate, 2)
  })
}

/**
 * The days of a cash account, for a trend that starts when the user began recording. Earlier entries count from the
 * first day on which their holding counts or, without a holding, on which the account was used.
 */
function cashDaysOf({ book }: Account, currency: string, holdingsSince: Map<string, string>): CashDay[] {
  const entries = book.cash.entries(currency)
  const opened = entries[0]?.create_time ? dayInChina(entries[0].create_time) : ''
  return cashDays(entries, ({ entry_date, asset_id }) => {
    const since = holdingsSince.get(asset_id ?? '') ?? opened
    return entry_date > since ? entry_date : since
  })
}

/** The history of a holding, of cash in one currency, or of another asset. */
export interface TrendPart {
  /** The id of a holding, a currency, or the key of another asset. */
  key: string
  since: string
  /** Returns values in CNY. The last date must be today. */
  on(dates: string[]): number[]
}

/**
 * The first day on which a holding counts: that of its first entry, even if the user added the holding later, as a
 * sale of another holding may have paid for it. But without `withEarlier`, trades before the opening quantity don't
 * count if sales are missing, as the trend would show money that was gone.
 */
function firstCounted({ steps, salesMissingUntil }: Valuation, withEarlier: boolean): string | undefined {
  return (withEarlier ? undefined : salesMissingUntil) ?? steps[0]?.date
}

/** Without `withEarlier`, the history starts on the day on which the user added the first holding to the app. */
export function trendParts(account: Account, withEarlier: boolean): TrendPart[] {
  const { book } = account
  const holdingsSince = new Map<string, string>()
  const parts: TrendPart[] = []
  const holdings = book.holdings()
  const [firstAdded] = withEarlier ? [] : holdings.map(({ create_time }) => create_time).sort()
  const start = firstAdded ? dayInChina(firstAdded) : ''
  for (const holding of holdings) {
    const first = firstCounted(book.valuation(holding), withEarlier)
    if (!first) continue
    const since = first > start ? first : start
    holdingsSince.set(holding.id, since)
    parts.push({ key: holding.id, since, on: (dates) => valuesOn(book, holding, dates, since) })
  }
  for (const { currency: cashCurrency } of countedCash(account)) {
    const days = withEarlier ? book.cash.days(cashCurrency) : cashDaysOf(account, cashCurrency, holdingsSince)
    const worth = days.map(({ date, balance }) => ({ date, value: balance }))
    if (days[0])
      parts.push({
        key: cashCurrency,
        since: days[0].date,
        on: (dates) => worthOn(worth, cashCurrency, dates),
      })
  }
  for (const { key, worth, currency: assetCurrency, recorded_on } of otherAssetsOf(account)) {
    const first = worth[0]?.date
    if (!first) continue
    const since = withEarlier || first > recorded_on ? first : recorded_on
    parts.push({ key, since, on: (dates) => worthOn(worth, assetCurrency, dates, since) })
  }
  return parts
}

/** The dates from the first record in a period until its end. */
export function trendDays(parts: TrendPart[], [from, to]: [string, string], points = 120): string[] {
  const first = parts.reduce((earliest, { since }) => (since < earliest ? since : earliest), to)
  return trendDates(from > first ? from : first, to, points)
}

/** Total assets over time, in CNY and in the display currency. */
export interface WealthTrend {
  dates: string[]
  cny: number[]
  display: number[]
}

/** The last value is today's total. Undefined if nothing has been recorded. */
export function wealthTrend(
  account: Account,
  range: string,
  currency: string,
  withEarlier: boolean,
  points?: number,
): WealthTrend | undefined {
  const parts = trendParts(account, withEarlier)
  if (!parts.length) return undefined
  const { today } = account
  // The app draws no line with fewer than three days, so a new year's trend begins shortly before it.
  const from = [rangeStart(range, today), shiftDays(today, -2)].sort()[0]!
  const dates = trendDays(parts, [from, today], points)
  const totals = dates.map(() => 0)
  for (const { on } of parts) on(dates).forEach((value, index) => (totals[index]! += value))
  const { total } = wealthOf(account, currency)
  const withCurrentValue = (values: number[], now: number) => [...values.slice(0, -1), now]
  return {
    dates,
    cny: withCurrentValue(
      totals.map((value) => round(value, 2)),
      total.cny,
    ),
    display: withCurrentValue(
      totals.map((value, index) => fromCny(value, currency, dates[index]!)),
      total.display,
    ),
  }
}

function worthOn(worth: DayWorth[], currency: string, dates: string[], since = ''): number[] {
  let next = 0
  return dates.map((date) => {
    while (next < worth.length && worth[next]!.date <= date) next++
    return date < since ? 0 : (worth[next - 1]?.value ?? 0) * exchangeRate(currency, date)
  })
}
