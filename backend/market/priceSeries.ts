import { toDate } from '../../src/api/days'
import { tradingDayAfter } from './calendar'
import { exchangeRate } from './currencies'
import type { Instrument } from './instruments'
import { priceOn } from './prices'

/** The days on which an asset had a price, oldest first, with the price and the exchange rate to CNY. */
export interface PriceSeries {
  days: Int32Array
  price: Float64Array
  rate: Float64Array
}

/** A cache for all users. */
const cache = new Map<string, PriceSeries>()

/** Returns the prices from one trading day to another, both included. */
export function priceSeries(instrument: Instrument, first: number, last: number): PriceSeries {
  // The prices of a user's own fund can change, so they aren't cached.
  if (instrument.knownPrices) return computeSeries(instrument, first, last)
  let cached = cache.get(instrument.id)
  if (!cached?.days.length || cached.days[0]! > first || cached.days.at(-1)! < last) {
    const knownFirst = cached?.days[0] ?? first
    const knownLast = cached?.days.at(-1) ?? last
    cached = computeSeries(instrument, Math.min(first, knownFirst), Math.max(last, knownLast))
    cache.set(instrument.id, cached)
  }
  const from = indexOfDay(cached.days, first)
  const to = indexOfDay(cached.days, last + 1)
  return {
    days: cached.days.subarray(from, to),
    price: cached.price.subarray(from, to),
    rate: cached.rate.subarray(from, to),
  }
}

function computeSeries(instrument: Instrument, first: number, last: number): PriceSeries {
  const days: number[] = []
  for (let day = first; day <= last; day = tradingDayAfter(instrument.market, day)) days.push(day)
  const dates = days.map(toDate)
  return {
    days: new Int32Array(days),
    price: new Float64Array(dates.map((date) => priceOn(instrument, date))),
    rate: new Float64Array(dates.map((date) => exchangeRate(instrument.currency, date))),
  }
}

/** The index of the first day on or after `day`. */
export function indexOfDay(days: Int32Array, day: number): number {
  let low = 0
  let high = days.length
  while (low < high) {
    const middle = (low + high) >> 1
    if (days[middle]! < day) low = middle + 1
    else high = middle
  }
  return low
}
