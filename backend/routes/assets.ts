import { Hono } from 'hono'
import type { Asset } from '../../src/records/assets'
import { readDate, readNumber, readText, type Body } from '../body'
import { assetRecord, recordSources, shownName } from '../books/assetRecord'
import { bookOf } from '../books/book'
import { createHolding, readCustomFields, readManualProfit, readName } from '../books/creation'
import type { Holding } from '../books/holding'
import { interestDays, interestDetail } from '../books/interest'
import { followValue, isBeginning } from '../books/ledger'
import { requireHolding } from '../books/recording'
import { requirePortfolio } from '../books/portfolioRecord'
import { removeHolding } from '../books/removal'
import { keepSystemTags, readTagData } from '../books/tags'
import { fail, readBody, userId, type Context } from '../context'
import { findInstrument } from '../market/instruments'
import { isMoneyMarketFund, publishedPrice, recentPriceDates, round } from '../market/prices'
import { readOrder } from './tags'

export function assets(context: Context): Hono {
  const { clock } = context
  const routes = new Hono()

  const record = (owner: string, holding: Holding): Asset =>
    assetRecord(holding, bookOf(context, owner).valuation(holding), recordSources(context, owner))
  const change = (owner: string, id: string, read: (holding: Holding) => Partial<Holding>) => {
    const book = bookOf(context, owner)
    const changed = { ...requireHolding(book, id) }
    Object.assign(changed, read(changed))
    book.change((writer) => writer.saveHolding(changed))
    return changed
  }

  routes.get('/assets/', (call) => {
    const owner = userId(call)
    const book = bookOf(context, owner)
    const portfolioId = call.req.query('portfolio_id')
    const sources = recordSources(context, owner)
    const chosen = book.holdings().filter((holding) => !portfolioId || holding.portfolio_id === portfolioId)
    return call.json(chosen.map((holding) => assetRecord(holding, book.valuation(holding), sources)))
  })

  routes.post('/assets/', async (call) => {
    const owner = userId(call)
    const holding = createHolding(context, owner, await readBody(call))
    return call.json(record(owner, holding))
  })

  routes.post('/assets/reorder', async (call) => {
    const owner = userId(call)
    const order = readOrder((await readBody(call)).orders)
    const book = bookOf(context, owner)
    book.change((writer) => {
      for (const holding of book.holdings()) {
        if (order.has(holding.id)) writer.saveHolding({ ...holding, sort_order: order.get(holding.id)! })
      }
    })
    return call.json({ success: true })
  })

  routes.get('/assets/:id', (call) => {
    const owner = userId(call)
    return call.json(record(owner, requireHolding(bookOf(context, owner), call.req.param('id'))))
  })

  routes.put('/assets/:id', async (call) => {
    const owner = userId(call)
    const body = await readBody(call)
    const changed = change(owner, call.req.param('id'), (holding) =>
      readChanges(context, owner, holding, body),
    )
    return call.json(record(owner, changed))
  })

  routes.patch('/assets/:id', async (call) => {
    const owner = userId(call)
    const body = await readBody(call)
    const changed = change(owner, call.req.param('id'), (holding) =>
      holding.system_asset_id ? fail(422, '只有自定义资产可以手动维护收益') : readManualProfit(context, body),
    )
    return call.json(record(owner, changed))
  })

  routes.delete('/assets/:id', (call) => {
    const owner = userId(call)
    const book = bookOf(context, owner)
    const { id } = requireHolding(book, call.req.param('id'))
    book.change((writer) => removeHolding(context, owner, writer, id))
    return call.json({ success: true })
  })

  routes.post('/assets/:id/refresh-price', (call) => {
    const owner = userId(call)
    const holding = requireHolding(bookOf(context, owner), call.req.param('id'))
    if (!holding.system_asset_id) return call.json({ success: false, error: '自定义资产没有行情价格' })
    // A price that was typed gives way to the market's.
    const updated = Boolean(holding.typed_price)
    const fresh = record(owner, updated ? change(owner, holding.id, () => ({ typed_price: null })) : holding)
    const { price, original_price, price_date, amount, original_amount, yield_per_10k, yield_7d } = fresh
    return call.json({
      success: true,
      updated,
      message: updated ? '' : '价格无变化',
      price,
      original_price,
      price_date,
      amount,
      original_amount,
      yield_per_10k,
      yield_7d,
    })
  })

  routes.get('/assets/:id/tags', (call) => {
    const holding = requireHolding(bookOf(context, userId(call)), call.req.param('id'))
    return call.json(holding.tags.map(({ tagValueId }) => tagValueId))
  })

  routes.put('/assets/:id/tags', async (call) => {
    const owner = userId(call)
    const chosen = readTagData(context, owner, (await readBody(call)).tagData)
    change(owner, call.req.param('id'), ({ tags }) => ({
      tags: keepSystemTags(context, owner, tags, chosen),
    }))
    return call.json({ success: true })
  })

  routes.get('/assets/:id/recent-net-value-dates', (call) => {
    const holding = requireHolding(bookOf(context, userId(call)), call.req.param('id'))
    const instrument = findInstrument(holding.system_asset_id)
    const count = Math.min(60, Math.max(1, Number(call.req.query('count')) || 5))
    return call.json({ dates: instrument ? recentPriceDates(instrument, clock.today(), count) : [] })
  })

  routes.get('/assets/:id/snapshot-price', (call) => {
    const holding = requireHolding(bookOf(context, userId(call)), call.req.param('id'))
    const instrument = findInstrument(holding.system_asset_id)
    const date = readDate(call.req.query('date'))
    const price = instrument && publishedPrice(instrument, date, clock.today())
    return call.json({ has_price: price !== undefined, original_price: price ?? null })
  })

  routes.put('/assets/:id/subscription-fee-rate', async (call) => {
    const rate = readNumber((await readBody(call)).rate, '申购费率') ?? null
    if (rate !== null && (rate < 0 || rate > 100)) fail(422, '请输入 0~100 的费率')
    change(userId(call), call.req.param('id'), () => ({ subscription_fee_rate: rate }))
    return call.json({ subscription_fee_rate: rate })
  })

  routes.put('/assets/:id/dividend-preference', async (call) => {
    const owner = userId(call)
    const body = await readBody(call)
    const book = bookOf(context, owner)
    const changed = change(owner, call.req.param('id'), (holding) => {
      const linked = body.linked_asset_id ? requireHolding(book, body.linked_asset_id) : undefined
      if (linked) checkLinked(holding, linked)
      return readDividendPreference(holding, body, linked)
    })
    return call.json({
      dividend_mode: changed.dividend_mode,
      dividend_auto_record: changed.dividend_auto_record,
      linked_asset_id: changed.linked_asset_id,
      linked_asset_name: shownName(book.holding(changed.linked_asset_id ?? '')) ?? '',
    })
  })

  routes.get('/assets/:id/principal-changes', (call) => {
    const book = bookOf(context, userId(call))
    const holding = requireHolding(book, call.req.param('id'))
    const { value, changes } = followValue(holding.system_asset_id ? [] : book.entries(holding.id))
    const kinds: Record<string, string> = { buy: 'deposit', sell: 'withdraw', initial: 'deposit' }
    const items = changes.toReversed().map(({ entry, amount }) => ({
      id: entry.id,
      change_date: isBeginning(entry) ? holding.custom_start_date || entry.date : entry.date,
      change_type: kinds[entry.type] ?? 'adjust',
      amount: round(amount, 2),
    }))
    return call.json({ total: items.length, current_principal: round(value, 2), items })
  })

  routes.get('/assets/:id/interest-detail', (call) => {
    const book = bookOf(context, userId(call))
    const holding = requireHolding(book, call.req.param('id'))
    return call.json(interestDetail(interestDays(holding, book.entries(holding.id), clock.today())))
  })

  return routes
}

/** A custom asset takes its whole form, a listed holding the few things that the user may set about it. */
function readChanges(context: Context, owner: string, holding: Holding, body: Body): Partial<Holding> {
  const fields: Partial<Holding> = {}
  if ('alias' in body) fields.alias = readText(body.alias, '别名', 30).trim()
  if ('portfolio_id' in body) fields.portfolio_id = requirePortfolio(context, owner, body.portfolio_id).id
  if (!holding.system_asset_id) {
    if ('name' in body) fields.name = readName(body.name)
    return { ...fields, ...readCustomFields(context, body) }
  }
  for (const key of ['custom_asset_category', 'custom_invest_market', 'custom_risk_level'] as const) {
    if (key in body) fields[key] = readText(body[key], '资产属性', 20)
  }
  if ('is_hk_connect' in body) {
    const possible = findInstrument(holding.system_asset_id)?.hkConnect
    if (body.is_hk_connect === true && !possible) fail(422, '该资产不是港股通标的')
    fields.is_hk_connect = body.is_hk_connect === true
  }
  for (const key of ['enable_cost_pnl', 'enable_cumulative_pnl', 'xirr_enabled'] as const) {
    if (key in body) fields[key] = body[key] === true
  }
  return fields
}

function checkLinked(holding: Holding, linked: Holding) {
  const instrument = findInstrument(linked.system_asset_id)
  if (linked.id === holding.id) fail(422, '不能关联资产自己')
  if (instrument && !isMoneyMarketFund(instrument)) fail(422, '只能关联货币基金或自定义资产')
}

function readDividendPreference(holding: Holding, body: Body, linked: Holding | undefined): Partial<Holding> {
  const fields: Partial<Holding> = {}
  if ('linked_asset_id' in body) fields.linked_asset_id = linked?.id ?? null
  if ('dividend_mode' in body) {
    const mode = body.dividend_mode
    if (mode !== null && mode !== 'cash' && mode !== 'reinvest') fail(422, '分红方式无效')
    fields.dividend_mode = mode
    if (mode === null) fields.dividend_auto_record = false
  }
  if (body.dividend_auto_record === true && !(fields.dividend_mode ?? holding.dividend_mode)) {
    fail(422, '请先设置分红方式')
  }
  if ('dividend_auto_record' in body) fields.dividend_auto_record = body.dividend_auto_record === true
  return fields
}
