import type { PendingTransaction } from '../../src/records/trades'
import { Refusal, type Context } from '../context'
import { isTradingDay, toDate, toDay, tradingDayAfter } from '../market/calendar'
import { exchangeRate } from '../market/currencies'
import { findInstrument } from '../market/instruments'
import { publishedPrice, round } from '../market/prices'
import { shownName } from './assetRecord'
import { bookOf } from './book'
import type { Holding } from './holding'
import { requirePortfolio } from './portfolioRecord'
import { readEntry, recordEntry, requireHolding } from './recording'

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
function publishedNetValue({ clock }: Context, holding: Holding, date: string): number | undefined {
  const instrument = findInstrument(holding.system_asset_id)
  if (!instrument) return undefined
  const day = toDay(date)
  const priced = isTradingDay(instrument.market, day) ? day : tradingDayAfter(instrument.market, day)
  return publishedPrice(instrument, toDate(priced), clock.today())
}

export function pendingRecord(context: Context, owner: string, pending: StoredPending): PendingTransaction {
  const book = bookOf(context, owner)
  const holding = requireHolding(book, pending.asset_id)
  const published = publishedNetValue(context, holding, pending.nav_date)
  const account = context.store.get<{ currency: string }>(
    'cash_accounts',
    owner,
    pending.cash_account_id ?? '',
  )
  const { price, ...kept } = pending
  return {
    ...kept,
    asset_name: shownName(holding),
    asset_code: findInstrument(holding.system_asset_id)?.code ?? '',
    asset_type: holding.type,
    portfolio_id: holding.portfolio_id,
    portfolio_name: requirePortfolio(context, owner, holding.portfolio_id).name,
    nav_ready: published !== undefined,
    nav_price: published ?? price,
    linked_asset_name: shownName(book.holding(pending.linked_asset_id ?? '')) ?? null,
    cash_account_currency: account?.currency ?? null,
    original_currency: holding.original_currency,
    exchange_rate: exchangeRate(holding.original_currency, context.clock.today()),
  }
}

/** Makes a transaction of the entry as soon as net value and fee are known; false while they aren't. */
export function convertPending(context: Context, owner: string, pending: StoredPending): boolean {
  const book = bookOf(context, owner)
  const holding = requireHolding(book, pending.asset_id)
  const price = pending.price ?? publishedNetValue(context, holding, pending.nav_date)
  const { fee, direction } = pending
  if (!price || fee === null) return false
  const net = direction === 'buy' ? (pending.amount ?? 0) - fee : 0
  const quantity = pending.quantity ?? round(net / price, 2)
  const amount = direction === 'buy' ? (pending.amount ?? quantity * price + fee) : quantity * price
  const rate = exchangeRate(holding.original_currency, pending.nav_date)
  const own = round(amount, 2)
  return book.change(() => {
    const draft = readEntry(context, owner, {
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
    recordEntry(context, owner, draft, pending)
    context.store.remove('pending_transactions', owner, pending.id)
    return true
  })
}

/** Converts what has become complete over night; an entry that can't be booked stays for the user. */
export function settlePending(context: Context, owner: string): StoredPending[] {
  const waiting = context.store.list<StoredPending>('pending_transactions', owner)
  return waiting.filter((pending) => {
    try {
      return !convertPending(context, owner, pending)
    } catch (error) {
      if (error instanceof Refusal) return true
      throw error
    }
  })
}
