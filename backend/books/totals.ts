import type { PnlMode } from '../../src/records/home'
import { currencySymbols, type Currency } from '../../src/records/market'
import { round } from '../../src/records/numbers'
import type { CurrencySummary } from '../../src/records/portfolios'
import { toDate, toDay, tradingDayUpTo } from '../market/calendar'
import { findInstrument } from '../market/instruments'
import { isMoneyMarketFund, latestQuote } from '../market/prices'
import type { Book } from './book'
import { groupBy, showIn, splitProfit, sum } from './display'
import type { Holding } from './holding'
import type { Money } from './ledger'
import { positionBase, rateOf } from './rates'
import type { Valuation } from './valuation'

/** The same amount in CNY and in the display currency. */
export interface Total {
  cny: number
  display: number
}

export const sumOf = (totals: Total[]): Total => ({
  cny: sum(totals.map(({ cny }) => cny)),
  display: sum(totals.map(({ display }) => display)),
})

export interface Counted {
  holding: Holding
  figures: Valuation
}

/** The figures of several holdings: every total is the sum of what the holdings themselves show. */
export interface Totals {
  value: Total
  daily?: Total
  position?: Total
  /** In the display currency, as the profit beside it. */
  positionRate?: number
  cumulative?: Total
  /** The parts that exchange rates brought; none without foreign holdings that have such a profit. */
  fx: { daily?: number; position?: number; cumulative?: number }
  interest?: Total
  interestOriginal?: { amount: number; currency: string }
  /** Set where all listed holdings share a foreign currency. */
  original?: { currency: string; daily?: number; position?: number; cumulative?: number }
  currencies: CurrencySummary[]
  /** Listed holdings that get a price every day, those whose newest price is in, and the newest date. */
  priced: number
  updated: number
  withoutBaseline: number
  priceDate: string
  positionCoverage: { X: number; Y: number }
  cumulativeCounts: { calibrated: number; estimated: number; need_calibration: number; total: number }
}

export const countedOf = (book: Book, holdings: Holding[]): Counted[] =>
  holdings.map((holding) => ({ holding, figures: book.valuation(holding) }))

export function totalsOf(book: Book, holdings: Holding[], currency: string, today: string): Totals {
  const counted = countedOf(book, holdings)
  const total = (pick: (figures: Valuation) => Money | undefined): Total | undefined => {
    const found: Total = { cny: 0, display: 0 }
    let isKnown = false
    for (const { holding, figures } of counted) {
      const money = pick(figures)
      if (!money) continue
      isKnown = true
      found.cny += money.cny
      found.display += showIn(currency, money, holding, today)
    }
    return isKnown ? { cny: round(found.cny, 2), display: round(found.display, 2) } : undefined
  }
  const listed = counted.filter(({ holding }) => holding.system_asset_id)
  const position = total((figures) => figures.position)
  return {
    value: total((figures) => figures.value) ?? { cny: 0, display: 0 },
    daily: total((figures) => figures.daily),
    position,
    positionRate: rateOf(position?.display, total(positionBase)?.display),
    cumulative: total((figures) => figures.cumulative),
    fx: fxParts(counted),
    ...interestTotals(counted, total),
    original: sharedCurrency(listed),
    currencies: currencySummaries(counted),
    ...priceProgress(listed, today),
    ...coverage(listed),
  }
}

function fxParts(counted: Counted[]): Totals['fx'] {
  const foreign = counted.filter(({ holding }) => holding.original_currency !== 'CNY')
  const part = (pick: (figures: Valuation) => Money | undefined) => {
    const found = foreign.flatMap(({ figures }) => {
      const money = pick(figures)
      return money ? [splitProfit(money, figures.rate).fx] : []
    })
    return found.length ? sum(found) : undefined
  }
  return {
    daily: part((figures) => figures.daily),
    position: part((figures) => figures.position),
    cumulative: part((figures) => figures.cumulative),
  }
}

/** What was withdrawn earns nothing more. */
const interestOf = ({ cleared, interest }: Valuation) => (cleared ? undefined : interest)

function interestTotals(
  counted: Counted[],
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

function sharedCurrency(listed: Counted[]): Totals['original'] {
  const currency = listed[0]?.holding.original_currency
  if (!currency || currency === 'CNY') return undefined
  if (listed.some(({ holding }) => holding.original_currency !== currency || holding.is_hk_connect))
    return undefined
  const own = (pick: (figures: Valuation) => Money | undefined) => {
    const found = listed.flatMap(({ figures }) => pick(figures)?.own ?? [])
    return found.length ? sum(found) : undefined
  }
  return {
    currency,
    daily: own((figures) => figures.daily),
    position: own((figures) => figures.position),
    cumulative: own((figures) => figures.cumulative),
  }
}

function currencySummaries(counted: Counted[]): CurrencySummary[] {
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

/** Others have a new price only when their owner brings one, so nobody waits for it. */
function hasMarket({ system_asset_id }: Holding): boolean {
  const instrument = findInstrument(system_asset_id)
  return instrument !== undefined && !instrument.knownPrices
}

/**
 * What a listed holding's profit of a day waits for. It counts as updated once it has the price of that very day, or of
 * the last on which its market was open; what was only just added has no profit before its second price.
 */
export function awaits(
  { holding, figures }: Counted,
  day: string,
  today: string,
): 'awaiting_quote' | 'new_asset' | undefined {
  const instrument = findInstrument(holding.system_asset_id)!
  if (instrument.knownPrices) return undefined
  const due = toDate(tradingDayUpTo(instrument.market, toDay(day)))
  if (latestQuote(instrument, today).date < due) return 'awaiting_quote'
  return figures.daily ? undefined : 'new_asset'
}

/** What was just added gets no profit today, so nothing more comes in for it. */
export const pnlMode = ({ updated, withoutBaseline, priced }: Totals): PnlMode =>
  updated + withoutBaseline < priced ? 'live' : 'settled'

/** How many have their price of a day: the newest of them all, unless another is asked for. */
export function priceProgress(counted: Counted[], today: string, day?: string) {
  const active = counted.filter(({ holding, figures }) => hasMarket(holding) && figures.quantity > 0)
  const dates = active.map(({ holding }) => latestQuote(findInstrument(holding.system_asset_id)!, today).date)
  const priceDate = dates.reduce((newest, date) => (date > newest ? date : newest), '')
  const waiting = active.flatMap((one) => awaits(one, day ?? priceDate, today) ?? [])
  return {
    priced: active.length,
    updated: active.length - waiting.length,
    withoutBaseline: waiting.filter((reason) => reason === 'new_asset').length,
    priceDate,
  }
}

/** Money-market funds have neither cost nor cumulative profit to look after. */
function coverage(listed: Counted[]): Pick<Totals, 'positionCoverage' | 'cumulativeCounts'> {
  const countable = listed.filter(
    ({ holding }) => !isMoneyMarketFund(findInstrument(holding.system_asset_id)!),
  )
  const active = countable.filter(({ figures }) => figures.quantity > 0)
  const having = (status: string) =>
    countable.filter(({ figures }) => figures.cumulative && figures.cumulativeStatus === status).length
  return {
    positionCoverage: { X: active.filter(({ figures }) => figures.position).length, Y: active.length },
    cumulativeCounts: {
      calibrated: having('calibrated'),
      estimated: having('estimated'),
      need_calibration: countable.filter(({ figures }) => figures.cumulativeStatus === 'need_calibration')
        .length,
      total: countable.length,
    },
  }
}
