import { toDate, toDay } from '../../src/api/days'
import { findInstrument } from '../market/instruments'
import { latestQuote, pricingDay } from '../market/prices'
import { indexOfDay, priceSeries, type PriceSeries } from '../market/priceSeries'
import type { Holding } from '../schema/assets'
import type { Entry } from '../schema/trades'
import { replayHolding } from './ledger'
import type { Money } from './position'
import {
  dayBefore,
  endOfDay,
  marketOf,
  profitOfDay,
  profitsOf,
  type MarketDay,
  type Valuation,
} from './valuation'

/** The figures of a listed holding on one day with a price. The daily profits add up to the profit of any period. */
export interface HoldingDay extends Pick<
  Valuation,
  'quantity' | 'rate' | 'value' | 'daily' | 'dailyOpening' | 'position' | 'cost' | 'cumulative'
> {
  date: string
  price: number
}

/** One amount per day; NaN if unknown. */
export interface Amounts {
  own: Float64Array
  cny: Float64Array
}

const amounts = ['value', 'daily', 'dailyOpening', 'position', 'cost', 'cumulative'] as const

/**
 * All days of a listed holding with a price, oldest first, cached until the holding changes. Stored in typed arrays,
 * because a large ledger has half a million days.
 */
export class HoldingDays implements Iterable<HoldingDay> {
  /** Day numbers, as in `api/days.ts`. */
  readonly days: Int32Array
  readonly quantity: Float64Array
  readonly value: Amounts
  readonly daily: Amounts
  readonly dailyOpening: Amounts
  readonly position: Amounts
  readonly cost: Amounts
  readonly cumulative: Amounts

  constructor(
    private readonly prices: PriceSeries,
    currency: string,
  ) {
    // Allocates one buffer for all arrays: thousands of small ones would slow down garbage collection.
    const isHome = currency === 'CNY'
    const { length } = prices.days
    const all = new Float64Array(length * (1 + (isHome ? 1 : 2) * amounts.length))
    let used = 0
    const column = () => all.subarray(used, (used += length))
    const emptyAmounts = (): Amounts => {
      const own = column()
      return { own, cny: isHome ? own : column() }
    }
    this.days = prices.days
    this.quantity = column()
    this.value = emptyAmounts()
    this.daily = emptyAmounts()
    this.dailyOpening = emptyAmounts()
    this.position = emptyAmounts()
    this.cost = emptyAmounts()
    this.cumulative = emptyAmounts()
  }

  get length() {
    return this.days.length
  }

  set(index: number, day: Omit<HoldingDay, 'date' | 'price' | 'rate'>) {
    this.quantity[index] = day.quantity
    setMoney(this.value, index, day.value)
    setMoney(this.daily, index, day.daily)
    setMoney(this.dailyOpening, index, day.dailyOpening)
    setMoney(this.position, index, day.position)
    setMoney(this.cost, index, day.cost)
    setMoney(this.cumulative, index, day.cumulative)
  }

  marketOn(index: number): MarketDay {
    const { price, rate } = this.prices
    return { date: toDate(this.days[index]!), price: price[index]!, rate: rate[index]! }
  }

  at(index: number): HoldingDay {
    const money = (name: (typeof amounts)[number]): Money | undefined => {
      const own = this[name].own[index]!
      return Number.isNaN(own) ? undefined : { own, cny: this[name].cny[index]! }
    }
    return {
      ...this.marketOn(index),
      quantity: this.quantity[index]!,
      value: money('value')!,
      daily: money('daily'),
      dailyOpening: money('dailyOpening')!,
      position: money('position'),
      cost: money('cost'),
      cumulative: money('cumulative'),
    }
  }

  /** The index of the first day on or after `day`. */
  from(day: number): number {
    return indexOfDay(this.days, day)
  }

  has(date: string): boolean {
    const day = toDay(date)
    return this.days[this.from(day)] === day
  }

  /** Undefined on days without a price, and before the first entry. */
  on(date: string): HoldingDay | undefined {
    return this.has(date) ? this.at(this.from(toDay(date))) : undefined
  }

  *[Symbol.iterator]() {
    for (let index = 0; index < this.length; index++) yield this.at(index)
  }
}

function setMoney({ own, cny }: Amounts, index: number, money: Money | undefined) {
  own[index] = money ? money.own : NaN
  cny[index] = money ? money.cny : NaN
}

const none: PriceSeries = { days: new Int32Array(), price: new Float64Array(), rate: new Float64Array() }

export function holdingDays(
  holding: Holding,
  /** Only entries up to today. */
  entries: Entry[],
  today: string,
): HoldingDays {
  const instrument = findInstrument(holding.system_asset_id)
  const first = entries[0]?.date
  if (!instrument || !first) return new HoldingDays(none, 'CNY')
  const published = latestQuote(instrument, today).date
  const prices = priceSeries(instrument, toDay(pricingDay(instrument, first)), toDay(published))
  const days = new HoldingDays(prices, instrument.currency)
  if (!days.length) return days

  const positionOn = replayHolding(entries, marketOf(instrument, instrument.currency), published)
  const former = dayBefore(instrument, toDate(prices.days[0]!))
  let before = endOfDay(instrument, positionOn(former.date), former)
  for (let index = 0; index < days.length; index++) {
    const day = days.marketOn(index)
    const position = positionOn(day.date)
    const evening = endOfDay(instrument, position, day)
    const { daily, dailyOpening } = profitOfDay(before, evening)
    const { position: floating, cost, cumulative } = profitsOf(holding, instrument, position, evening)
    const { quantity, value } = evening
    days.set(index, {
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
  return days
}
