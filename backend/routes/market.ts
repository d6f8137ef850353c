import {
  checkTradingDay,
  createPriceAnchor,
  deletePriceAnchor,
  getDailyQuoteEntry,
  getExchangeRate,
  getPriceAnchorMonitor,
  getPriceAnchors,
  getPriceDates,
  getPriceOn,
  updatePriceAnchor,
  type PriceAnchorMonitorItem,
} from '../../src/records/market'
import { round } from '../../src/records/numbers'
import type { Account } from '../account'
import { oneOf, readDate, readNumber, readText, type Body } from '../body'
import { requireHolding } from '../books/holding'
import { anchorRecord, type StoredAnchor } from '../books/market/anchors'
import { fail } from '../context'
import { isDate, isTradingDay, toDate, toDay, tradingDayAfter, tradingDayBefore } from '../market/calendar'
import { exchangeRate, isCurrency } from '../market/currencies'
import { findInstrument } from '../market/instruments'
import { publishedPrice, recentPriceDates } from '../market/prices'
import { serve, serveAnyone } from '../serve'

const markets = ['a', 'hk', 'us'] as const

const requireAnchor = (account: Account, id: string) =>
  account.get('price_anchors', id) ?? fail(404, '价格锚点不存在或已删除')

function save(account: Account, anchor: StoredAnchor) {
  account.put('price_anchors', anchor.id, anchor)
  return anchorRecord(account, anchor)
}

/** Exchange rates, trading days, prices, and the prices that users wait for. */
export const market = [
  serve(getExchangeRate, ({ account, date, ...pair }) => {
    const [from, to] = [pair.from.toUpperCase(), pair.to.toUpperCase()]
    if (!isCurrency(from) || !isCurrency(to)) fail(404, '没有该币种的汇率')
    const day = date ? readDate(date) : account.today
    const rate = exchangeRate(from, day) / exchangeRate(to, day)
    return { rate: to === 'CNY' ? rate : round(rate, 6) }
  }),
  serve(checkTradingDay, ({ date, market = 'a' }) => {
    if (!isDate(date)) fail(422, '日期格式有误')
    const [day, code] = [toDay(date), oneOf(market, markets, '市场')]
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

  serve(getPriceAnchors, ({ account, id }) => {
    const holding = requireHolding(account, id)
    const own = account.list('price_anchors').filter(({ asset_id }) => asset_id === holding.id)
    return own.map((anchor) => anchorRecord(account, anchor))
  }),
  serve(getPriceAnchorMonitor, ({ account, direction, status, limit }) =>
    account
      .list('price_anchors')
      .map((anchor): PriceAnchorMonitorItem => {
        const holding = requireHolding(account, anchor.asset_id)
        const code = findInstrument(holding.system_asset_id)?.code ?? ''
        return {
          ...anchorRecord(account, anchor),
          asset_id: holding.id,
          asset_name: account.book.nameOf(holding),
          code,
          portfolio_id: holding.portfolio_id,
          portfolio_name: account.get('portfolios', holding.portfolio_id)?.name ?? '',
        }
      })
      .filter((anchor) => direction === 'all' || anchor.direction === direction)
      .filter((anchor) => status === 'all' || anchor.status === status)
      .sort((one, other) => Math.abs(one.deviation_pct ?? 0) - Math.abs(other.deviation_pct ?? 0))
      .slice(0, readNumber(limit, '数量')),
  ),
  serve(createPriceAnchor, ({ account, id, body }) => {
    const holding = requireHolding(account, id)
    if (!holding.system_asset_id) fail(422, '自定义资产没有行情价格')
    const anchor: StoredAnchor = {
      id: account.newId(),
      asset_id: holding.id,
      direction: oneOf(body.direction, ['buy', 'sell'], '方向'),
      anchor_price: 0,
      remark: '',
      notify_enabled: true,
      armed_on: account.today,
      ...readAnchor(body),
    }
    if (!anchor.anchor_price) fail(422, '请输入锚点价格')
    return save(account, anchor)
  }),
  serve(updatePriceAnchor, ({ account, id, body }) => {
    const anchor = requireAnchor(account, id)
    const changes = readAnchor(body)
    const rearmed =
      body.status === 'active' || (changes.anchor_price ?? anchor.anchor_price) !== anchor.anchor_price
    return save(account, { ...anchor, ...changes, ...(rearmed && { armed_on: account.today }) })
  }),
  serve(deletePriceAnchor, ({ account, id }) =>
    account.remove('price_anchors', requireAnchor(account, id).id),
  ),

  serveAnyone(getDailyQuoteEntry, () => ({ visible: true })),
]

function readAnchor(body: Body): Partial<StoredAnchor> {
  const price = readNumber(body.anchor_price, '锚点价格')
  if (price !== undefined && price <= 0) fail(422, '锚点价格须大于 0')
  return {
    ...(price !== undefined && { anchor_price: price }),
    ...('remark' in body && { remark: readText(body.remark, '备注') }),
    ...('notify_enabled' in body && { notify_enabled: body.notify_enabled !== false }),
  }
}
