import type { DividendMode } from '../../../src/api/assets'
import type { Account } from '../../accounts/account'
import { exchangeRate } from '../../market/currencies'
import type { Entry } from '../../schema/trades'
import type { Money } from '../position'
import { paidInto, removeEntry } from '../trades/editing'
import { readEntry } from '../trades/readEntry'
import { recordEntry, type Funding } from '../trades/recording'
import type { HoldingDividend } from './matching'

export interface DividendBooking {
  dividend: Pick<HoldingDividend, 'id' | 'holding' | 'exDate'>
  /** The existing or deleted transaction, which keeps its id and date. */
  before?: Entry
  mode: DividendMode
  /** Before tax. */
  due: Money
  /** After tax, if known. */
  received?: Money
  /** The units bought with a reinvested dividend. */
  shares?: { price: number; quantity: number }
  /** From the holding's currency to CNY. Default: the official rate of the ex-dividend date. */
  rate?: number | null
  remark?: string
  /** The app calculated the amount. */
  isAutomatic?: true
  funding: Funding
}

/** Records a dividend on its ex-dividend date, when the price dropped by its amount. */
export function bookDividend(account: Account, booking: DividendBooking): Entry {
  const { dividend, before, mode, due, received = due, shares, rate, remark, isAutomatic, funding } = booking
  const { holding, exDate } = dividend
  const isCash = mode === 'cash'
  const money = isCash ? received : due
  const read = readEntry(account, {
    asset_id: holding.id,
    type: 'dividend',
    sub_type: mode,
    dividend_id: dividend.id,
    date: before?.date ?? exDate,
    remark,
    original_amount: money.own,
    amount: money.cny,
    exchange_rate: rate || exchangeRate(holding.original_currency, exDate),
    gross_amount: isCash ? (holding.is_hk_connect ? due.cny : due.own) : null,
    quantity: isCash ? 0 : shares?.quantity,
    original_price: isCash ? null : shares?.price,
  })
  const draft: Entry = { ...read, is_automatic: isAutomatic }
  if (!before) return recordEntry(account, draft, funding)
  const { id, create_time } = before
  if (account.book.entry(id)) removeEntry(account, id)
  const paid_into = isCash ? undefined : paidInto(before)
  return recordEntry(account, { ...draft, id, create_time, paid_into }, funding, before)
}
