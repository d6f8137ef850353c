import type { CashEntry } from '../../src/records/cash'
import type { Body } from '../body'
import { fail, type Context } from '../context'
import { bookOf, type Book, type BookWriter } from './book'
import type { Entry } from './ledger'
import { linkedHalf, moved, readEntry, requireHolding, saveChecked } from './recording'

/** An entry that is bound to no other. */
export const unlinked = { linked_role: null, linked_asset_id: null, linked_transaction_id: null }

export function requireEntry(book: Book, id: string): Entry {
  return book.entry(id) ?? fail(404, '交易不存在或已删除')
}

function touch(context: Context, book: Book, writer: BookWriter, holdingId: string) {
  const holding = requireHolding(book, holdingId)
  writer.saveHolding({ ...holding, changed_at: context.clock.now().getTime() })
}

const cashOf = ({ store }: Context, owner: string, entry: Entry) =>
  store.list<CashEntry>('cash_entries', owner).filter(({ transaction_id }) => transaction_id === entry.id)

/** Money that a change doesn't touch keeps both its amounts: worked out anew, a cent could get lost. */
function keptMoney(
  before: Entry,
  body: Body,
  own: 'original_amount' | 'original_fee',
  cny: 'amount' | 'fee',
) {
  const sent = body[own]
  if (cny in body || (sent !== undefined && !(Math.abs(Number(sent) - (before[own] ?? 0)) < 0.005))) return {}
  return { [own]: before[own], [cny]: before[cny] }
}

/** Changes an entry, and with it the other half of its pair or the cash that it moved. */
export function changeEntry(context: Context, owner: string, id: string, body: Body): Entry {
  const book = bookOf(context, owner)
  const before = requireEntry(book, id)
  if (before.type === 'initial' || before.type === 'calibration') fail(422, '基准点不能修改')
  if (before.linked_role === 'counterpart') fail(422, '这笔由关联交易生成，请修改对应的交易')
  const { asset_id, type, date, quantity, remark, exchange_rate, gross_amount, fee_detail, sub_type } = before
  const read = readEntry(context, owner, {
    ...{ date, quantity, remark, exchange_rate, gross_amount, fee_detail, sub_type },
    ...body,
    ...keptMoney(before, body, 'original_amount', 'amount'),
    ...keptMoney(before, body, 'original_fee', 'fee'),
    asset_id,
    type,
  })
  const entry: Entry = { ...before, ...read, id, create_time: before.create_time }
  const holding = requireHolding(book, entry.asset_id)
  return book.change((writer) => {
    if (entry.sub_type === 'reinvest') {
      // What is paid out in units brings no money anywhere.
      removeMoney(context, owner, book, writer, before)
      writer.saveEntry({ ...entry, ...unlinked, cash_account_id: null })
      touch(context, book, writer, entry.asset_id)
      return entry
    }
    const counterpart = book.entry(before.linked_transaction_id ?? '')
    if (counterpart) {
      const half = linkedHalf(book, holding, entry, counterpart.asset_id, counterpart.id)
      const changed = { ...half, create_time: counterpart.create_time }
      saveChecked(book, writer, changed, context.clock.now().getTime())
    }
    for (const cash of cashOf(context, owner, entry)) {
      // In the currency in which it was paid, even where the holding is settled otherwise by now.
      const paidAs = { ...holding, is_hk_connect: cash.currency !== holding.original_currency }
      const change = { amount: moved(paidAs, entry), entry_date: entry.date }
      context.store.put('cash_entries', owner, cash.id, { ...cash, ...change })
    }
    // Whoever sells more units than are held has been asked; a balance below zero nobody has asked about.
    if (holding.system_asset_id) {
      writer.saveEntry(entry)
      touch(context, book, writer, entry.asset_id)
    } else saveChecked(book, writer, entry, context.clock.now().getTime())
    return entry
  })
}

/** Takes out the cash that an entry moved, or the other half of its pair. */
function removeMoney(context: Context, owner: string, book: Book, writer: BookWriter, entry: Entry) {
  for (const cash of cashOf(context, owner, entry)) context.store.remove('cash_entries', owner, cash.id)
  const counterpart = book.entry(entry.linked_transaction_id ?? '')
  if (!counterpart) return
  writer.removeEntry(counterpart.id)
  touch(context, book, writer, counterpart.asset_id)
}

/** Takes an entry out with all that followed from it. */
export function removeEntry(context: Context, owner: string, id: string): void {
  const book = bookOf(context, owner)
  const entry = requireEntry(book, id)
  if (entry.type === 'initial') fail(422, '初始持仓交易是资产的初始记录，不允许删除')
  book.change((writer) => {
    removeMoney(context, owner, book, writer, entry)
    writer.removeEntry(entry.id)
    touch(context, book, writer, entry.asset_id)
  })
}

/** Takes the other half of a pair out; the entry itself stays, bound to nothing. */
export function removeCounterpart(context: Context, owner: string, id: string): void {
  const book = bookOf(context, owner)
  const entry = requireEntry(book, id)
  const counterpart = book.entry(entry.linked_transaction_id ?? '') ?? fail(404, '没有关联的交易')
  book.change((writer) => {
    writer.removeEntry(counterpart.id)
    writer.saveEntry({ ...entry, ...unlinked })
    touch(context, book, writer, counterpart.asset_id)
  })
}
