import {
  marketStatusTexts,
  type DailyQuoteHolding,
  type DailyQuotes,
  type MarketCode,
  type QuoteConfidence,
} from '../../../src/api/market'
import { round, sum } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { tradingDateBefore, tradingDateUpTo } from '../../market/calendar'
import { indexOf } from '../../market/indexes'
import { latestLevel, levelOn } from '../../market/indexLevels'
import { findInstrument, type Instrument } from '../../market/instruments'
import { accumulated, isMoneyMarketFund, newestPrice, priceOn, type Quote } from '../../market/prices'
import { sessionOf } from '../../market/sessions'
import type { Holding } from '../../schema/assets'
import { mainCurrency, settlementCurrency, splitProfit, toDisplayCurrency } from '../display'
import { groupBy } from '../groupBy'
import { arrangedHoldings, portfolioNames } from '../portfolios/portfolioRecord'
import type { Money } from '../position'
import { rateOf } from '../rates'
import { withFigures, type ValuedHolding } from '../totals'

const marketNames: Record<MarketCode, string> = { a: 'A股', hk: '港股', us: '美股' }

const percent = (now: number, then: number) => round((now / then - 1) * 100, 4)

/** The change of a price on a trading day, in percent; for a money-market fund, its income. */
function changeOn(instrument: Instrument, date: string): number {
  const on = isMoneyMarketFund(instrument) ? accumulated : priceOn
  return percent(on(instrument, date), on(instrument, tradingDateBefore(instrument.market, date)))
}

/** Exchange-traded funds are shown with the other funds. */
function typeOf({ type }: Instrument): string {
  if (['etf', 'etf_hk', 'reits'].includes(type)) return 'fund'
  return type.startsWith('stock') ? 'stock' : type
}

/** The index that a fund tracks, with its latest change. */
function trackedIndex(instrument: Instrument, today: string) {
  const index = instrument.exchangeTraded ? undefined : indexOf(instrument)
  if (!index) return undefined
  const { date, close } = latestLevel(index, today)
  return { index, date, close, change: percent(close, levelOn(index, tradingDateBefore('a', date))!.close) }
}

/**
 * Today's change of a price. Until a fund's price is published, the change is estimated from the index that it
 * tracks.
 */
type QuoteChange =
  | { kind: 'published' | 'estimate'; price: number; change: number }
  | { kind: 'none'; price: null; change: null }

function changeOf(
  instrument: Instrument,
  published: Quote,
  index: { change: number } | undefined,
  refDate: string,
): QuoteChange {
  if (instrument.exchangeTraded || published.date >= refDate)
    return { kind: 'published', price: published.price, change: changeOn(instrument, published.date) }
  if (!index) return { kind: 'none', price: null, change: null }
  const { change } = index
  return { kind: 'estimate', price: round(published.price * (1 + change / 100), 4), change }
}

const confidenceIn = ({ name }: Instrument): QuoteConfidence =>
  name.includes('增强')
    ? { score: 3, max_score: 5, grade: 'medium', label: '中', hint: '增强型基金会偏离指数，估算可能有出入。' }
    : { score: 5, max_score: 5, grade: 'high', label: '高', hint: '指数基金紧跟指数，估算通常接近净值。' }

const scaled = ({ own, cny }: Money, factor: number): Money => ({
  own: round(own * factor, 2),
  cny: round(cny * factor, 2),
})

/** The part of a profit caused by the price, as today's gains exclude exchange rates. */
const byPrice = (money: Money, rate: number): Money => ({ ...money, cny: splitProfit(money, rate).asset })

/** Today's gain of a holding, and the value on which it was made, in CNY. */
interface Gain extends Money {
  holding: Holding
  madeOn: number
}

function gainOf({ holding, figures }: ValuedHolding, { kind, change }: QuoteChange): Gain | undefined {
  const { daily, dailyOpening, dailyRate, value } = figures
  if (kind === 'estimate') return { holding, ...scaled(value, change / 100), madeOn: value.cny }
  if (kind === 'none' || !daily) return undefined
  return { holding, ...byPrice(daily, dailyRate), madeOn: byPrice(dailyOpening, dailyRate).cny }
}

interface Row {
  quote: DailyQuoteHolding
  /** The value to which today's change refers. */
  base: number
}

export function dailyQuotes(account: Account, seesEstimates: boolean): DailyQuotes {
  const { book, today, clock } = account
  const currency = mainCurrency(account)
  const names = portfolioNames(account)
  const refDate = tradingDateUpTo('a', today)

  /** Combines all holdings of one asset. */
  function rowOf(instrument: Instrument, held: ValuedHolding[]): Row {
    const published = newestPrice(instrument, today)
    const tracked = trackedIndex(instrument, today)
    const change = changeOf(instrument, published, seesEstimates ? tracked : undefined, refDate)
    const data_date = tracked?.date ?? published.date
    const gains = held.flatMap((each) => gainOf(each, change) ?? [])
    const sumOfGains = (read: (gain: Gain) => number) => (gains.length ? sum(gains.map(read)) : null)

    const currencies = new Set(held.map(({ holding }) => settlementCurrency(holding)))
    const book_currency = currencies.size === 1 ? [...currencies][0]! : 'CNY'
    const inBookCurrency = (money: Money) => (book_currency === 'CNY' ? money.cny : money.own)
    const portfolios = [...new Set(held.map(({ holding }) => names.get(holding.portfolio_id) ?? ''))]
    const quote: DailyQuoteHolding = {
      system_asset_id: instrument.id,
      name: book.nameOf(held[0]!.holding),
      code: instrument.code,
      type: typeOf(instrument),
      // Gold belongs to no stock market.
      market: instrument.type === 'gold' ? '' : instrument.market,
      is_exchange_traded: instrument.exchangeTraded,
      kind: change.kind,
      change_pct: change.change,
      is_estimate: change.kind === 'estimate',
      confidence: change.kind === 'estimate' ? confidenceIn(instrument) : null,
      price: change.price,
      currency: instrument.currency,
      ...(!instrument.exchangeTraded && {
        last_nav_price: published.price,
        last_nav_pct: changeOn(instrument, published.date),
      }),
      data_date,
      amount: sum(held.map(({ figures }) => figures.value.cny)),
      book_amount: sum(held.map(({ figures }) => inBookCurrency(figures.value))),
      book_currency,
      gain: sumOfGains(({ cny }) => cny),
      gain_book: sumOfGains(inBookCurrency),
      // Null if the latest price isn't that of `refDate`, e.g. in New York: its change belongs to another day.
      gain_display:
        data_date === refDate
          ? sumOfGains((gain) => toDisplayCurrency(currency, gain, gain.holding, refDate))
          : null,
      ...(tracked && {
        index_code: tracked.index.code,
        index_name: tracked.index.name,
        index_price: tracked.close,
        index_change_pct: tracked.change,
      }),
      portfolio_names: portfolios,
      portfolio_count: portfolios.length,
    }
    return { quote, base: sum(gains.map(({ madeOn }) => madeOn)) }
  }

  const held = withFigures(
    book,
    arrangedHoldings(account).filter(({ system_asset_id }) => system_asset_id),
  ).filter(({ figures }) => figures.quantity > 0)
  const rows = [...groupBy(held, ({ holding }) => holding.system_asset_id!)].map(([id, group]) =>
    rowOf(findInstrument(id)!, group),
  )
  const holdings = rows.map(({ quote }) => quote)
  const ofDay = rows.filter(({ quote }) => quote.kind !== 'none' && quote.data_date === refDate)
  const covered = ofDay.map(({ quote }) => quote)
  const totalOf = (of: DailyQuoteHolding[], name: 'amount' | 'gain' | 'gain_display') =>
    sum(of.map((quote) => quote[name] ?? 0))

  const markets = new Set(held.map(({ holding }) => findInstrument(holding.system_asset_id)!.market))
  const day = sessionOf('a', clock)
  return {
    estimate_enabled: true,
    holdings,
    summary: {
      total_amount: totalOf(holdings, 'amount'),
      covered_amount: totalOf(covered, 'amount'),
      total_gain: totalOf(covered, 'gain_display'),
      total_pct: rateOf(totalOf(covered, 'gain'), sum(ofDay.map(({ base }) => base))) ?? 0,
    },
    market_status: day.status,
    market_sessions: (['a', 'hk', 'us'] as const)
      .filter((market) => markets.has(market))
      .map((market) => {
        const { status, time } = sessionOf(market, clock)
        return { market, label: marketNames[market], text: marketStatusTexts[status], time }
      }),
    ref_date: refDate,
    display_currency: currency,
    data_time: `${refDate} ${day.time || '15:00'}:00`,
    has_estimate: holdings.some(({ is_estimate }) => is_estimate),
  }
}
