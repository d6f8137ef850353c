import { oldestFirst, shiftDays, toDate, toDay } from '../../src/api/days'
import { round } from '../../src/api/numbers'
import { isTradingDay, tradingDayAfter, tradingDayBefore, tradingDayUpTo } from './calendar'
import { leaderOf } from './indexes'
import type { Instrument, KnownPrice } from './instruments'
import { randomWalk, seedOf } from './noise'

/** A price in the asset's own currency. */
export interface Quote {
  price: number
  date: string
}

const reference = toDay('2024-01-01')
const marketSeeds = { a: seedOf('market a'), hk: seedOf('market hk'), us: seedOf('market us') }

function decimals({ type, exchangeTraded }: Instrument): number {
  if (!exchangeTraded) return 4
  return type === 'etf' || type === 'etf_hk' || type === 'reits' || type === 'bond_cb' || type === 'fund'
    ? 3
    : 2
}

export const isMoneyMarketFund = (instrument: Instrument) => instrument.investType === '货币型-普通货币'

/** The latest known price up to a date, or the first one if the date is earlier. */
function knownPrice({ knownPrices = [] }: Instrument, date: string): Quote {
  return knownPrices.findLast((price) => price.date <= date) ?? knownPrices[0] ?? { date, price: 0 }
}

const closes = new Map<string, Map<number, number>>()

/** The logarithm of the price change since the reference day. */
export function logGrowth(instrument: Instrument, day: number): number {
  const since = (seed: number) => randomWalk(seed, day) - randomWalk(seed, reference)
  const drift = Math.log1p(instrument.growth) * ((day - reference) / 365)
  const together = since(marketSeeds[instrument.market])
  return drift + instrument.volatility * (0.55 * together + 0.75 * since(leaderOf(instrument).seed))
}

/** The closing price or net asset value of a day, or of the last trading day before it. */
function close(instrument: Instrument, day: number): number {
  if (isMoneyMarketFund(instrument)) return 1
  // A price from a weekend belongs to the last trading day.
  if (instrument.knownPrices)
    return knownPrice(instrument, toDate(tradingDayAfter(instrument.market, day) - 1)).price
  let ofInstrument = closes.get(instrument.id)
  if (!ofInstrument) closes.set(instrument.id, (ofInstrument = new Map()))
  let price = ofInstrument.get(day)
  if (price === undefined) {
    const growth = logGrowth(instrument, tradingDayUpTo(instrument.market, day))
    price = Math.max(
      round(instrument.price * Math.exp(growth), decimals(instrument)),
      10 ** -decimals(instrument),
    )
    ofInstrument.set(day, price)
  }
  return price
}

/** The price on a date, or on the last trading day before it. */
export const priceOn = (instrument: Instrument, date: string): number => close(instrument, toDay(date))

/** Net asset values are published a day later, and New York closes when it is the next day in China. */
const daysLate = ({ exchangeTraded, market }: Instrument) => (exchangeTraded && market !== 'us' ? 0 : 1)

const isPublished = (instrument: Instrument, day: number, today: number) =>
  day + daysLate(instrument) <= today

const publishedDay = ({ date, known_on }: KnownPrice) => known_on ?? date

/** The day on which a price is published, in China. */
export function publishedOn(instrument: Instrument, date: string): string {
  if (!instrument.knownPrices) return shiftDays(date, daysLate(instrument))
  const price = instrument.knownPrices.find((one) => one.date === date)
  return price ? publishedDay(price) : date
}

/** The price of exactly this date, if the market was open and the price is published. */
export function publishedPrice(instrument: Instrument, date: string, today: string): number | undefined {
  const day = toDay(date)
  if (instrument.knownPrices) return instrument.knownPrices.find((price) => price.date === date)?.price
  if (!isTradingDay(instrument.market, day) || !isPublished(instrument, day, toDay(today))) return undefined
  return close(instrument, day)
}

/** The trading day whose price an order of this date gets: on a holiday, the next one. */
export function pricingDay({ market }: Instrument, date: string): string {
  const day = toDay(date)
  return isTradingDay(market, day) ? date : toDate(tradingDayAfter(market, day))
}

export function latestQuote(instrument: Instrument, today: string): Quote {
  let day = tradingDayUpTo(instrument.market, toDay(today))
  if (!isPublished(instrument, day, toDay(today))) day = tradingDayBefore(instrument.market, day)
  return { price: close(instrument, day), date: toDate(day) }
}

/** The latest price with its date, which may be long past for users' own funds. */
export const newestPrice = (instrument: Instrument, today: string): Quote =>
  instrument.knownPrices ? knownPrice(instrument, today) : latestQuote(instrument, today)

/** The latest price known on a day, and all published since, oldest first. */
export function pricesSince(instrument: Instrument, day: string, today: string): Quote[] {
  const { knownPrices } = instrument
  if (knownPrices) {
    const before = knownPrices.findLast((one) => one.date <= day && publishedDay(one) <= day)
    return knownPrices.filter(({ date }) => date >= (before?.date ?? '') && date <= today)
  }
  const [first, last] = [day, today].map((each) => toDay(latestQuote(instrument, each).date))
  const quotes: Quote[] = []
  for (let each = first!; each <= last!; each = tradingDayAfter(instrument.market, each)) {
    quotes.push({ date: toDate(each), price: close(instrument, each) })
  }
  return quotes
}

/** The latest trading days with published prices; five by default. */
export function recentPriceDates(instrument: Instrument, today: string, limit: number): string[] {
  const count = Math.min(60, Math.max(1, limit || 5))
  if (instrument.knownPrices) {
    const dates = instrument.knownPrices.map(({ date }) => date).filter((date) => date <= today)
    return dates.slice(-count).reverse()
  }
  const dates: string[] = []
  let day = toDay(latestQuote(instrument, today).date)
  while (dates.length < count) {
    dates.push(toDate(day))
    day = tradingDayBefore(instrument.market, day)
  }
  return dates
}

/** The value of one unit of a money-market fund with reinvested income, relative to 2024-01-01. */
export function accumulated(instrument: Instrument, date: string): number {
  const days = toDay(date) - reference
  const season = 0.0004 * Math.sin((days + (instrument.seed % 360)) / 70)
  return Math.exp(Math.log1p(instrument.growth) * (days / 365) + season)
}

export function moneyMarketYields(instrument: Instrument, date: string): { per10k: number; week: number } {
  const today = accumulated(instrument, date)
  const before = (days: number) => accumulated(instrument, shiftDays(date, -days))
  return {
    per10k: round((today / before(1) - 1) * 10000, 4),
    week: round(((today / before(7)) ** (365 / 7) - 1) * 100, 4),
  }
}

export interface DividendEvent {
  exDate: string
  payDate: string
  /** Cash per unit in the asset's currency. */
  perUnit: number
}

export function dividendsBetween(instrument: Instrument, from: string, to: string): DividendEvent[] {
  const events: DividendEvent[] = []
  for (let year = Number(from.slice(0, 4)); year <= Number(to.slice(0, 4)); year++) {
    for (const month of instrument.dividendMonths) {
      const middle = toDay(
        `${year}-${String(month).padStart(2, '0')}-${10 + (Math.abs(instrument.seed) % 12)}`,
      )
      const ex = tradingDayUpTo(instrument.market, middle)
      const exDate = toDate(ex)
      if (exDate < from || exDate > to) continue
      const share = instrument.dividend / instrument.dividendMonths.length
      const perUnit = round(close(instrument, tradingDayBefore(instrument.market, ex)) * share, 4)
      events.push({ exDate, payDate: toDate(ex + 5), perUnit })
    }
  }
  return events.sort(oldestFirst(({ exDate }) => exDate))
}
