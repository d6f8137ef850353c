import { isDate, toDate, toDay } from '../../src/api/days'
import {
  checkTradingDay,
  createPriceAnchor,
  deletePriceAnchor,
  getDailyQuoteEntry,
  getDailyQuotes,
  getEditableAnchors,
  getExchangeRate,
  getPriceAnchorMonitor,
  getPriceAnchors,
  getPriceDates,
  getPriceOn,
  savePriceAnchors,
  updatePriceAnchor,
} from '../../src/api/market'
import { round } from '../../src/api/numbers'
import { isOperator } from '../accounts/users'
import { requireHolding } from '../books/holding'
import {
  anchorRecords,
  changeAnchor,
  editableAnchors,
  readAnchor,
  requireAnchor,
  setAnchor,
  setAnchors,
  watchedPrices,
} from '../books/market/anchorBook'
import { anchorRecord } from '../books/market/anchors'
import { dailyQuotes } from '../books/market/dailyQuotes'
import { serve, serveAnyone } from '../http/serve'
import { fail } from '../input/apiError'
import { oneOf, readDate, readNumber } from '../input/body'
import { isTradingDay, tradingDayAfter, tradingDayBefore } from '../market/calendar'
import { exchangeRate, isCurrency } from '../market/currencies'
import { findInstrument } from '../market/instruments'
import { publishedPrice, recentPriceDates } from '../market/prices'

const markets = ['a', 'hk', 'us'] as const

/** Exchange rates, trading days, prices and target prices. */
export const market = [
  serve(getExchangeRate, ({ account, date, ...pair }) => {
    const from = pair.from.toUpperCase()
    const to = pair.to.toUpperCase()
    if (!isCurrency(from) || !isCurrency(to)) fail(404, '没有该币种的汇率')
    const day = date ? readDate(date) : account.today
    const rate = exchangeRate(from, day) / exchangeRate(to, day)
    return { rate: to === 'CNY' ? rate : round(rate, 6) }
  }),
  serve(checkTradingDay, ({ date, market = 'a' }) => {
    if (!isDate(date)) fail(422, '日期格式有误')
    const day = toDay(date)
    const code = oneOf(market, markets, '市场')
    return {
      is_trading_day: isTradingDay(code, day),
      prev_trading_day: toDate(tradingDayBefore(code, day)),
      next_trading_day: toDate(tradingDayAfter(code, day)),
    }
  }),
  serve(getPriceDates, ({ account, id, count }) => {
    const instrument = findInstrument(requireHolding(account, id).system_asset_id)
    return { dates: instrument ? recentPriceDates(instrument, account.today, Number(count)) : [] }
  }),
  serve(getPriceOn, ({ account, id, date }) => {
    const instrument = findInstrument(requireHolding(account, id).system_asset_id)
    const price = instrument && publishedPrice(instrument, readDate(date), account.today)
    return { has_price: price !== undefined, original_price: price ?? null }
  }),

  serve(getPriceAnchors, ({ account, id }) => anchorRecords(account, requireHolding(account, id))),
  serve(getPriceAnchorMonitor, ({ account, direction, status, limit }) =>
    watchedPrices(account)
      .filter((anchor) => direction === 'all' || anchor.direction === direction)
      .filter((anchor) => status === 'all' || anchor.status === status)
      .slice(0, readNumber(limit, '数量')),
  ),
  serve(createPriceAnchor, ({ account, id, body }) =>
    anchorRecord(account, setAnchor(account, requireHolding(account, id), body.direction, readAnchor(body))),
  ),
  serve(updatePriceAnchor, ({ account, id, body }) =>
    anchorRecord(
      account,
      changeAnchor(account, requireAnchor(account, id), readAnchor(body), body.status === 'active'),
    ),
  ),
  serve(deletePriceAnchor, ({ account, id }) =>
    account.remove('price_anchors', requireAnchor(account, id).id),
  ),
  serve(getEditableAnchors, ({ account, id }) => editableAnchors(account, id)),
  serve(savePriceAnchors, ({ account, body }) => setAnchors(account, body)),

  serve(getDailyQuotes, ({ account }) => dailyQuotes(account, isOperator(account))),
  serveAnyone(getDailyQuoteEntry, () => ({ visible: true })),
]
