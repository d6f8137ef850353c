import type { DividendMode } from '../../../src/records/assets'
import type { Account } from '../../accounts/account'
import type { Holding } from '../../kept/assets'
import type { Entry } from '../../kept/trades'
import type { Money } from '../ledger'
import { readEntry, recordEntry, type Funding } from '../trades/recording'

/** A dividend as it goes into the books. */
export interface DividendBooking {
  holding: Holding
  exDate: string
  mode: DividendMode
  /** Before tax. */
  due: Money
  /** After tax, where that is known. */
  received?: Money
  /** What the money bought. */
  shares?: { price: number; quantity: number }
  /** From the holding's own currency to CNY; that of the day where there is none. */
  rate?: number | null
  remark?: string
  funding: Funding
}

/** Records a dividend on its ex-dividend date, on which the price went down by it. */
export function bookDividend(account: Account, booking: DividendBooking): Entry {
  const { holding, exDate, mode, due, received = due, shares, rate, remark, funding } = booking
  const isCash = mode === 'cash'
  const money = isCash ? received : due
  const draft = readEntry(account, {
    asset_id: holding.id,
    type: 'dividend',
    sub_type: mode,
    date: exDate,
    remark,
    original_amount: money.own,
    amount: money.cny,
    exchange_rate: rate,
    gross_amount: isCash ? (holding.is_hk_connect ? due.cny : due.own) : null,
    quantity: isCash ? 0 : shares?.quantity,
    original_price: isCash ? null : shares?.price,
  })
  return recordEntry(account, draft, funding)
}
