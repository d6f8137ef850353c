import { Hono } from 'hono'
import { oneOf, readDate, readNumber, readText, type Body } from '../body'
import { bookOf } from '../books/book'
import { convertPending, pendingRecord, settlePending, type StoredPending } from '../books/pending'
import { requireHolding } from '../books/recording'
import { fail, readBody, userId, type Context } from '../context'

export function pendingTransactions(context: Context): Hono {
  const { store, clock } = context
  const routes = new Hono()
  const find = (owner: string, id: string) =>
    store.get<StoredPending>('pending_transactions', owner, id) ?? fail(404, '这笔待补全交易已不存在')

  routes.get('/pending-transactions/', (call) => {
    const owner = userId(call)
    return call.json(settlePending(context, owner).map((pending) => pendingRecord(context, owner, pending)))
  })

  routes.post('/pending-transactions/', async (call) => {
    const owner = userId(call)
    const body = await readBody(call)
    const holding = requireHolding(bookOf(context, owner), body.asset_id)
    if (!holding.system_asset_id) fail(422, '自定义资产不需要等待净值')
    const direction = oneOf(body.direction, ['buy', 'sell'], '交易方向')
    const pending: StoredPending = {
      id: store.newId(),
      asset_id: holding.id,
      direction,
      nav_date: readDate(body.nav_date, '净值日'),
      price: null,
      amount: null,
      quantity: null,
      fee: null,
      remark: '',
      linked_asset_id: null,
      cash_account_id: null,
      create_time: clock.now().toISOString(),
      ...readPending(body),
    }
    if (!((direction === 'buy' ? pending.amount : pending.quantity)! > 0)) {
      fail(422, direction === 'buy' ? '请填写申购金额' : '请填写卖出份额')
    }
    store.put('pending_transactions', owner, pending.id, pending)
    return call.json(pendingRecord(context, owner, pending))
  })

  routes.get('/pending-transactions/:id', (call) => {
    const owner = userId(call)
    return call.json(pendingRecord(context, owner, find(owner, call.req.param('id'))))
  })

  routes.put('/pending-transactions/:id', async (call) => {
    const owner = userId(call)
    const changes = readPending(await readBody(call))
    const changed = { ...find(owner, call.req.param('id')), ...changes }
    if (!changed.amount && !changed.quantity) fail(422, '请填写金额或份额')
    if (convertPending(context, owner, changed)) return call.json({ id: changed.id, converted: true })
    store.put('pending_transactions', owner, changed.id, changed)
    return call.json({ ...pendingRecord(context, owner, changed), converted: false })
  })

  routes.delete('/pending-transactions/:id', (call) => {
    const owner = userId(call)
    store.remove('pending_transactions', owner, find(owner, call.req.param('id')).id)
    return call.json({ success: true })
  })

  return routes
}

function readPending(body: Body): Partial<StoredPending> {
  const fields: Partial<StoredPending> = {}
  const names = { price: '净值', amount: '金额', quantity: '份额', fee: '手续费' } as const
  for (const key of Object.keys(names) as (keyof typeof names)[]) {
    if (!(key in body)) continue
    const value = readNumber(body[key], names[key]) ?? null
    if (value !== null && value < 0) fail(422, `${names[key]}不能小于 0`)
    fields[key] = value
  }
  if ('remark' in body) fields.remark = readText(body.remark, '备注')
  for (const key of ['linked_asset_id', 'cash_account_id'] as const) {
    if (key in body) fields[key] = readText(body[key], '资金来源') || null
  }
  return fields
}
