import type { TimeRange } from '../../src/records/charts'
import { round } from '../../src/records/numbers'
import type { Account } from '../account'
import { chinaDate, toDate, toDay } from '../market/calendar'
import { exchangeRate } from '../market/currencies'
import { findInstrument } from '../market/instruments'
import type { Book } from './book'
import { countedCash } from './cash/cash'
import { cashDays, type CashDay } from './cash/cashBook'
import { fromCny } from './display'
import type { Holding } from './holding'
import { marketOf } from './valuation'
import { possessionsOf, type DayWorth } from './possessions'
import { wealthOf } from './wealth'

const days: Partial<Record<TimeRange, number>> = { '7d': 7, '1m': 30, '3m': 91, '6m': 182 }

/** The first day of a range that ends today. */
export function rangeStart(range: string, today: string): string {
  if (range === 'all') return '0000-00-00'
  if (range === 'ytd') return `${today.slice(0, 4)}-01-01`
  const years = /^(\d+)y$/.exec(range)?.[1]
  if (years) return `${Number(today.slice(0, 4)) - Number(years)}${today.slice(4)}`
  return toDate(toDay(today) - (days[range as TimeRange] ?? 30))
}

/** Every day of a short range, and about so many points of a long one; today is the last. */
function trendDates(from: string, today: string, points: number): string[] {
  const last = toDay(today)
  const first = Math.min(toDay(from), last)
  const step = Math.max(1, Math.round((last - first) / points))
  const dates: string[] = []
  for (let day = last; day >= first; day -= step) dates.push(toDate(day))
  return dates.reverse()
}

/** The first day of which a holding's value is on record. */
function recordedSince(book: Book, holding: Holding, withEarlier: boolean): string | undefined {
  const first = book.valuation(holding).steps[0]?.date
  if (!first || withEarlier) return first
  const created = chinaDate(holding.create_time)
  return first > created ? first : created
}

/** What the holding was worth on each date in CNY; nothing before it began. The last date is today. */
function valuesOn(book: Book, holding: Holding, dates: string[], since: string): number[] {
  const { steps, value } = book.valuation(holding)
  const instrument = findInstrument(holding.system_asset_id)
  const market = instrument && marketOf(instrument, instrument.currency)
  let next = 0
  return dates.map((date, place) => {
    if (place === dates.length - 1) return value.cny
    while (next < steps.length && steps[next]!.date <= date) next++
    const step = steps[next - 1]
    if (!step || date < since) return 0
    if (!market) return round(step.quantity * exchangeRate(holding.original_currency, date), 2)
    // Sales from before a holding's baseline have no quantity to come from.
    if (step.quantity <= 0) return 0
    return round(market.valueOn(date, step.quantity * market.growth(step.date, date)).cny, 2)
  })
}

/**
 * The days of a cash account. A trade moves cash on the day on which it changes its holding's value; the account
 * itself begins, like a holding, on the day on which it was first used.
 */
function cashDaysOf({ book }: Account, currency: string, holdingsSince: Map<string, string>): CashDay[] {
  const entries = book.cash.entries(currency)
  const opened = entries[0]?.create_time ? chinaDate(entries[0].create_time) : ''
  return cashDays(entries, ({ entry_date, asset_id }) => {
    const since = holdingsSince.get(asset_id ?? '') ?? opened
    return entry_date > since ? entry_date : since
  })
}

/** Total assets on some days, in CNY and in the display currency. */
export interface WealthTrend {
  dates: string[]
  cny: number[]
  display: number[]
}

/** The last point is the total of today; there is none before anything was recorded. */
export function wealthTrend(
  account: Account,
  range: string,
  currency: string,
  withEarlier: boolean,
  points = 120,
): WealthTrend | undefined {
  const { book, today } = account
  const holdingsSince = new Map<string, string>()
  const parts: { since: string; on(dates: string[]): number[] }[] = []
  for (const holding of book.holdings()) {
    const since = recordedSince(book, holding, withEarlier)
    if (!since) continue
    holdingsSince.set(holding.id, since)
    parts.push({ since, on: (dates) => valuesOn(book, holding, dates, since) })
  }
  for (const { currency: own } of countedCash(account)) {
    const days = withEarlier ? book.cash.days(own) : cashDaysOf(account, own, holdingsSince)
    const worth = days.map(({ date, balance }) => ({ date, value: balance }))
    if (days[0]) parts.push({ since: days[0].date, on: (dates) => worthOn(worth, own, dates) })
  }
  for (const { worth, currency: own, recorded_on } of possessionsOf(account)) {
    const first = worth[0]?.date
    if (!first) continue
    const since = withEarlier || first > recorded_on ? first : recorded_on
    parts.push({ since, on: (dates) => worthOn(worth, own, dates, since) })
  }
  if (!parts.length) return undefined
  const first = parts.reduce((earliest, { since }) => (since < earliest ? since : earliest), today)
  const start = rangeStart(range, today)
  const dates = trendDates(start > first ? start : first, today, points)
  const totals = dates.map(() => 0)
  for (const { on } of parts) on(dates).forEach((value, place) => (totals[place]! += value))
  const { total } = wealthOf(account, currency)
  const upToNow = (values: number[], now: number) => [...values.slice(0, -1), now]
  return {
    dates,
    cny: upToNow(
      totals.map((value) => round(value, 2)),
      total.cny,
    ),
    display: upToNow(
      totals.map((value, place) => fromCny(value, currency, dates[place]!)),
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
