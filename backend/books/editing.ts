import type { CashEntry } from '../../src/records/cash'
import type { Body } from '../body'
import { fail, type Context } from '../context'
import { bookOf, type Book, type BookWriter } from './book'
import type { Entry } from './ledger'
import { linkedHalf, moved, readEntry, requireHolding } from './recording'

export function requireEntry(book: Book, id: string): Entry {
  return book.entry(id) ?? fail(404, '交易不存在或已删除')
}

function touch(context: Context, book: Book, writer: BookWriter, holdingId: string) {
  const holding = requireHolding(book, holdingId)
  writer.saveHolding({ ...holding, changed_at: context.clock.now().getTime() })
}

const cashOf = ({ store }: Context, owner: string, entry: Entry) =>
  store.list<CashEntry>('cash_entries', owner).filter(({ transaction_id }) => transaction_id === entry.id)

/** Changes an entry, and with it the other half of its pair or the cash that it moved. */
export function changeEntry(context: Context, owner: string, id: string, body: Body): Entry {
  const book = bookOf(context, owner)
  const before = requireEntry(book, id)
  if (before.type === 'initial' || before.type === 'calibration') fail(422, '基准点不能修改')
  if (before.linked_role === 'counterpart') fail(422, '这笔由关联交易生成，请修改对应的交易')
  const { exchange_rate, fee_detail, settlement_currency, sub_type } = before
  const read = readEntry(context, owner, {
    asset_id: before.asset_id,
    type: before.type,
    exchange_rate,
    fee_detail,
    settlement_currency,
    sub_type,
    ...body,
  })
  const entry: Entry = { ...before, ...read, id, create_time: before.create_time }
  const holding = requireHolding(book, entry.asset_id)
  return book.change((writer) => {
    const counterpart = book.entry(before.linked_transaction_id ?? '')
    if (counterpart) {
      const half = linkedHalf(book, holding, entry, counterpart.asset_id, counterpart.id)
      writer.saveEntry({ ...half, create_time: counterpart.create_time })
      touch(context, book, writer, counterpart.asset_id)
    }
    for (const cash of cashOf(context, owner, entry)) {
      const change = { amount: moved(holding, entry), entry_date: entry.date }
      context.store.put('cash_entries', owner, cash.id, { ...cash, ...change })
    }
    writer.saveEntry(entry)
    touch(context, book, writer, entry.asset_id)
    return entry
  })
}

/** Takes an entry out with all that followed from it. */
export function removeEntry(context: Context, owner: string, id: string): void {
  const book = bookOf(context, owner)
  const entry = requireEntry(book, id)
  if (entry.type === 'initial') fail(422, '初始持仓交易是资产的初始记录，不允许删除')
  book.change((writer) => {
    for (const cash of cashOf(context, owner, entry)) context.store.remove('cash_entries', owner, cash.id)
    for (const one of [entry, book.entry(entry.linked_transaction_id ?? '')]) {
      if (!one) continue
      writer.removeEntry(one.id)
      touch(context, book, writer, one.asset_id)
    }
  })
}

/** Takes the other half of a pair out; the entry itself stays, bound to nothing. */
export function removeCounterpart(context: Context, owner: string, id: string): void {
  const book = bookOf(context, owner)
  const entry = requireEntry(book, id)
  const counterpart = book.entry(entry.linked_transaction_id ?? '') ?? fail(404, '没有关联的交易')
  book.change((writer) => {
    writer.removeEntry(counterpart.id)
    writer.saveEntry({ ...entry, linked_role: null, linked_asset_id: null, linked_transaction_id: null })
    touch(context, book, writer, counterpart.asset_id)
  })
}
