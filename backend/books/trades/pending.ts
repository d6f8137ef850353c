import { round } from '../../../src/api/numbers'
import type { PendingTransaction } from '../../../src/api/trades'
import type { Account } from '../../accounts/account'
import { ApiError } from '../../input/apiError'
import { exchangeRate } from '../../market/currencies'
import { findInstrument } from '../../market/instruments'
import { pricingDay, publishedPrice } from '../../market/prices'
import type { Holding } from '../../schema/assets'
import type { Entry, StoredPendingRecord, StoredPending } from '../../schema/trades'
import { requireHolding } from '../holding'
import { requirePortfolio } from '../portfolios/portfolioRecord'
import { tryBooking } from '../tryBooking'
import { previewEntry } from './preview'
import { readEntry } from './readEntry'
import { recordEntry } from './recording'

/** The net asset value for an order of this date, if it is published. */
export function publishedNetValue(account: Account, holding: Holding, date: string): number | undefined {
  const instrument = findInstrument(holding.system_asset_id)
  return instrument && publishedPrice(instrument, pricingDay(instrument, date), account.today)
}

export function pendingRecord(account: Account, pending: StoredPending): PendingTransaction {
  const holding = requireHolding(account, pending.asset_id)
  const published = publishedNetValue(account, holding, pending.nav_date)
  const instrument = findInstrument(holding.system_asset_id)
  const { price, ...rest } = pending
  return {
    ...rest,
    asset_name: account.book.nameOf(holding),
    asset_code: instrument?.code ?? '',
    asset_type: holding.type,
    portfolio_id: holding.portfolio_id,
    portfolio_name: requirePortfolio(account, holding.portfolio_id).name,
    // An order of a weekend or holiday gets the price of the next trading day.
    ...(instrument && published && { nav_date: pricingDay(instrument, pending.nav_date) }),
    nav_ready: published !== undefined,
    nav_price: published ?? price,
    linked_asset_name: account.book.nameOf(account.book.holding(pending.linked_asset_id ?? '')) || null,
    cash_account_currency: account.get('cash_accounts', pending.cash_account_id)?.currency ?? null,
    original_currency: holding.original_currency,
    exchange_rate: exchangeRate(holding.original_currency, account.today),
  }
}

/** An order for a listed holding, executed when its price is published. */
export type Order = Omit<StoredPending, 'id' | 'create_time' | 'failure_reason'> & {
  /** The rate at which the user confirmed the amount in CNY. Default: the official rate on the transaction's date. */
  exchange_rate?: number | null
  /** The proceeds of a sale, if known. Default: quantity times price. */
  proceeds?: number
  /** When the payer was charged. Missing if no corrected balance of the payer includes the payment. */
  ordered_at?: string
}

/**
 * Turns an order into a transaction. Undefined while the price or the fee is unknown. The transaction is dated to the
 * day of the price, unless the user typed a price before that day.
 */
export function bookOrder(account: Account, order: Order): Entry | undefined {
  const holding = requireHolding(account, order.asset_id)
  const price = order.price ?? publishedNetValue(account, holding, order.nav_date)
  const { fee, direction } = order
  if (!price || fee === null) return undefined
  const net = direction === 'buy' ? (order.amount ?? 0) - fee : 0
  const quantity = order.quantity ?? round(net / price, 2)
  const amount =
    direction === 'buy' ? (order.amount ?? quantity * price + fee) : (order.proceeds ?? quantity * price)
  const priced = pricingDay(findInstrument(holding.system_asset_id)!, order.nav_date)
  const date = priced > account.today ? order.nav_date : priced
  const rate = order.exchange_rate ?? exchangeRate(holding.original_currency, date)
  const own = round(amount, 2)
  const draft = readEntry(account, {
    asset_id: holding.id,
    type: direction,
    date,
    quantity,
    original_amount: own,
    amount: round(own * rate, 2),
    original_fee: fee,
    fee: round(fee * rate, 2),
    original_price: price,
    price: price * rate,
    exchange_rate: rate,
    remark: order.remark,
  })
  // Throws before anything is stored, as failed orders are tried again.
  previewEntry(account, draft, order)
  return recordEntry(account, draft, order)
}

/** Returns false if the order can't be executed yet. */
export function convertPending(
  account: Account,
  pending: StoredPending,
  complete_mode: StoredPendingRecord['complete_mode'],
): boolean {
  const entry = bookOrder(account, { ...pending, ordered_at: pending.create_time })
  if (!entry) return false
  account.remove('pending_transactions', pending.id)
  const { id, asset_id, direction, nav_date } = pending
  const completed_time = account.clock.now().toISOString()
  account.put('pending_records', id, {
    id,
    asset_id,
    direction,
    nav_date,
    complete_mode,
    completed_time,
    transaction_id: entry.id,
  })
  return true
}

/** If the order is refused, e.g. as its payer lacks money, stores the reason for the user. */
function tryPending(account: Account, pending: StoredPending): void {
  try {
    account.transaction(() => convertPending(account, pending, 'auto'))
  } catch (error) {
    if (!(error instanceof ApiError)) throw error
    if (pending.failure_reason === error.message) return
    account.put('pending_transactions', pending.id, { ...pending, failure_reason: error.message })
  }
}

/** The state of the data when the orders were last checked. */
const settled = new WeakMap<Account, string>()

/**
 * Executes the orders whose price has been published. Called before each request. If one fails, the user can complete
 * it, and it is tried again on another day or after the data has changed.
 */
export function executePending(account: Account): void {
  if (!account.count('pending_transactions')) return
  const state = () => {
    const waiting = account.list('pending_transactions').map(({ id }) => id)
    const cash = account.book.cash.accounts().filter(({ enabled }) => enabled)
    return [account.today, account.book.version, ...waiting, ...cash.map(({ id }) => id)].join()
  }
  if (settled.get(account) === state()) return
  let before: number
  // A purchase may need the proceeds of a sale that was ordered later.
  do {
    before = account.count('pending_transactions')
    for (const pending of account.list('pending_transactions'))
      tryBooking(account, `pending_transactions ${pending.id}`, () => tryPending(account, pending))
  } while (account.count('pending_transactions') < before)
  settled.set(account, state())
}
