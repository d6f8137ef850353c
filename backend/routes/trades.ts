import { newestFirst } from '../../src/api/days'
import {
  createPendingTransaction,
  createTransaction,
  deleteCounterpart,
  deletePendingTransaction,
  deleteTransaction,
  deleteTransactions,
  findSameDay,
  getAccountTransactions,
  getFeeItems,
  getPendingRecords,
  getPendingTransaction,
  getPendingTransactions,
  getPortfolioTransactions,
  getTransaction,
  getTransactions,
  previewTransaction,
  updatePendingTransaction,
  updateTransaction,
  type FeeItem,
} from '../../src/api/trades'
import type { Account } from '../accounts/account'
import { recordSources } from '../books/assets/assetRecord'
import { requireCashAccount } from '../books/cash/cash'
import { settlementCurrency } from '../books/display'
import { requireHolding } from '../books/holding'
import { statedAmount } from '../books/trades/amounts'
import {
  anchorWarning,
  changeEntry,
  removeCounterpart,
  removeEntry,
  removeMany,
  requireEntry,
} from '../books/trades/editing'
import { readPayer } from '../books/trades/payer'
import { convertPending, pendingRecord } from '../books/trades/pending'
import { pendingRecords } from '../books/trades/pendingRecords'
import { findDuplicate, previewEntry } from '../books/trades/preview'
import { readEntry } from '../books/trades/readEntry'
import { recordEntry } from '../books/trades/recording'
import {
  newestEntries,
  pendingRows,
  transactionDetail,
  transactionRecord,
} from '../books/trades/transactionRecord'
import { serve } from '../http/serve'
import { fail } from '../input/apiError'
import { oneOf, readDate, readNumber, readText, type Body } from '../input/body'
import { rangeOf, type RangeParams } from '../input/paging'
import type { Holding } from '../schema/assets'
import type { Entry, StoredPending } from '../schema/trades'

export const trades = [
  serve(findSameDay, ({ account, ...trade }) => ({ duplicate: findDuplicate(account, trade) })),
  serve(previewTransaction, ({ account, body }) => previewEntry(account, readEntry(account, body), body)),
  serve(createTransaction, ({ account, body }) => {
    const entry = recordEntry(account, readEntry(account, body), body)
    return { ...entry, anchor_warning: null }
  }),

  serve(getTransactions, ({ account, asset_id, type, include_pending, ...range }) => {
    const { id } = requireHolding(account, asset_id)
    const sources = recordSources(account)
    const entries = newestEntries(account.book.entries(id)).filter((entry) => isOfType(entry, type))
    const rows = rangeOf(entries, range).map((entry) => transactionRecord(entry, sources))
    if (include_pending !== 'true') return rows
    const open = pendingRows(account, id).filter((row) => !type || row.type === type)
    return [...open, ...rows].sort(newestFirst(({ date }) => date))
  }),
  serve(getPortfolioTransactions, ({ account, ...params }) => recordedPage(account, params)),
  serve(getAccountTransactions, ({ account, ...params }) => recordedPage(account, params)),

  serve(getTransaction, ({ account, id }) => transactionDetail(account, requireEntry(account, id))),
  serve(updateTransaction, ({ account, id, body }) => {
    const { book } = account
    const before = requireEntry(account, id)
    const holding = requireHolding(account, before.asset_id)
    const held = book.valuation(holding)
    const entry = changeEntry(account, id, body)
    const duplicate = findDuplicate(account, {
      asset_id: holding.id,
      date: entry.date,
      direction: entry.type,
      quantity: entry.quantity,
      amount: statedAmount(holding, entry),
      other_than: entry.id,
    })
    const anchor_warning = anchorWarning(
      before,
      entry,
      held,
      book.valuation(requireHolding(account, holding.id)),
    )
    return { id: entry.id, anchor_warning, duplicate_warning: duplicate }
  }),
  serve(deleteTransaction, ({ account, id }) => removeEntry(account, id)),
  serve(deleteTransactions, ({ account, body }) => removeMany(account, body.ids)),
  serve(deleteCounterpart, ({ account, id }) => removeCounterpart(account, id)),

  serve(getPendingTransactions, ({ account }) =>
    account.list('pending_transactions').map((pending) => pendingRecord(account, pending)),
  ),
  serve(createPendingTransaction, ({ account, body }) => {
    const holding = requireHolding(account, body.asset_id)
    if (!holding.system_asset_id) fail(422, '自定义资产不需要等待净值')
    const direction = oneOf(body.direction, ['buy', 'sell'], '交易方向')
    const pending: StoredPending = {
      id: account.newId(),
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
      create_time: account.clock.now().toISOString(),
      ...readPending(account, holding, body),
    }
    if (!((direction === 'buy' ? pending.amount : pending.quantity)! > 0)) {
      fail(422, direction === 'buy' ? '请填写申购金额' : '请填写卖出份额')
    }
    account.put('pending_transactions', pending.id, pending)
    return pendingRecord(account, pending)
  }),
  serve(getPendingRecords, ({ account, portfolio_id, ...range }) => {
    const records = pendingRecords(account, portfolio_id)
    return { items: rangeOf(records, range), total: records.length }
  }),
  serve(getPendingTransaction, ({ account, id }) => pendingRecord(account, requirePending(account, id))),
  serve(updatePendingTransaction, ({ account, id, body }) => {
    const pending = requirePending(account, id)
    const changes = readPending(account, requireHolding(account, pending.asset_id), body)
    // The form omits empty fields. Without price and quantity, the order waits for the published price.
    const emptied = { price: null, ...(pending.direction === 'buy' && { quantity: null }) }
    const changed = { ...pending, ...emptied, ...changes, failure_reason: undefined }
    if (!changed.amount && !changed.quantity) fail(422, '请填写金额或份额')
    if (convertPending(account, changed, 'manual')) return { id, converted: true }
    account.put('pending_transactions', id, changed)
    return { ...pendingRecord(account, changed), converted: false }
  }),
  serve(deletePendingTransaction, ({ account, id }) =>
    account.remove('pending_transactions', requirePending(account, id).id),
  ),

  serve(getFeeItems, () => ({ scenes: { hk_connect: { buy: feeItems, sell: feeItems } } })),
]

interface PageFilter extends RangeParams {
  portfolio_id?: string
  asset_id?: string
  type?: string
}

/** The transactions of one or all portfolios, newest first. */
function recordedPage(account: Account, { portfolio_id, asset_id, type, ...range }: PageFilter) {
  const { book } = account
  const held = book
    .holdings()
    .filter((holding) => !portfolio_id || holding.portfolio_id === portfolio_id)
    .filter((holding) => !asset_id || holding.id === asset_id)
  const entries = held.flatMap((holding) => book.entries(holding.id))
  const matching = newestEntries(entries).filter((entry) => isOfType(entry, type))
  const sources = recordSources(account)
  return {
    items: rangeOf(matching, range).map((entry) => transactionRecord(entry, sources)),
    total: matching.length,
  }
}

/** A baseline has the type "initial" or "calibration". The filter "calibration" includes both. */
function isOfType({ type, is_simple }: Entry, filter = 'all'): boolean {
  if (!filter || filter === 'all') return true
  if (filter === 'simple') return is_simple === true
  return type === filter || (filter === 'calibration' && type === 'initial')
}

const requirePending = (account: Account, id: string) =>
  account.get('pending_transactions', id) ?? fail(404, '这笔待补全交易已不存在')

function readPending(account: Account, holding: Holding, body: Body): Partial<StoredPending> {
  const fields: Partial<StoredPending> = {}
  const names = { price: '净值', amount: '金额', quantity: '份额', fee: '手续费' } as const
  for (const key of Object.keys(names) as (keyof typeof names)[]) {
    if (!(key in body)) continue
    const value = readNumber(body[key], names[key]) ?? null
    if (value !== null && value < 0) fail(422, `${names[key]}不能小于 0`)
    fields[key] = value
  }
  if ('remark' in body) fields.remark = readText(body.remark, '备注')
  const { linked_asset_id: payer, cash_account_id: cash } = body
  if (payer !== undefined) fields.linked_asset_id = readPayer(account, holding, payer)
  if (cash !== undefined)
    fields.cash_account_id = cash ? requireCashAccount(account, cash, settlementCurrency(holding)).id : null
  return fields
}

const item = (key: string, label: string, optional = false): FeeItem => ({ key, label, optional })

/** The fees on contract notes of Hong Kong Connect. */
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
