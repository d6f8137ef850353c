import { Hono } from 'hono'
import type { PriceAnchor } from '../../src/records/market'
import { oneOf, readNumber, readText, type Body } from '../body'
import { bookOf } from '../books/book'
import { requireHolding } from '../books/recording'
import { fail, readBody, userId, type Context } from '../context'
import { toDate, toDay } from '../market/calendar'
import { findInstrument } from '../market/instruments'
import { latestQuote, priceOn, round } from '../market/prices'

/** An anchor as it is kept; whether the price has crossed it since follows from the prices. */
interface StoredAnchor {
  id: string
  asset_id: string
  direction: 'buy' | 'sell'
  anchor_price: number
  remark: string
  notify_enabled: boolean
  /** Only prices of later days can trigger it. */
  armed_on: string
}

export function anchors(context: Context): Hono {
  const { store, clock } = context
  const routes = new Hono()
  const save = (owner: string, anchor: StoredAnchor) => store.put('price_anchors', owner, anchor.id, anchor)
  const find = (owner: string, id: string) =>
    store.get<StoredAnchor>('price_anchors', owner, id) ?? fail(404, '价格锚点不存在或已删除')

  routes.get('/assets/:id/price-anchors', (call) => {
    const owner = userId(call)
    const holding = requireHolding(bookOf(context, owner), call.req.param('id'))
    const own = store
      .list<StoredAnchor>('price_anchors', owner)
      .filter(({ asset_id }) => asset_id === holding.id)
    return call.json(own.map((anchor) => anchorRecord(context, owner, anchor)))
  })

  routes.post('/assets/:id/price-anchors', async (call) => {
    const owner = userId(call)
    const holding = requireHolding(bookOf(context, owner), call.req.param('id'))
    if (!holding.system_asset_id) fail(422, '自定义资产没有行情价格')
    const body = await readBody(call)
    const anchor: StoredAnchor = {
      id: store.newId(),
      asset_id: holding.id,
      direction: oneOf(body.direction, ['buy', 'sell'], '方向'),
      anchor_price: 0,
      remark: '',
      notify_enabled: true,
      armed_on: clock.today(),
      ...readAnchor(body),
    }
    if (!anchor.anchor_price) fail(422, '请输入锚点价格')
    save(owner, anchor)
    return call.json(anchorRecord(context, owner, anchor))
  })

  routes.put('/price-anchors/:id', async (call) => {
    const owner = userId(call)
    const body = await readBody(call)
    const anchor = find(owner, call.req.param('id'))
    const changes = readAnchor(body)
    const rearmed =
      body.status === 'active' || (changes.anchor_price ?? anchor.anchor_price) !== anchor.anchor_price
    const changed = { ...anchor, ...changes, ...(rearmed && { armed_on: clock.today() }) }
    save(owner, changed)
    return call.json(anchorRecord(context, owner, changed))
  })

  routes.delete('/price-anchors/:id', (call) => {
    const owner = userId(call)
    store.remove('price_anchors', owner, find(owner, call.req.param('id')).id)
    return call.json({ success: true })
  })

  return routes
}

function readAnchor(body: Body): Partial<StoredAnchor> {
  const price = readNumber(body.anchor_price, '锚点价格')
  if (price !== undefined && price <= 0) fail(422, '锚点价格须大于 0')
  return {
    ...(price !== undefined && { anchor_price: price }),
    ...('remark' in body && { remark: readText(body.remark, '备注') }),
    ...('notify_enabled' in body && { notify_enabled: body.notify_enabled !== false }),
  }
}

function anchorRecord(context: Context, owner: string, { armed_on, ...anchor }: StoredAnchor): PriceAnchor {
  const holding = requireHolding(bookOf(context, owner), anchor.asset_id)
  const instrument = findInstrument(holding.system_asset_id)!
  const quote = latestQuote(instrument, context.clock.today())
  const crossed = (price: number) =>
    anchor.direction === 'buy' ? price <= anchor.anchor_price : price >= anchor.anchor_price
  let triggered: string | null = null
  for (let day = toDay(armed_on) + 1; !triggered && day <= toDay(quote.date); day++) {
    if (crossed(priceOn(instrument, toDate(day)))) triggered = toDate(day)
  }
  return {
    ...anchor,
    status: triggered ? 'triggered' : 'active',
    triggered_at: triggered,
    current_price: quote.price,
    price_date: quote.date,
    deviation_pct: round(((quote.price - anchor.anchor_price) / anchor.anchor_price) * 100, 2),
    original_currency: holding.original_currency,
  }
}
