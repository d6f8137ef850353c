import { toDate, toDay, tradingDayAfter } from '../market/calendar'
import { findInstrument } from '../market/instruments'
import { latestQuote, pricingDay } from '../market/prices'
import type { Holding } from './holding'
import { followHolding, type Entry, type Money } from './ledger'
import {
  dayBefore,
  eveningOf,
  marketDay,
  marketOf,
  profitOfDay,
  profitsOf,
  type Valuation,
} from './valuation'

/** What a listed holding showed on one day with a price; the profits of all days add up to that of any period. */
export interface HoldingDay extends Pick<
  Valuation,
  'quantity' | 'rate' | 'value' | 'daily' | 'dailyOpening' | 'position' | 'cost' | 'cumulative'
> {
  date: string
  price: number
}

/** One amount on each day; NaN where it isn't known. */
export interface Amounts {
  own: Float64Array
  cny: Float64Array
}

const plain = ['quantity', 'price', 'rate'] as const
const amounts = ['value', 'daily', 'dailyOpening', 'position', 'cost', 'cumulative'] as const

/**
 * All days of a holding with a price, oldest first; the last stands as the holding does now. They stay in memory until
 * the holding changes: figure by figure, since a large ledger has half a million of them, and is added up in no time.
 */
export class HoldingDays implements Iterable<HoldingDay> {
  /** Counted as in the market's calendar. */
  readonly days: Int32Array
  readonly quantity: Float64Array
  readonly price: Float64Array
  readonly rate: Float64Array
  readonly value: Amounts
  readonly daily: Amounts
  readonly dailyOpening: Amounts
  readonly position: Amounts
  readonly cost: Amounts
  readonly cumulative: Amounts

  constructor(days: number[]) {
    // One piece of memory for all: of thousands of small ones each costs the engine a look for what it may clear away.
    const all = new Float64Array(days.length * (plain.length + 2 * amounts.length))
    let used = 0
    const column = () => all.subarray(used, (used += days.length))
    const both = (): Amounts => ({ own: column(), cny: column() })
    this.days = Int32Array.from(days)
    this.quantity = column()
    this.price = column()
    this.rate = column()
    this.value = both()
    this.daily = both()
    this.dailyOpening = both()
    this.position = both()
    this.cost = both()
    this.cumulative = both()
  }

  get length() {
    return this.days.length
  }

  set(place: number, day: Omit<HoldingDay, 'date'>) {
    for (const name of plain) this[name][place] = day[name]
    for (const name of amounts) {
      const money = day[name]
      this[name].own[place] = money ? money.own : NaN
      this[name].cny[place] = money ? money.cny : NaN
    }
  }

  at(place: number): HoldingDay {
    const money = (name: (typeof amounts)[number]): Money | undefined => {
      const own = this[name].own[place]!
      return Number.isNaN(own) ? undefined : { own, cny: this[name].cny[place]! }
    }
    return {
      date: toDate(this.days[place]!),
      price: this.price[place]!,
      rate: this.rate[place]!,
      quantity: this.quantity[place]!,
      value: money('value')!,
      daily: money('daily'),
      dailyOpening: money('dailyOpening')!,
      position: money('position'),
      cost: money('cost'),
      cumulative: money('cumulative'),
    }
  }

  /** The place of the first day from this one on. */
  from(day: number): number {
    let [low, high] = [0, this.length]
    while (low < high) {
      const middle = (low + high) >> 1
      if (this.days[middle]! < day) low = middle + 1
      else high = middle
    }
    return low
  }

  /** None where the market was closed, and before the holding began. */
  on(date: string): HoldingDay | undefined {
    const day = toDay(date)
    const place = this.from(day)
    return this.days[place] === day ? this.at(place) : undefined
  }

  *[Symbol.iterator]() {
    for (let place = 0; place < this.length; place++) yield this.at(place)
  }
}

export function holdingDays(
  holding: Holding,
  /** Those known today. */
  entries: Entry[],
  today: string,
  now: Valuation,
): HoldingDays {
  const instrument = findInstrument(holding.system_asset_id)
  const first = entries[0]?.date
  if (!instrument || !first || !now.quote) return new HoldingDays([])
  const published = latestQuote(instrument, today).date
  const dates: number[] = []
  const last = toDay(published)
  let next = toDay(pricingDay(instrument, first))
  for (; next <= last; next = tradingDayAfter(instrument.market, next)) dates.push(next)
  const days = new HoldingDays(dates)
  if (!days.length) return days

  const positionOn = followHolding(entries, marketOf(instrument, instrument.currency), published)
  const former = dayBefore(instrument, toDate(dates[0]!))
  let before = eveningOf(instrument, positionOn(former.date), former)
  for (let place = 0; place < dates.length - 1; place++) {
    const day = marketDay(instrument, toDate(dates[place]!))
    const position = positionOn(day.date)
    const evening = eveningOf(instrument, position, day)
    const { daily, dailyOpening } = profitOfDay(before, evening)
    const { position: floating, cost, cumulative } = profitsOf(holding, instrument, position, evening)
    const { price, rate } = day
    const { quantity, value } = evening
    days.set(place, {
      price,
      rate,
      quantity,
      value,
      daily,
      dailyOpening,
      position: floating,
      cost,
      cumulative,
    })
    before = evening
  }
  days.set(dates.length - 1, { ...now, price: now.quote.price })
  return days
}
