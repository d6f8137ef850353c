import { newestFirst } from '../../../src/api/days'
import { round } from '../../../src/api/numbers'
import type { Transaction, TransactionDetail } from '../../../src/api/trades'
import type { Account } from '../../accounts/account'
import { findInstrument } from '../../market/instruments'
import type { Entry } from '../../schema/trades'
import { assetRecord, recordSources, type RecordSources } from '../assets/assetRecord'
import type { Book } from '../book'
import { isBaseline } from '../entryEffects'
import { requireHolding } from '../holding'
import { valueHolding } from '../valuation'
import { pendingRecord } from './pending'

export function transactionRecord(stored: Entry, sources: RecordSources): Transaction {
  const { holding: find, nameOf, portfolios } = sources
  const entry = withHeldQuantity(stored, sources)
  const holding = find(entry.asset_id)
  const {
    original_cost_price: _cost,
    cumulative_pnl_original: _profit,
    has_typed_price: _typed,
    dividend_id: _dividend,
    is_automatic: _automatic,
    may_be_in_opening: _opening,
    paid_into: _paid,
    told_profits: _told,
    ...rest
  } = entry
  return {
    ...rest,
    date: `${entry.date}T00:00:00`,
    amount: round(entry.amount ?? 0, 2),
    original_amount: round(entry.original_amount ?? 0, 2),
    fee: round(entry.fee ?? 0, 2),
    original_fee: round(entry.original_fee ?? 0, 2),
    asset_name: nameOf(holding),
    asset_code: findInstrument(holding?.system_asset_id)?.code ?? '',
    asset_type: holding?.type,
    portfolio_id: holding?.portfolio_id ?? entry.portfolio_id,
    portfolio_name: portfolios.get(holding?.portfolio_id ?? '')?.name ?? '',
    is_hk_connect: holding?.is_hk_connect ?? false,
    linked_asset_name: nameOf(find(entry.linked_asset_id ?? '')) || null,
    // The repayment of a debt is shown like the payment of a trade.
    linked_role: entry.linked_role ?? (entry.liability_id ? 'counterpart' : null),
  }
}

/** A baseline without a quantity is shown with the quantity held then, and its value. */
export function withHeldQuantity(
  entry: Entry,
  { holding: find, entries }: Pick<Book, 'holding' | 'entries'>,
): Entry {
  const holding = isBaseline(entry) && typeof entry.quantity !== 'number' && find(entry.asset_id)
  if (!holding) return entry
  const all = entries(holding.id)
  const { quantity } = valueHolding(holding, all.slice(0, all.indexOf(entry) + 1), entry.date)
  const valueAt = (price: number | null | undefined) => round(quantity * (price ?? 0), 2)
  return { ...entry, quantity, original_amount: valueAt(entry.original_price), amount: valueAt(entry.price) }
}

/** Newest first, also within one day. */
export const newestEntries = (entries: Entry[]): Entry[] =>
  entries
    .toReversed()
    .sort(newestFirst(({ create_time = '' }) => create_time))
    .sort(newestFirst(({ date }) => date))

/** Orders waiting for their price, as rows in the transaction list of their holding. */
export function pendingRows(account: Account, assetId: string): Transaction[] {
  const holding = requireHolding(account, assetId)
  return account
    .list('pending_transactions')
    .filter((pending) => pending.asset_id === assetId)
    .map((pending) => {
      const { id, direction, amount, quantity, fee, remark, create_time, failure_reason } = pending
      const { nav_date, nav_ready } = pendingRecord(account, pending)
      return {
        id,
        asset_id: assetId,
        portfolio_id: holding.portfolio_id,
        date: `${nav_date}T00:00:00`,
        type: direction,
        quantity,
        amount,
        original_amount: amount,
        fee,
        original_fee: fee,
        original_currency: holding.original_currency,
        remark,
        is_pending: true,
        failure_reason,
        nav_ready,
        asset_type: holding.type,
        create_time,
      }
    })
}

export function transactionDetail(account: Account, entry: Entry): TransactionDetail {
  const { book } = account
  const sources = recordSources(account)
  const holding = requireHolding(account, entry.asset_id)
  const linked = linkedCounterpart(account, entry)
  return {
    ...transactionRecord(entry, sources),
    as_of_date: entry.date,
    linked_group_id: linked && [entry.id, linked.transaction_id ?? linked.liability_id].sort().join(':'),
    linked_counterpart: linked,
    asset_info: assetRecord(holding, book.valuation(holding), sources),
    anchor_info: isBaseline(entry) ? anchorInfo(withHeldQuantity(entry, book)) : null,
  }
}

function anchorInfo(entry: Entry): TransactionDetail['anchor_info'] {
  const cost = entry.original_cost_price
  const profit = entry.cumulative_pnl_original
  return {
    ...(cost !== null &&
      cost !== undefined && {
        cost_price: {
          original_cost_price_at_anchor: cost,
          quantity_at_anchor: entry.quantity ?? 0,
        },
      }),
    ...(profit !== null && profit !== undefined && { cum_pnl: { value_original: profit } }),
  }
}

function linkedCounterpart(account: Account, entry: Entry): TransactionDetail['linked_counterpart'] {
  const { book } = account
  const debt = account.get('liabilities', entry.liability_id ?? '')
  const money = { quantity: 0, amount: round(entry.amount ?? 0, 2) }
  if (debt) return { liability_id: debt.id, liability_name: debt.name, type: 'buy', ...money }
  const counterpart = book.entry(entry.linked_transaction_id ?? '')
  if (!counterpart) return null
  return {
    transaction_id: counterpart.id,
    asset_id: counterpart.asset_id,
    asset_name: book.nameOf(book.holding(counterpart.asset_id)),
    type: counterpart.type,
    quantity: counterpart.quantity ?? 0,
    amount: round(counterpart.amount ?? 0, 2),
  }
}
