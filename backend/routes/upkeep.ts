import { Hono } from 'hono'
import { readNumber, readText } from '../body'
import { bookOf } from '../books/book'
import { listPortfolios, requirePortfolio } from '../books/portfolioRecord'
import { requireHolding } from '../books/recording'
import { fail, readBody, userId, type Context } from '../context'
import { exchangeRate } from '../market/currencies'
import { findInstrument } from '../market/instruments'
import { isMoneyMarketFund, round } from '../market/prices'

/** Setting a holding right by hand, and moving it to another portfolio. */
export function upkeep(context: Context): Hono {
  const { store, clock } = context
  const routes = new Hono()

  routes.post('/assets/:id/align', async (call) => {
    const owner = userId(call)
    const body = await readBody(call)
    const book = bookOf(context, owner)
    const holding = requireHolding(book, call.req.param('id'))
    const instrument =
      findInstrument(holding.system_asset_id) ?? fail(422, '自定义资产请通过「修正」更新金额')
    const quantity = readNumber(body.quantity, '份额')
    const cost = readNumber(body.original_cost_price, '单位成本')
    const profit = readNumber(body.cumulative_pnl_original, '累计收益')
    if (quantity === undefined && cost === undefined && profit === undefined) fail(422, '请填写要校准的数据')
    if (quantity !== undefined && quantity < 0) fail(422, '请输入有效份额')
    if (cost !== undefined && cost < 0) fail(422, '成本价不能小于 0')
    if (quantity === undefined && isMoneyMarketFund(instrument)) fail(422, '货币基金只需校准份额')
    if (cost !== undefined && !book.valuation(holding).quantity) fail(422, '已清仓，无需维护持仓成本')
    const held = quantity ?? book.valuation(holding).quantity
    const price = book.valuation(holding).quote!.price
    const rate = exchangeRate(holding.original_currency, clock.today())
    book.change((writer) => {
      writer.saveEntry({
        id: store.newId(),
        asset_id: holding.id,
        portfolio_id: holding.portfolio_id,
        date: clock.today(),
        type: 'calibration',
        sub_type: 'align',
        quantity: quantity ?? null,
        original_amount: round(held * price, 2),
        amount: round(held * price * rate, 2),
        original_price: price,
        price: price * rate,
        exchange_rate: rate,
        original_currency: holding.original_currency,
        original_cost_price: cost ?? null,
        cumulative_pnl_original: profit ?? null,
        remark: '',
        create_time: clock.now().toISOString(),
      })
      writer.saveHolding({ ...holding, changed_at: clock.now().getTime() })
    })
    return call.json({ success: true })
  })

  routes.get('/assets/:id/move-targets', (call) => {
    const owner = userId(call)
    const holding = requireHolding(bookOf(context, owner), call.req.param('id'))
    const targets = listPortfolios(context, owner).map(({ id, name }) => {
      const here = id === holding.portfolio_id
      return { id, name, enabled: !here, reason: here ? '资产已在该组合中' : '' }
    })
    return call.json(targets)
  })

  routes.post('/assets/:id/move', async (call) => {
    const owner = userId(call)
    const { target_portfolio_id } = await readBody(call)
    const book = bookOf(context, owner)
    const holding = requireHolding(book, call.req.param('id'))
    const target = requirePortfolio(context, owner, readText(target_portfolio_id, '目标组合'))
    book.change((writer) => writer.saveHolding({ ...holding, portfolio_id: target.id, sort_order: null }))
    return call.json({ success: true })
  })

  return routes
}
