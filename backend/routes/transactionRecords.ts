import { Hono } from 'hono'
import { recordSources } from '../books/assetRecord'
import { bookOf } from '../books/book'
import { changeEntry, removeCounterpart, removeEntry, requireEntry } from '../books/editing'
import type { Entry } from '../books/ledger'
import { findDuplicate, requireHolding } from '../books/recording'
import { newestFirst, pendingRows, transactionDetail, transactionRecord } from '../books/transactionRecord'
import { readBody, userId, type Context } from '../context'

/** Looking up, changing and deleting what was recorded. */
export function transactionRecords(context: Context): Hono {
  const routes = new Hono()

  const page = <Item>(items: Item[], { skip = '0', limit = '20' }: Record<string, string>) => {
    const from = Math.max(0, Number(skip) || 0)
    return items.slice(from, from + Math.min(2000, Math.max(1, Number(limit) || 20)))
  }

  routes.get('/transactions/', (call) => {
    const owner = userId(call)
    const query = call.req.query()
    const book = bookOf(context, owner)
    const { id } = requireHolding(book, query.asset_id)
    const sources = recordSources(context, owner)
    const found = newestFirst(book.entries(id)).filter((entry) => isOfType(entry, query.type))
    const rows = found.map((entry) => transactionRecord(entry, sources))
    const open = query.include_pending === 'true' ? pendingRows(context, owner, id) : []
    return call.json([...open.filter(({ type }) => !query.type || type === query.type), ...page(rows, query)])
  })

  for (const path of ['portfolio-records', 'account-records']) {
    routes.get(`/transactions/${path}`, (call) => {
      const owner = userId(call)
      const query = call.req.query()
      const book = bookOf(context, owner)
      const held = book
        .holdings()
        .filter((holding) => !query.portfolio_id || holding.portfolio_id === query.portfolio_id)
        .filter((holding) => !query.asset_id || holding.id === query.asset_id)
      const found = newestFirst(held.flatMap((holding) => book.entries(holding.id))).filter((entry) =>
        isOfType(entry, query.type),
      )
      const sources = recordSources(context, owner)
      const items = page(found, query).map((entry) => transactionRecord(entry, sources))
      return call.json({ items, total: found.length })
    })
  }

  routes.get('/transactions/:id/detail', (call) => {
    const owner = userId(call)
    const entry = requireEntry(bookOf(context, owner), call.req.param('id'))
    return call.json(transactionDetail(context, owner, entry))
  })

  routes.put('/transactions/:id', async (call) => {
    const owner = userId(call)
    const entry = changeEntry(context, owner, call.req.param('id'), await readBody(call))
    const twin = findDuplicate(context, owner, {
      asset_id: entry.asset_id,
      date: entry.date,
      direction: entry.type,
      quantity: entry.quantity,
      amount: entry.settlement_currency === 'CNY' ? entry.amount : entry.original_amount,
      other_than: entry.id,
    })
    return call.json({ id: entry.id, anchor_warning: null, duplicate_warning: twin })
  })

  routes.delete('/transactions/:id', (call) => {
    removeEntry(context, userId(call), call.req.param('id'))
    return call.json({ success: true })
  })

  routes.delete('/transactions/:id/linked-counterpart', (call) => {
    removeCounterpart(context, userId(call), call.req.param('id'))
    return call.json({ success: true })
  })

  return routes
}

/** "calibration" covers every baseline. */
function isOfType({ type }: Entry, wanted = 'all'): boolean {
  if (!wanted || wanted === 'all') return true
  return type === wanted || (wanted === 'calibration' && type === 'initial')
}
