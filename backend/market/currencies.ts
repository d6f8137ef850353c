import { toDay } from '../../src/api/days'
import { currencySymbols, type Currency } from '../../src/api/market'
import { round } from '../../src/api/numbers'
import { randomWalk, seedOf } from './noise'

/** The average exchange rates, in CNY per unit. */
const rates: Record<Currency, number> = {
  CNY: 1,
  USD: 7.12,
  HKD: 0.913,
  EUR: 7.86,
  JPY: 0.0481,
  GBP: 9.24,
  AUD: 4.68,
  CAD: 5.19,
  SGD: 5.41,
  CHF: 8.32,
  MOP: 0.887,
}

export const isCurrency = (code: unknown): code is Currency =>
  typeof code === 'string' && Object.hasOwn(currencySymbols, code)

/** The currencies of Hong Kong and Macau are tied to the US dollar. */
const leaders: Partial<Record<Currency, Currency>> = { HKD: 'USD', MOP: 'USD' }

const cache = new Map<string, Map<string, number>>()

/** CNY per unit of the currency on a date; 1 for CNY and unknown currencies. */
export function exchangeRate(code: string, date: string): number {
  if (code === 'CNY' || !isCurrency(code)) return 1
  let ofCurrency = cache.get(code)
  if (!ofCurrency) cache.set(code, (ofCurrency = new Map()))
  let rate = ofCurrency.get(date)
  if (rate === undefined) {
    const move = randomWalk(seedOf(leaders[code] ?? code), toDay(date), 10, 2) * 0.0011
    rate = round(rates[code] * Math.exp(move), code === 'JPY' ? 6 : 4)
    ofCurrency.set(date, rate)
  }
  return rate
}
