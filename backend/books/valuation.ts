import type { ProfitStatus } from '../../src/records/assets'
import { round } from '../../src/records/numbers'
import { toDate, toDay, tradingDayAfter, tradingDayBefore } from '../market/calendar'
import { exchangeRate } from '../market/currencies'
import { findInstrument, type Instrument } from '../market/instruments'
import {
  accumulated,
  isMoneyMarketFund,
  latestQuote,
  priceOn,
  pricingDay,
  type Quote,
} from '../market/prices'
import { annualReturn } from './annualReturn'
import type { Holding } from './holding'
import { interestDays, totalInterest } from './interest'
import {
  cumulativeProfit,
  followHolding,
  followValue,
  isBeginning,
  positionProfit,
  walkHolding,
  type Baseline,
  type Entry,
  type Market,
  type Money,
  type Position,
} from './ledger'

/** All figures of one holding on one day, rounded as they are shown, so that totals are sums of them. */
export interface Valuation {
  quantity: number
  quote?: Quote
  rate: number
  value: Money
  /** Profit of the latest price day; none before the first full day. */
  daily?: Money
  dailyOpening: Money
  position?: Money
  cost?: Money
  /** In cash, of the units held now; of a closed holding all that it ever paid. */
  dividends: Money
  unitCost?: Money
  cumulative?: Money
  costStatus: ProfitStatus | null
  cumulativeStatus: ProfitStatus | null
  costBaseline?: Baseline
  profitBaseline?: Baseline
  quantityBaselineDate?: string
  annualReturn?: number
  /** The flows that the annual return comes from; none where they don't tell the whole story. */
  flows?: { date: string; own: number; cny: number }[]
  firstDate?: string
  cleared: boolean
  clearedDate?: string
  sold: boolean
  interest?: { total: number; today: number }
  /** The quantity, or the value of a custom asset, after each date that changed it. */
  steps: { date: string; quantity: number }[]
  oversold: boolean
}

/**
 * An amount as it is shown. It has a constructor for the many days of a holding: V8 sees that the first amounts, those
 * of the valuations, stay, and would put all that the same literal makes where only a full collection clears it away.
 */
class Cents implements Money {
  readonly own: number
  readonly cny: number
  constructor({ own, cny }: Money) {
    this.own = round(own, 2)
    this.cny = round(cny, 2)
  }
}

const cents = (money: Money): Money => new Cents(money)

export function marketOf(instrument: Instrument, currency: string): Market {
  const money = isMoneyMarketFund(instrument)
  const rateOn = (date: string) => exchangeRate(currency, date)
  return {
    rateOn,
    valueOn(date, quantity) {
      const own = quantity * priceOn(instrument, date)
      return { own, cny: own * rateOn(date) }
    },
    growth: (from, to) => (money ? accumulated(instrument, to) / accumulated(instrument, from) : 1),
    pricedOn: (date) => (money ? date : pricingDay(instrument, date)),
    incomeNotOut(date) {
      if (!money) return 0
      return 1 - accumulated(instrument, latestQuote(instrument, date).date) / accumulated(instrument, date)
    },
    smallest: money ? 0.01 : 0.0001,
  }
}

function quoteOf(instrument: Instrument, entries: Entry[], today: string): Quote {
  const published = latestQuote(instrument, today)
  const typed = entries.findLast((entry) => entry.has_typed_price)
  return typed && typed.date >= published.date
    ? { price: typed.original_price!, date: typed.date }
    : published
}

/** What is dated later changes nothing yet, but may not take out more than there will be. */
export function valueHolding(holding: Holding, entries: Entry[], today: string): Valuation {
  const instrument = findInstrument(holding.system_asset_id)
  const value = (known: Entry[], day: string) =>
    instrument ? valueListed(holding, instrument, known, day) : valueCustom(holding, known, day)
  const last = entries.at(-1)?.date ?? today
  if (last <= today) return value(entries, today)
  const figures = value(
    entries.filter(({ date }) => date <= today),
    today,
  )
  return { ...figures, oversold: figures.oversold || value(entries, last).oversold }
}

function valueListed(holding: Holding, instrument: Instrument, entries: Entry[], today: string): Valuation {
  const money = isMoneyMarketFund(instrument)
  const market = marketOf(instrument, instrument.currency)
  const published = latestQuote(instrument, today)
  const quote = quoteOf(instrument, entries, today)
  const position = followHolding(entries, market, published.date)
  const rate = market.rateOn(today)
  const day = marketDay(instrument, published.date)
  const shown = { price: quote.price, rate }
  const figures = figuresOf(holding, instrument, position, shown, [dayBefore(instrument, day.date), day])
  const { quantity, value } = figures
  const flows = position.flowsComplete && position.flows.length ? position.flows : undefined
  return {
    ...figures,
    quote,
    rate,
    dividends: cents(quantity > 0 ? position.dividends : position.allDividends),
    unitCost: unitCost(position, quantity),
    ...statuses(position, quote.date, money),
    costBaseline: position.costBaseline,
    profitBaseline: position.profitBaseline,
    quantityBaselineDate: position.quantityBaselineDate,
    annualReturn: flows && returnOf(holding, flows, value, today),
    flows,
    firstDate: entries[0]?.date,
    cleared: entries.length > 0 && quantity === 0,
    clearedDate: position.clearedDate,
    sold: position.sold,
    steps: position.steps,
    oversold: position.lowest < -market.smallest,
  }
}

/** What a position is worth, has cost and has brought, at one price and rate. */
function figuresOf(
  holding: Holding,
  instrument: Instrument,
  position: Position,
  { price, rate }: Pick<MarketDay, 'price' | 'rate'>,
  profitDays: [MarketDay, MarketDay],
) {
  const money = isMoneyMarketFund(instrument)
  const quantity = round(position.quantity, money ? 2 : 4)
  const value = cents({ own: quantity * price, cny: quantity * price * rate })
  const floating = money || quantity <= 0 ? undefined : positionProfit(position, value)
  const cumulative = money || !position.firstDate ? undefined : cumulativeProfit(position, value)
  const { daily, dailyOpening } = dailyProfit(instrument, position, profitDays)
  return {
    date: profitDays[1].date,
    price,
    rate,
    quantity,
    value,
    daily,
    dailyOpening,
    position: floating && holding.enable_cost_pnl ? cents(floating) : undefined,
    cost: position.cost && quantity > 0 && !money ? cents(position.cost) : undefined,
    cumulative: cumulative && holding.enable_cumulative_pnl ? cents(cumulative) : undefined,
  }
}

/** What a listed holding showed on one day with a price; the profits of all days add up to that of any period. */
export interface HoldingDay extends Pick<
  Valuation,
  'quantity' | 'rate' | 'value' | 'daily' | 'dailyOpening' | 'position' | 'cost' | 'cumulative'
> {
  date: string
  price: number
}

/** The days with a price since the first entry or a later day, oldest first; the last stands as the holding does now. */
export function* valueDays(
  holding: Holding,
  entries: Entry[],
  today: string,
  now: Valuation,
  since = '',
): Generator<HoldingDay> {
  const instrument = findInstrument(holding.system_asset_id)
  const first = entries[0]?.date
  if (!instrument || !first || !now.quote) return
  const positionOn = walkHolding(entries, marketOf(instrument, instrument.currency))
  const published = latestQuote(instrument, today).date
  let date = pricingDay(instrument, since > first ? since : first)
  let before = dayBefore(instrument, date)
  while (date < published) {
    const day = marketDay(instrument, date)
    yield figuresOf(holding, instrument, positionOn(date), day, [before, day])
    before = day
    date = toDate(tradingDayAfter(instrument.market, toDay(date)))
  }
  if (date === published) yield { ...now, date, price: now.quote.price }
}

/** A day with a price, and with the exchange rate of that day. */
interface MarketDay {
  date: string
  price: number
  rate: number
}

const marketDay = (instrument: Instrument, date: string): MarketDay => ({
  date,
  price: priceOn(instrument, date),
  rate: exchangeRate(instrument.currency, date),
})

const dayBefore = (instrument: Instrument, date: string): MarketDay =>
  marketDay(instrument, toDate(tradingDayBefore(instrument.market, toDay(date))))

/** A buy brings no profit on its own day, a sale counts with what is left after it. */
function dailyProfit(
  instrument: Instrument,
  { day }: Position,
  [before, now]: [MarketDay, MarketDay],
): Pick<Valuation, 'daily' | 'dailyOpening'> {
  if (day.opening <= 0) return { daily: undefined, dailyOpening: { own: 0, cny: 0 } }
  const former = isMoneyMarketFund(instrument)
    ? accumulated(instrument, before.date) / accumulated(instrument, now.date)
    : before.price
  const held = Math.max(0, day.opening - day.sold)
  return {
    dailyOpening: cents({ own: day.opening * former, cny: day.opening * former * before.rate }),
    daily: cents({
      own: held * (now.price - former) + day.dividends.own,
      cny: held * (now.price * now.rate - former * before.rate) + day.dividends.cny,
    }),
  }
}

function unitCost({ cost }: Position, quantity: number): Money | undefined {
  if (!cost || quantity <= 0) return undefined
  return { own: round(cost.own / quantity, 4), cny: round(cost.cny / quantity, 4) }
}

function statuses(position: Position, priceDate: string, money: boolean) {
  const status = (known: unknown, baseline: Baseline | undefined, fresh: boolean): ProfitStatus | null => {
    if (money) return null
    if (!known) return position.corrected ? 'need_calibration' : null
    return baseline && !baseline.passed && fresh ? 'calibrated' : 'estimated'
  }
  const { costBaseline, profitBaseline } = position
  return {
    costStatus: status(position.cost, costBaseline, true),
    cumulativeStatus: status(
      position.broughtForward,
      profitBaseline,
      priceDate <= (profitBaseline?.date ?? ''),
    ),
  }
}

/** Through Hong Kong Connect everything is settled in CNY, and so is its return. */
function returnOf(
  holding: Holding,
  flows: Position['flows'],
  value: Money,
  today: string,
): number | undefined {
  const key = holding.is_hk_connect ? 'cny' : 'own'
  const amounts = flows.map((flow) => ({ date: flow.date, amount: flow[key] }))
  if (value[key] > 0) amounts.push({ date: today, amount: value[key] })
  const found = annualReturn(amounts)
  return found === undefined ? undefined : round(found * 100, 2)
}

function valueCustom(holding: Holding, entries: Entry[], today: string): Valuation {
  const { value: worth, changes } = followValue(entries)
  const rate = exchangeRate(holding.original_currency, today)
  const own = round(worth, 2)
  const money = (amount: number | null): Money | undefined =>
    amount === null ? undefined : cents({ own: amount, cny: amount * rate })
  const days = interestDays(holding, entries, today)
  // Moves from before it was added came out of what it was added with.
  let sum = changes.reduce((begun, { entry, amount }) => (isBeginning(entry) ? begun + amount : begun), 0)
  return {
    quantity: round(entries.find(isBeginning)?.quantity ?? 0, 4),
    rate,
    value: { own, cny: round(own * rate, 2) },
    dailyOpening: { own: 0, cny: 0 },
    position: money(holding.manual_holding_pnl_original),
    dividends: { own: 0, cny: 0 },
    cumulative: money(holding.manual_cumulative_pnl_original),
    costStatus: null,
    cumulativeStatus: holding.manual_cumulative_pnl_original === null ? null : 'manual',
    cleared: entries.length > 1 && own === 0,
    clearedDate: own === 0 ? entries.at(-1)?.date : undefined,
    firstDate: entries[0]?.date,
    sold: entries.some(({ type }) => type === 'sell'),
    interest: holding.interest_enabled
      ? {
          total: totalInterest(days),
          today: days.at(-1)?.day === today ? round(days.at(-1)!.interest, 2) : 0,
        }
      : undefined,
    steps: changes.map(({ entry, amount }) => ({
      date: entry.date,
      quantity: isBeginning(entry) ? sum : (sum += amount),
    })),
    oversold: own < 0,
  }
}
