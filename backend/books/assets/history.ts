import type { Caliber, HistoryDay, QuoteHistory } from '../../../src/api/assetHistory'
import { shiftDays, toDate, toDay } from '../../../src/api/days'
import { round } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { isTradingDay } from '../../market/calendar'
import { findInstrument, type Instrument } from '../../market/instruments'
import {
  dividendsBetween,
  isMoneyMarketFund,
  latestQuote,
  moneyMarketYields,
  priceOn,
} from '../../market/prices'
import type { Holding } from '../../schema/assets'
import { pricedInstrument } from '../holding'
import type { Money } from '../position'
import { rateOf } from '../rates'

/**
 * The figures of a holding on each day with a price, as shown on that day. After a sale of all units, the history
 * ends, unless there was later income.
 */
export function historyDays({ book }: Account, holding: Holding): HistoryDay[] {
  const instrument = findInstrument(holding.system_asset_id)
  const settled = holding.is_hk_connect ? 'cny' : 'own'
  const isMoney = instrument && isMoneyMarketFund(instrument)
  const bothCurrencies = (name: string, money: Money | undefined) => ({
    [name]: money?.cny ?? null,
    [`${name}_original`]: money?.own ?? null,
  })
  const days = [...book.days(holding)]
  // The profit before the opening baseline is unknown if earlier trades don't explain its quantity.
  const { unexplainedUntil = '' } = book.valuation(holding)
  const isAfterEnd = (index: number) =>
    index > 0 && !days[index]!.quantity && !days[index - 1]!.quantity && !days[index]!.daily
  while (isAfterEnd(days.length - 1)) days.pop()
  return days.map(({ date, quantity, price, rate, daily, dailyOpening, ...day }) => ({
    date,
    price_date: date,
    quantity,
    price,
    price_cny: round(price * rate, 6),
    ...bothCurrencies('cost_amount', day.cost),
    ...bothCurrencies('daily_pnl', daily),
    daily_return: rateOf(daily?.[settled], dailyOpening[settled]) ?? null,
    ...bothCurrencies('holding_pnl', date < unexplainedUntil ? undefined : day.position),
    ...bothCurrencies('cumulative_pnl', date < unexplainedUntil ? undefined : day.cumulative),
    ...(isMoney && { yield_7d: moneyMarketYields(instrument, date).week }),
  }))
}

const yearsOfQuotes = 10

/** The prices of ten years, also adjusted for dividends. */
export function quoteHistory({ book, today }: Account, holding: Holding): QuoteHistory {
  const instrument = pricedInstrument(holding)
  if (!instrument) return { quotes: [], caliber: null, cost_line: null }
  const { unitCost } = book.valuation(holding)
  const showsCost = unitCost && holding.enable_cost_pnl
  const isGold = instrument.type === 'gold'
  const isFund = !instrument.exchangeTraded
  const standard: Caliber = isGold || isFund ? 'nav' : 'qfq'
  return {
    quotes: quoteDays(instrument, today, isFund),
    caliber: {
      default: standard,
      switchable: !isGold,
      asset_class: isGold ? 'gold' : isFund ? 'fund' : 'stock',
      truncated: false,
      window_years: null,
    },
    cost_line: showsCost ? { value: unitCost.own, currency: instrument.currency, calibers: ['nav'] } : null,
  }
}

function quoteDays(instrument: Instrument, today: string, isFund: boolean): QuoteHistory['quotes'] {
  if (instrument.knownPrices) {
    const published = instrument.knownPrices.filter(({ date }) => date <= today)
    return published.map(({ date, price }) => ({ date, price, adj_price: price, perf_price: price }))
  }
  const last = latestQuote(instrument, today).date
  const first = `${Number(last.slice(0, 4)) - yearsOfQuotes}${last.slice(4)}`
  const events = dividendsBetween(instrument, first, last)
  /** The factor by which each dividend lowers the price. Only earlier prices are multiplied by it. */
  const factors = events.map(
    ({ exDate, perUnit }) => 1 - perUnit / priceOn(instrument, shiftDays(exDate, -1)),
  )
  let factor = factors.reduce((product, each) => product * each, 1)
  let paid = 0
  let next = 0
  const quotes: QuoteHistory['quotes'] = []
  for (let day = toDay(first); day <= toDay(last); day++) {
    if (!isTradingDay(instrument.market, day)) continue
    const date = toDate(day)
    for (; events[next] && events[next]!.exDate <= date; next++) {
      factor /= factors[next]!
      paid += events[next]!.perUnit
    }
    const price = priceOn(instrument, date)
    const complete = round(price * factor, 4)
    quotes.push({ date, price, adj_price: isFund ? round(price + paid, 4) : complete, perf_price: complete })
  }
  return quotes
}
