import type { ProfitStatus } from '../../src/api/assets'
import { dayInChina, shiftDays } from '../../src/api/days'
import { round } from '../../src/api/numbers'
import { tradingDateBefore, tradingDateUpTo } from '../market/calendar'
import { exchangeRate } from '../market/currencies'
import { findInstrument, type Instrument } from '../market/instruments'
import {
  accumulated,
  isMoneyMarketFund,
  latestQuote,
  newestPrice,
  priceOn,
  pricingDay,
  type Quote,
} from '../market/prices'
import type { Holding } from '../schema/assets'
import type { Entry } from '../schema/trades'
import { annualReturn } from './annualReturn'
import { isOpeningBaseline } from './entryEffects'
import { inCents, interestDays, totalInterest } from './interest'
import { replayToToday, replayValue } from './ledger'
import {
  cumulativeProfit,
  earned,
  moneyOf,
  positionProfit,
  subtract,
  type Baseline,
  type Market,
  type Money,
  type Position,
  type ProfitBasis,
} from './position'

/** All figures of one holding on one day, rounded as on screen, so that totals are sums of displayed figures. */
export interface Valuation {
  quantity: number
  quote?: Quote
  rate: number
  value: Money
  /** The profit of the latest day with a price; undefined for a new holding. */
  daily?: Money
  dailyDate?: string
  /** The exchange rate of `dailyDate`. */
  dailyRate: number
  /** The basis of the daily profit: the value at the end of the previous day plus purchases since. */
  dailyOpening: Money
  position?: Money
  cost?: Money
  /** Cash dividends on the units held now; for a closed position, all of them. */
  dividends: Money
  unitCost?: Money
  cumulative?: Money
  /** The exchange rate of today or, for a closed position, of the day of its last sale. */
  profitRate: number
  costStatus: ProfitStatus | null
  cumulativeStatus: ProfitStatus | null
  costBaseline?: Baseline
  profitBaseline?: Baseline
  quantityBaselineDate?: string
  /** See `Position`. */
  unexplainedUntil?: string
  /** See `Position`. */
  salesMissingUntil?: string
  /** A function, as the calculation is slow and rarely needed. */
  annualReturn?(): number | undefined
  /** The cash flows for the annual return; undefined if they are incomplete. */
  flows?: { date: string; own: number; cny: number }[]
  firstDate?: string
  cleared: boolean
  clearedDate?: string
  sold: boolean
  interest?: { total: number; today: number }
  /** When the user last entered the profit of a custom asset; undefined if never. */
  manualProfitDate?: string
  /** The quantity after each date on which it changed; for custom assets, the value. */
  steps: { date: string; quantity: number }[]
  /** The state of a listed holding on its last day with a price up to `date`, without later entries. */
  dayUpTo?(date: string): DayPosition | undefined
  /** By how much sales exceed the holding: in units, or in money for custom assets. */
  missing: number
}

/** The state of a holding at the end of a day, and its profit of that day. */
export interface DayPosition extends Pick<
  Valuation,
  'quantity' | 'rate' | 'value' | 'daily' | 'dailyOpening'
> {
  date: string
}

const cents = ({ own, cny }: Money): Money => moneyOf(round(own, 2), round(cny, 2))

export function marketOf(instrument: Instrument, currency: string): Market {
  const paysInUnits = isMoneyMarketFund(instrument)
  const rateOn = (date: string) => exchangeRate(currency, date)
  return {
    rateOn,
    valueOn(date, quantity) {
      const own = quantity * priceOn(instrument, date)
      return { own, cny: own * rateOn(date) }
    },
    growth: (from, to) => (paysInUnits ? accumulated(instrument, to) / accumulated(instrument, from) : 1),
    incomeNotOut(date) {
      if (!paysInUnits) return 0
      return 1 - accumulated(instrument, latestQuote(instrument, date).date) / accumulated(instrument, date)
    },
    smallestQuantity: paysInUnits ? 0.01 : 0.0001,
  }
}

/**
 * Returns by what factor a quantity grows from one date to another, as money-market funds pay income in units. The
 * income of the last days isn't published yet, so today's value excludes it.
 */
export function unitGrowth(instrument: Instrument, today: string): (from: string, to: string) => number {
  if (!isMoneyMarketFund(instrument)) return () => 1
  const { growth } = marketOf(instrument, instrument.currency)
  const published = latestQuote(instrument, today).date
  return (from, to) => {
    const until = to < published ? to : published
    return from < until ? growth(from, until) : 1
  }
}

function quoteOf(instrument: Instrument, entries: Entry[], today: string): Quote {
  const published = newestPrice(instrument, today)
  const typed = entries.findLast((entry) => entry.has_typed_price)
  return typed && typed.date >= published.date
    ? { price: typed.original_price!, date: typed.date }
    : published
}

/** Future entries don't change today's figures, but are included in `missing`. */
export function valueHolding(holding: Holding, entries: Entry[], today: string): Valuation {
  const instrument = findInstrument(holding.system_asset_id)
  const value = (history: Entry[], day: string) =>
    instrument ? valueListed(holding, instrument, history, day) : valueCustom(holding, history, day)
  const lastDate = entries.at(-1)?.date ?? today
  if (lastDate <= today) return value(entries, today)
  const figures = value(
    entries.filter(({ date }) => date <= today),
    today,
  )
  return { ...figures, missing: Math.max(figures.missing, value(entries, lastDate).missing) }
}

/** In days. Daily profits are only needed for days up to this long ago, as no market is closed for longer. */
const maxDaysClosed = 20

function valueListed(holding: Holding, instrument: Instrument, entries: Entry[], today: string): Valuation {
  const market = marketOf(instrument, instrument.currency)
  const published = latestQuote(instrument, today).date
  const quote = quoteOf(instrument, entries, today)
  // A user's own fund has only the prices in imported files, so later days have none.
  const newest = instrument.knownPrices ? tradingDateUpTo(instrument.market, quote.date) : published
  const since = shiftDays(published, -maxDaysClosed)
  const { position, basisOn } = replayToToday(entries, market, published, { since, today })
  const eveningAt = (day: MarketDay) => endOfDay(instrument, basisOn(day.date), day)
  const dayOf = (date: string): DayPosition => {
    const day = marketDay(instrument, date)
    const evening = eveningAt(day)
    const { quantity, value } = evening
    const profit = profitOfDay(eveningAt(dayBefore(instrument, date)), evening)
    return { date, rate: day.rate, quantity, value, ...profit }
  }
  const { daily, dailyOpening, rate: dailyRate } = dayOf(newest)
  const rate = market.rateOn(today)
  const now = endOfDay(instrument, position, { date: today, price: quote.price, rate })
  const { quantity, value } = now
  const flows = position.flowsComplete && position.flows.length ? position.flows : undefined
  let yearly: { rate: number | undefined } | undefined
  return {
    quantity,
    value,
    daily,
    dailyDate: newest,
    dailyRate,
    dailyOpening,
    ...profitsOf(holding, instrument, position, now),
    profitRate: position.clearedDate ? market.rateOn(position.clearedDate) : rate,
    quote,
    rate,
    dividends: cents(quantity > 0 ? position.dividends : position.allDividends),
    unitCost: unitCost(position, quantity),
    ...statuses(position, instrument, quote.date),
    costBaseline: position.costBaseline,
    profitBaseline: position.profitBaseline,
    quantityBaselineDate: position.quantityBaselineDate,
    unexplainedUntil: position.unexplainedUntil,
    salesMissingUntil: position.salesMissingUntil,
    annualReturn() {
      yearly ??= { rate: flows && returnOf(holding, flows, value, today) }
      return yearly.rate
    },
    flows,
    firstDate: entries[0]?.date,
    cleared: entries.length > 0 && quantity === 0,
    clearedDate: position.clearedDate,
    sold: position.sold,
    steps: position.steps,
    dayUpTo(date) {
      const first = entries[0] && pricingDay(instrument, entries[0].date)
      if (!first || date < first) return undefined
      const day = published < date ? published : tradingDateUpTo(instrument.market, date)
      return first <= day ? dayOf(day) : undefined
    },
    missing: round(position.missing, 4),
  }
}

export interface MarketDay {
  date: string
  price: number
  rate: number
}

const marketDay = (instrument: Instrument, date: string): MarketDay => ({
  date,
  price: priceOn(instrument, date),
  rate: exchangeRate(instrument.currency, date),
})

export const dayBefore = (instrument: Instrument, date: string): MarketDay =>
  marketDay(instrument, tradingDateBefore(instrument.market, date))

export interface EndOfDay {
  quantity: number
  value: Money
  /** The profit since the beginning. */
  earned: Money
  /** See `ProfitBasis`. */
  counted: Money
  paid: Money
}

export function endOfDay(
  instrument: Instrument,
  position: ProfitBasis,
  { price, rate }: MarketDay,
): EndOfDay {
  const quantity = round(position.quantity, isMoneyMarketFund(instrument) ? 2 : 4)
  const value = cents(moneyOf(quantity * price, quantity * price * rate))
  return {
    quantity,
    value,
    earned: cents(earned(position, value)),
    counted: position.counted,
    paid: position.paid,
  }
}

/**
 * The only calculation of daily profit: total profit at the end of the day minus total profit at the end of the
 * previous day. So the days add up to the cumulative profit, minus the profit stated in a baseline. A new holding has
 * no profit before its second price.
 */
export function profitOfDay(before: EndOfDay, evening: EndOfDay): Pick<Valuation, 'daily' | 'dailyOpening'> {
  const daily = cents(subtract(evening.earned, before.earned))
  const isQuiet = before.value.own <= 0 && !daily.own && !daily.cny
  const changeOf = (key: keyof Money) =>
    evening.counted[key] - before.counted[key] + evening.paid[key] - before.paid[key]
  return {
    daily: isQuiet ? undefined : daily,
    // Purchases at a weekend belong to the next trading day.
    dailyOpening: cents(moneyOf(before.value.own + changeOf('own'), before.value.cny + changeOf('cny'))),
  }
}

/** Cost and profit of a position, as far as they are known and switched on. */
export function profitsOf(
  holding: Holding,
  instrument: Instrument,
  position: Position,
  { quantity, value }: EndOfDay,
): Pick<Valuation, 'position' | 'cost' | 'cumulative'> {
  if (isMoneyMarketFund(instrument)) return {}
  const floating = quantity > 0 ? positionProfit(position, value) : undefined
  const cumulative = position.firstDate ? cumulativeProfit(position, value) : undefined
  return {
    position: floating && holding.enable_cost_pnl ? cents(floating) : undefined,
    cost: position.cost && quantity > 0 ? cents(position.cost) : undefined,
    cumulative: cumulative && holding.enable_cumulative_pnl ? cents(cumulative) : undefined,
  }
}

function unitCost({ cost }: Position, quantity: number): Money | undefined {
  if (!cost || quantity <= 0) return undefined
  return { own: round(cost.own / quantity, 4), cny: round(cost.cny / quantity, 4) }
}

/** The cost stated in a baseline counts as confirmed until the next trade, the profit only until the next price. */
function statuses(
  { cost, costBaseline, enteredWith, profitBaseline, corrected }: Position,
  instrument: Instrument,
  priceDate: string,
): Pick<Valuation, 'costStatus' | 'cumulativeStatus'> {
  if (isMoneyMarketFund(instrument)) return { costStatus: null, cumulativeStatus: null }
  const status = (figure: Money | undefined, isConfirmed: boolean): ProfitStatus | null => {
    if (!figure) return corrected ? 'need_calibration' : null
    return isConfirmed ? 'calibrated' : 'estimated'
  }
  return {
    costStatus: status(cost, costBaseline?.passed === false),
    cumulativeStatus: status(
      enteredWith,
      profitBaseline?.passed === false && priceDate <= profitBaseline.date,
    ),
  }
}

/** For Hong Kong Connect, the return is calculated in CNY. */
function returnOf(
  holding: Holding,
  flows: Position['flows'],
  value: Money,
  today: string,
): number | undefined {
  const key = holding.is_hk_connect ? 'cny' : 'own'
  const amounts = flows.map((flow) => ({ date: flow.date, amount: flow[key] }))
  if (value[key] > 0) amounts.push({ date: today, amount: value[key] })
  const rate = annualReturn(amounts)
  return rate === undefined ? undefined : round(rate * 100, 2)
}

/**
 * The profit that the user entered for a custom asset: with the last correction that contains a profit, or else for
 * the asset itself. A position profit ends when everything is withdrawn, as with listed assets.
 */
function manualProfits(holding: Holding, entries: Entry[], steps: Valuation['steps']) {
  const withdrawal = entries.findLast((_, index) => index > 0 && !round(steps[index]!.quantity, 2))
  const held = withdrawal ? entries.slice(entries.indexOf(withdrawal) + 1) : entries
  const position = held.findLast(({ told_profits: profits }) => profits?.position !== undefined)
  const cumulative = entries.findLast(({ told_profits: profits }) => profits?.cumulative !== undefined)
  const { manual_pnl_updated_at: since, manual_cumulative_updated_at: cumulativeSince } = holding
  const isOver =
    withdrawal &&
    since &&
    [dayInChina(since), since].join() <= [withdrawal.date, withdrawal.create_time].join()
  const stated = [since, cumulativeSince].map((time) => time && dayInChina(time))
  const dates = [position?.date, cumulative?.date, ...stated].filter(Boolean)
  return {
    position: position?.told_profits?.position ?? (isOver ? null : holding.manual_holding_pnl_original),
    cumulative: cumulative?.told_profits?.cumulative ?? holding.manual_cumulative_pnl_original,
    date: dates.sort().at(-1) ?? '',
  }
}

function valueCustom(holding: Holding, entries: Entry[], today: string): Valuation {
  const followed = replayValue(entries)
  const rate = exchangeRate(holding.original_currency, today)
  const own = round(followed.value, 2)
  const money = (amount: number | null): Money | undefined =>
    amount === null ? undefined : cents({ own: amount, cny: amount * rate })
  const days = interestDays(holding, entries, today)
  const steps = stepsOf(followed)
  const profits = manualProfits(holding, entries, steps)
  const cleared = entries.length > 1 && own === 0
  return {
    quantity: round(entries.find(isOpeningBaseline)?.quantity ?? 0, 4),
    rate,
    value: { own, cny: round(own * rate, 2) },
    dailyOpening: { own: 0, cny: 0 },
    dailyRate: rate,
    position: cleared || !holding.enable_cost_pnl ? undefined : money(profits.position),
    dividends: { own: 0, cny: 0 },
    cumulative: holding.enable_cumulative_pnl ? money(profits.cumulative) : undefined,
    profitRate: rate,
    manualProfitDate: profits.date,
    costStatus: null,
    cumulativeStatus: profits.cumulative === null ? null : 'manual',
    cleared,
    clearedDate: own === 0 ? entries.at(-1)?.date : undefined,
    firstDate: entries[0]?.date,
    sold: entries.some(({ type }) => type === 'sell'),
    interest: holding.interest_enabled
      ? {
          total: totalInterest(days),
          today: days.at(-1)?.day === today ? inCents(days.map((day) => day.interest)).at(-1)! : 0,
        }
      : undefined,
    steps,
    missing: Math.max(0, -own),
  }
}

/** The value of a custom asset after each change. */
function stepsOf({ initialValue, changes }: ReturnType<typeof replayValue>): Valuation['steps'] {
  let value = initialValue
  return changes.map(({ entry, amount }) => {
    if (!isOpeningBaseline(entry)) value += amount
    return { date: entry.date, quantity: value }
  })
}
