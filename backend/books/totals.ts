import type { PnlMode } from '../../src/api/home'
import { currencySymbols, type Currency } from '../../src/api/market'
import { round, sum } from '../../src/api/numbers'
import type { CurrencySummary } from '../../src/api/portfolios'
import type { Holding } from '../schema/assets'
import type { Book } from './book'
import { splitProfit, toDisplayCurrency } from './display'
import { groupBy } from './groupBy'
import { pricedInstrument } from './holding'
import type { Money } from './position'
import { priceProgress } from './profitDay'
import { positionBase, rateOf } from './rates'
import type { Valuation } from './valuation'

/** An amount in CNY and in the display currency. */
export interface Total {
  cny: number
  display: number
}

/** Adds up the values. Builds no intermediate lists, as there may be tens of thousands of parts. */
export function totalOf(parts: Iterable<{ value: Total }>): Total {
  let cny = 0
  let display = 0
  for (const { value } of parts) {
    cny += value.cny
    display += value.display
  }
  return { cny: round(cny, 2), display: round(display, 2) }
}

export const sumOf = (totals: Total[]): Total => totalOf(totals.map((value) => ({ value })))

export interface ValuedHolding {
  holding: Holding
  figures: Valuation
}

/** The totals of several holdings. Each is the sum of the rounded figures of the holdings. */
export interface Totals {
  value: Total
  /** The profit and the rate of return on `Book.profitDay`, the same as in the profit calendar. */
  daily?: Total
  dailyRate?: number
  position?: Total
  /** Calculated in the display currency. */
  positionRate?: number
  cumulative?: Total
  /** The parts of the profits caused by exchange rates; undefined without foreign holdings. */
  fx: { daily?: number; position?: number; cumulative?: number }
  interest?: Total
  interestOriginal?: { amount: number; currency: string }
  /** Set if the trades of all holdings with a market price are paid in the same foreign currency. */
  original?: { currency: string; daily?: number; position?: number; cumulative?: number }
  currencies: CurrencySummary[]
  /**
   * Holdings with daily prices: their number, how many have a daily profit, how many are too new for one, and the
   * date of the latest price.
   */
  priced: number
  updated: number
  withoutBaseline: number
  priceDate: string
  positionCoverage: { X: number; Y: number }
  cumulativeCounts: { calibrated: number; estimated: number; need_calibration: number; total: number }
}

export const withFigures = (book: Book, holdings: Holding[]): ValuedHolding[] =>
  holdings.map((holding) => ({ holding, figures: book.valuation(holding) }))

/** Only the total value, for callers that don't need the other figures. */
export const totalValue = (book: Book, holdings: Holding[], currency: string, today: string): Total =>
  sumOf(
    withFigures(book, holdings).map(({ holding, figures: { value } }) => ({
      cny: value.cny,
      display: toDisplayCurrency(currency, value, holding, today),
    })),
  )

export function totalsOf(book: Book, holdings: Holding[], currency: string, today: string): Totals {
  const counted = withFigures(book, holdings)
  const total = (pick: (figures: Valuation) => Money | undefined): Total | undefined => {
    const result: Total = { cny: 0, display: 0 }
    let isKnown = false
    for (const { holding, figures } of counted) {
      const money = pick(figures)
      if (!money) continue
      isKnown = true
      result.cny += money.cny
      result.display += toDisplayCurrency(currency, money, holding, today)
    }
    return isKnown ? { cny: round(result.cny, 2), display: round(result.display, 2) } : undefined
  }
  const listed = counted.filter(({ holding }) => holding.system_asset_id)
  const day = dayTotals(book, holdings, currency)
  const position = total((figures) => figures.position)
  return {
    value: totalValue(book, holdings, currency, today),
    daily: day.profit,
    dailyRate: day.rate,
    position,
    positionRate: rateOf(position?.display, total(positionBase)?.display),
    cumulative: total((figures) => figures.cumulative),
    fx: { daily: day.fx, ...fxParts(counted) },
    ...interestTotals(counted, total),
    original: sharedCurrency(listed, day.own),
    currencies: currencySummaries(counted),
    ...priceProgress(book, holdings, today),
    ...coverage(listed),
  }
}

/** The daily profit is converted at that day's exchange rates. */
function dayTotals(book: Book, holdings: Holding[], currency: string) {
  const { profitDay } = book
  const days = holdings.flatMap((holding) => {
    const day = book.countedDay(holding)
    if (!day) return []
    const { date, rate, value, daily, dailyOpening } = day
    // Without a price on `profitDay`, a holding has no daily profit, but its value counts for the rate of return.
    if (date !== profitDay) return { holding, date, rate, opening: value }
    return { holding, date, rate, daily, opening: dailyOpening }
  })
  const withProfit = days.flatMap(({ daily, ...day }) => (daily ? { ...day, daily } : []))
  const foreign = withProfit.filter(({ holding }) => holding.original_currency !== 'CNY')
  const profit: Total | undefined = withProfit.length
    ? {
        cny: sum(withProfit.map(({ daily }) => daily.cny)),
        display: sum(
          withProfit.map(({ holding, date, daily }) => toDisplayCurrency(currency, daily, holding, date)),
        ),
      }
    : undefined
  const opening = sum(days.map((day) => toDisplayCurrency(currency, day.opening, day.holding, day.date)))
  return {
    profit,
    rate: rateOf(profit?.display, opening),
    own: withProfit.length ? sum(withProfit.map(({ daily }) => daily.own)) : undefined,
    fx: foreign.length ? sum(foreign.map(({ daily, rate }) => splitProfit(daily, rate).fx)) : undefined,
  }
}

function fxParts(counted: ValuedHolding[]): Omit<Totals['fx'], 'daily'> {
  const foreign = counted.filter(({ holding }) => holding.original_currency !== 'CNY')
  const part = (pick: (figures: Valuation) => Money | undefined) => {
    const amounts = foreign.flatMap(({ figures }) => {
      const money = pick(figures)
      return money ? [splitProfit(money, figures.profitRate).fx] : []
    })
    return amounts.length ? sum(amounts) : undefined
  }
  return {
    position: part((figures) => figures.position),
    cumulative: part((figures) => figures.cumulative),
  }
}

/** A withdrawn deposit earns no more interest. */
const interestOf = ({ cleared, interest }: Valuation) => (cleared ? undefined : interest)

function interestTotals(
  counted: ValuedHolding[],
  total: (pick: (figures: Valuation) => Money | undefined) => Total | undefined,
): Pick<Totals, 'interest' | 'interestOriginal'> {
  const earning = counted.filter(({ figures }) => interestOf(figures))
  const [first] = earning
  if (!first) return {}
  const currency = first.holding.original_currency
  const same = earning.every(({ holding }) => holding.original_currency === currency)
  return {
    interest: total((figures) => {
      const today = interestOf(figures)?.today
      return today === undefined ? undefined : { own: today, cny: round(today * figures.rate, 2) }
    }),
    interestOriginal: same
      ? { currency, amount: sum(earning.map(({ figures }) => figures.interest!.today)) }
      : undefined,
  }
}

function sharedCurrency(listed: ValuedHolding[], daily: number | undefined): Totals['original'] {
  const currency = listed[0]?.holding.original_currency
  if (!currency || currency === 'CNY') return undefined
  if (listed.some(({ holding }) => holding.original_currency !== currency || holding.is_hk_connect))
    return undefined
  const ownTotal = (pick: (figures: Valuation) => Money | undefined) => {
    const amounts = listed.flatMap(({ figures }) => pick(figures)?.own ?? [])
    return amounts.length ? sum(amounts) : undefined
  }
  return {
    currency,
    daily,
    position: ownTotal((figures) => figures.position),
    cumulative: ownTotal((figures) => figures.cumulative),
  }
}

function currencySummaries(counted: ValuedHolding[]): CurrencySummary[] {
  const held = counted.filter(({ figures }) => !figures.cleared)
  return [...groupBy(held, ({ holding }) => holding.original_currency)]
    .map(([currency, group]) => ({
      currency,
      symbol: currencySymbols[currency as Currency] ?? currency,
      amount: sum(group.map(({ figures }) => figures.value.cny)),
      original_amount: sum(group.map(({ figures }) => figures.value.own)),
      asset_count: group.length,
    }))
    .sort((one, other) => other.amount - one.amount)
}

/** A profit in the foreign currency that the holdings share (see `Totals.original`), or else in CNY. */
export const ownProfit = (totals: Totals, name: 'daily' | 'position' | 'cumulative'): number | null =>
  (totals.original ? totals.original[name] : totals[name]?.cny) ?? null

/** "live" until the prices of the day are complete. Holdings that are too new for a daily profit don't count. */
export const pnlMode = ({ updated, withoutBaseline, priced }: Totals): PnlMode =>
  updated + withoutBaseline < priced ? 'live' : 'settled'

/** Money-market funds are excluded, as they have neither a cost nor a cumulative profit. */
function coverage(listed: ValuedHolding[]): Pick<Totals, 'positionCoverage' | 'cumulativeCounts'> {
  const countable = listed.filter(({ holding }) => pricedInstrument(holding))
  const active = countable.filter(({ figures }) => figures.quantity > 0)
  const countStatus = (status: string) =>
    countable.filter(({ figures }) => figures.cumulative && figures.cumulativeStatus === status).length
  return {
    positionCoverage: { X: active.filter(({ figures }) => figures.position).length, Y: active.length },
    cumulativeCounts: {
      calibrated: countStatus('calibrated'),
      estimated: countStatus('estimated'),
      need_calibration: countable.filter(({ figures }) => figures.cumulativeStatus === 'need_calibration')
        .length,
      total: countable.length,
    },
  }
}
