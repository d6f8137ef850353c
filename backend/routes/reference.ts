import { Hono } from 'hono'
import type { MarketCode } from '../../src/records/market'
import type { FeeItem } from '../../src/records/trades'
import { fail, userId, type Context } from '../context'
import { isDate, isTradingDay, toDate, toDay, tradingDayAfter, tradingDayBefore } from '../market/calendar'
import { exchangeRate, isCurrency } from '../market/currencies'
import { round } from '../market/prices'

/** Exchange rates, trading days and the fee items of settlement notes. */
export function reference({ clock }: Context): Hono {
  const routes = new Hono()

  routes.get('/exchange-rates/latest/:from/:to', (call) => {
    userId(call)
    const [from, to] = [call.req.param('from').toUpperCase(), call.req.param('to').toUpperCase()]
    if (!isCurrency(from) || !isCurrency(to)) fail(404, '没有该币种的汇率')
    const today = clock.today()
    const rate = exchangeRate(from, today) / exchangeRate(to, today)
    return call.json({ from, to, rate: to === 'CNY' ? rate : round(rate, 6), date: today })
  })

  routes.get('/utils/trading-day-check', (call) => {
    userId(call)
    const { date, market = 'a' } = call.req.query()
    if (!isDate(date)) fail(422, '日期格式有误')
    if (!['a', 'hk', 'us'].includes(market)) fail(422, '市场无效')
    const [day, code] = [toDay(date), market as MarketCode]
    return call.json({
      is_trading_day: isTradingDay(code, day),
      prev_trading_day: toDate(tradingDayBefore(code, day)),
      next_trading_day: toDate(tradingDayAfter(code, day)),
    })
  })

  routes.get('/config/fee-items', (call) => {
    userId(call)
    return call.json({ scenes: { hk_connect: { buy: feeItems, sell: feeItems } } })
  })

  return routes
}

const item = (key: string, label: string, optional = false): FeeItem => ({ key, label, optional })

const feeItems: FeeItem[] = [
  item('commission', '佣金'),
  item('stamp_duty', '印花税'),
  item('trading_fee', '交易费'),
  item('transaction_levy', '交易征费'),
  item('settlement_fee', '股份交收费'),
  item('frc_levy', '财汇局交易征费', true),
  item('system_fee', '交易系统使用费', true),
  item('other_1', '其他费', true),
  item('other_2', '其他费 2', true),
]
