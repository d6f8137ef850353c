import { round } from '../../../src/records/numbers'
import type { PendingTransaction } from '../../../src/records/trades'
import type { Account } from '../../account'
import { Refusal } from '../../context'
import { isTradingDay, toDate, toDay, tradingDayAfter } from '../../market/calendar'
import { exchangeRate } from '../../market/currencies'
import { findInstrument } from '../../market/instruments'
import { publishedPrice } from '../../market/prices'
import { requireHolding, shownName, type Holding } from '../holding'
import { requirePortfolio } from '../portfolios/portfolioRecord'
import { readEntry, recordEntry } from './recording'

/** A buy or sell that waits for its net value, as it is kept. */
export interface StoredPending {
  id: string
  asset_id: string
  direction: 'buy' | 'sell'
  nav_date: string
  /** A net value that the user typed. */
  price: number | null
  amount: number | null
  quantity: number | null
  fee: number | null
  remark: string
  linked_asset_id: string | null
  cash_account_id: string | null
  create_time: string
}

/** An order placed on a holiday is priced on the next trading day. */
function publishedNetValue(account: Account, holding: Holding, date: string): number | undefined {
  const instrument = findInstrument(holding.system_asset_id)
  if (!instrument) return undefined
  const day = toDay(date)
  const priced = isTradingDay(instrument.market, day) ? day : tradingDayAfter(instrument.market, day)
  return publishedPrice(instrument, toDate(priced), account.today)
}

export function pendingRecord(account: Account, pending: StoredPending): PendingTransaction {
  const holding = requireHolding(account, pending.asset_id)
  const published = publishedNetValue(account, holding, pending.nav_date)
  const { price, ...kept } = pending
  return {
    ...kept,
    asset_name: shownName(holding),
    asset_code: findInstrument(holding.system_asset_id)?.code ?? '',
    asset_type: holding.type,
    portfolio_id: holding.portfolio_id,
    portfolio_name: requirePortfolio(account, holding.portfolio_id).name,
    nav_ready: published !== undefined,
    nav_price: published ?? price,
    linked_asset_name: shownName(account.book.holding(pending.linked_asset_id ?? '')) ?? null,
    cash_account_currency: account.get('cash_accounts', pending.cash_account_id)?.currency ?? null,
    original_currency: holding.original_currency,
    exchange_rate: exchangeRate(holding.original_currency, account.today),
  }
}

/** Makes a transaction of the entry as soon as net value and fee are known; false while they aren't. */
export function convertPending(account: Account, pending: StoredPending): boolean {
  const holding = requireHolding(account, pending.asset_id)
  const price = pending.price ?? publishedNetValue(account, holding, pending.nav_date)
  const { fee, direction } = pending
  if (!price || fee === null) return false
  const net = direction === 'buy' ? (pending.amount ?? 0) - fee : 0
  const quantity = pending.quantity ?? round(net / price, 2)
  const amount = direction === 'buy' ? (pending.amount ?? quantity * price + fee) : quantity * price
  const rate = exchangeRate(holding.original_currency, pending.nav_date)
  const own = round(amount, 2)
  const draft = readEntry(account, {
    asset_id: holding.id,
    type: direction,
    date: pending.nav_date,
    quantity,
    original_amount: own,
    amount: round(own * rate, 2),
    original_fee: fee,
    fee: round(fee * rate, 2),
    original_price: price,
    price: price * rate,
    remark: pending.remark,
  })
  recordEntry(account, draft, pending)
  account.remove('pending_transactions', pending.id)
  return true
}

/** Converts what has become complete over night; an entry that can't be booked stays for the user. */
export function settlePending(account: Account): StoredPending[] {
  const waiting = account.list('pending_transactions')
  return waiting.filter((pending) => {
    try {
      return !account.transaction(() => convertPending(account, pending))
    } catch (error) {
      if (error instanceof Refusal) return true
      throw error
    }
  })
}
