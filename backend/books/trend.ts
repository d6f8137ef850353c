import type { TimeRange } from '../../src/records/charts'
import { round } from '../../src/records/numbers'
import { chinaDate, toDate, toDay } from '../market/calendar'
import { exchangeRate } from '../market/currencies'
import { findInstrument } from '../market/instruments'
import type { Book } from './book'
import type { Holding } from './holding'
import { marketOf } from './valuation'

const days: Partial<Record<TimeRange, number>> = { '7d': 7, '1m': 30, '3m': 91, '6m': 182 }

export function rangeStart(range: string, today: string): string {
  if (range === 'all') return '0000-00-00'
  if (range === 'ytd') return `${today.slice(0, 4)}-01-01`
  const years = /^(\d+)y$/.exec(range)?.[1]
  if (years) return `${Number(today.slice(0, 4)) - Number(years)}${today.slice(4)}`
  return toDate(toDay(today) - (days[range as TimeRange] ?? 30))
}

/** Every day of a short range, and about a hundred and twenty points of a long one; today is the last. */
export function trendDates(from: string, today: string): string[] {
  const last = toDay(today)
  const first = Math.min(toDay(from), last)
  const step = Math.max(1, Math.round((last - first) / 120))
  const dates: string[] = []
  for (let day = last; day >= first; day -= step) dates.push(toDate(day))
  return dates.reverse()
}

/** The first day of which a holding's value is on record. */
export function recordedSince(book: Book, holding: Holding, withEarlier: boolean): string | undefined {
  const first = book.valuation(holding).steps[0]?.date
  if (!first || withEarlier) return first
  const created = chinaDate(holding.create_time)
  return first > created ? first : created
}

/** What the holding was worth on each date in CNY; nothing before it began. The last date is today. */
export function valuesOn(book: Book, holding: Holding, dates: string[], since: string): number[] {
  const { steps, value } = book.valuation(holding)
  const instrument = findInstrument(holding.system_asset_id)
  const market = instrument && marketOf(instrument, instrument.currency)
  let next = 0
  return dates.map((date, place) => {
    if (place === dates.length - 1) return value.cny
    while (next < steps.length && steps[next]!.date <= date) next++
    const step = steps[next - 1]
    // Sales from before a holding's baseline have no quantity to come from.
    if (!step || date < since || step.quantity <= 0) return 0
    if (!market) return round(step.quantity * exchangeRate(holding.original_currency, date), 2)
    return round(market.valueOn(date, step.quantity * market.growth(step.date, date)).cny, 2)
  })
}

export function totalValues(
  book: Book,
  holdings: Holding[],
  dates: string[],
  withEarlier: boolean,
): number[] {
  const totals = dates.map(() => 0)
  for (const holding of holdings) {
    const since = recordedSince(book, holding, withEarlier)
    if (!since) continue
    valuesOn(book, holding, dates, since).forEach((value, place) => (totals[place]! += value))
  }
  return totals.map((total) => round(total, 2))
}
