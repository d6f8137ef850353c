import { round } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { fail } from '../../input/apiError'
import { findInstrument } from '../../market/instruments'
import type { Holding } from '../../schema/assets'
import type { Entry } from '../../schema/trades'
import type { Book } from '../book'
import { bookCash, requireCashAccount } from '../cash/cash'
import { settlementCurrency } from '../display'
import { requireHolding, touch } from '../holding'
import { valueHolding, type Valuation } from '../valuation'
import { isPaidFor, movedMoney, settledIn } from './amounts'
import { paymentEntries, removeFromCashCorrection } from './latePayments'
import { readPayer } from './payer'

export const movesMoney = ({ type, sub_type }: Entry) => type !== 'adjustment' && sub_type !== 'reinvest'

/**
 * Throws if a trade sells more than is held. Only checks what this trade adds, so earlier mistakes don't block new
 * entries. With `isPayment`, the message is about money instead of units; with `isBatch`, it names the day.
 */
export function refuseOversold(
  book: Book,
  holding: Holding,
  change: {
    before: Valuation
    after: Valuation
    entries: Entry[]
    date: string
    isPayment?: boolean
    isBatch?: boolean
  },
) {
  const { before, after, entries, date, isPayment, isBatch } = change
  if (round(after.missing - before.missing, 4) <= 0) return
  if (isPayment || !holding.system_asset_id) fail(422, `「${book.nameOf(holding)}」的余额不足`)
  function isOversold(day: string) {
    const untilThen = entries.filter((entry) => entry.date <= day)
    return round(valueHolding(holding, untilThen, day).missing - before.missing, 4) > 0
  }
  if (isBatch) {
    const { quantityBaselineDate: since = '' } = after
    const days = [...new Set(entries.map((entry) => entry.date))].filter((day) => day >= since)
    fail(422, `${days.find(isOversold) ?? date} 卖出超过持有份额`)
  }
  // A sale entered later for an earlier date may take units that a later sale needs.
  fail(422, isOversold(date) ? '卖出份额超过当时持有的份额' : '记上这笔后，之后卖出的份额会超过持有的份额')
}

export interface Funding {
  linked_asset_id?: unknown
  cash_account_id?: unknown
  /** When the payer was charged, if the trade had to wait for its price. */
  ordered_at?: string
}

/**
 * Stores an entry with its payment: a linked entry in another asset, or a cash entry. `before` is the entry that it
 * replaces.
 */
export function recordEntry(account: Account, draft: Entry, funding: Funding, before?: Entry): Entry {
  const holding = requireHolding(account, draft.asset_id)
  const entry = withPayment(account, holding, { ...draft, id: draft.id || account.newId() }, funding, before)
  saveChecked(account, entry)
  return entry
}

/**
 * Books the payment of an entry. Returns the entry with a reference to the asset or cash account that was used. An
 * account in `before` can be used again, even if the user has closed it since, or has switched Hong Kong Connect on
 * or off.
 */
export function withPayment(
  account: Account,
  holding: Holding,
  entry: Entry,
  funding: Funding,
  before?: Entry['paid_into'],
): Entry {
  if (!movesMoney(entry)) return entry
  const { linked_asset_id: payerId, cash_account_id: cashId, ordered_at: orderedAt } = funding
  if (payerId) {
    const former = payerId === before?.linked_asset_id ? account.book.holding(String(payerId)) : undefined
    const settled = former ? settledIn(holding, settlementCurrency(former)) : holding
    const counterpart = createCounterpart(account, settled, entry, payerId, account.newId())
    saveAllChecked(account, paymentEntries(account.book, entry, counterpart, orderedAt))
    return {
      ...entry,
      linked_role: 'main',
      linked_asset_id: counterpart.asset_id,
      linked_transaction_id: counterpart.id,
    }
  }
  if (!cashId) return entry
  const former = cashId === before?.cash_account_id ? account.get('cash_accounts', cashId) : undefined
  const cash = former ?? requireCashAccount(account, cashId, settlementCurrency(holding))
  const moved = movedMoney(settledIn(holding, cash.currency), entry)
  if (orderedAt && moved.direction === 'out')
    removeFromCashCorrection(account.book.cash, cash.currency, entry, moved.amount, orderedAt)
  bookCash(account, cash, {
    ...moved,
    entry_date: entry.date,
    transaction_id: entry.id,
    transaction_type: isPaidFor(entry) ? 'buy' : entry.type,
    asset_id: holding.id,
    asset_name: account.book.nameOf(holding),
    portfolio_id: holding.portfolio_id,
  })
  return { ...entry, cash_account_id: cash.id }
}

export const saveChecked = (account: Account, entry: Entry) => saveAllChecked(account, [entry])

/** All entries must belong to one holding. They are checked together. */
export function saveAllChecked(account: Account, entries: Entry[]): void {
  const { book } = account
  const entry = entries.at(-1)
  if (!entry) return
  const holding = requireHolding(account, entry.asset_id)
  const before = book.valuation(holding)
  book.saveEntries(entries)
  touch(account, holding.id)
  refuseOversold(book, holding, {
    before,
    after: book.valuation(holding),
    entries: book.entries(holding.id),
    date: entry.date,
    isPayment: entry.linked_role === 'counterpart' || Boolean(entry.liability_id),
    isBatch: entries.length > 1,
  })
}

const counterpartRemark = ({ book }: Account, holding: Holding, entry: Entry) =>
  `${book.nameOf(holding)}${isPaidFor(entry) ? '买入' : entry.type === 'sell' ? '卖出' : '分红'}`

/** Updates the holding's name in the linked entries that paid for its trades. */
export function renameCounterparts(account: Account, holding: Holding): void {
  const { book } = account
  const counterparts = book.entries(holding.id).flatMap((entry) => {
    const counterpart = book.entry(entry.linked_transaction_id ?? '')
    return counterpart?.linked_role === 'counterpart'
      ? { ...counterpart, remark: counterpartRemark(account, holding, entry) }
      : []
  })
  if (counterparts.length) book.saveEntries(counterparts)
}

/**
 * Creates the linked entry in another asset: a sale if the asset pays for the trade, a purchase if it receives the
 * proceeds.
 */
export function createCounterpart(
  account: Account,
  holding: Holding,
  entry: Entry,
  linkedId: unknown,
  id: string,
): Entry {
  const linked = requireHolding(account, readPayer(account, holding, linkedId))
  const instrument = findInstrument(linked.system_asset_id)
  const { direction, amount } = movedMoney(holding, entry)
  const cny = Math.abs((entry.amount ?? 0) - (isPaidFor(entry) ? 0 : (entry.fee ?? 0)))
  return {
    id,
    asset_id: linked.id,
    portfolio_id: linked.portfolio_id,
    date: entry.date,
    type: direction === 'out' ? 'sell' : 'buy',
    sub_type: null,
    quantity: instrument ? amount : 0,
    original_amount: amount,
    amount: round(cny, 2),
    original_fee: 0,
    fee: 0,
    original_price: instrument ? 1 : null,
    price: instrument ? 1 : null,
    original_currency: linked.original_currency,
    exchange_rate: entry.exchange_rate,
    remark: counterpartRemark(account, holding, entry),
    linked_role: 'counterpart',
    linked_asset_id: holding.id,
    linked_transaction_id: entry.id,
    create_time: entry.create_time,
  }
}
