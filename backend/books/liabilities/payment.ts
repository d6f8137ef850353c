import { round } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { exchangeRate } from '../../market/currencies'
import { findInstrument } from '../../market/instruments'
import type { Entry } from '../../schema/trades'
import { requirePayer } from '../trades/payer'
import { saveChecked } from '../trades/recording'

const remarkFor = (debt: string) => `${debt}还款`

/** Books a repayment in the asset that paid it, like a sale. `before` is the existing entry, if it is changed. */
export function savePayment(
  account: Account,
  { id: liability_id, name, original_currency }: { id: string; name: string; original_currency: string },
  assetId: string,
  { amount, date, before }: { amount: number; date: string; before?: Entry },
): string {
  const id = before?.id ?? account.newId()
  const payer = requirePayer(account, assetId, original_currency)
  const instrument = findInstrument(payer.system_asset_id)
  const rate = exchangeRate(original_currency, date)
  saveChecked(account, {
    id,
    asset_id: payer.id,
    portfolio_id: payer.portfolio_id,
    date,
    type: 'sell',
    sub_type: null,
    quantity: instrument ? amount : 0,
    original_amount: amount,
    amount: round(amount * rate, 2),
    original_fee: 0,
    fee: 0,
    original_price: instrument ? 1 : null,
    price: instrument ? 1 : null,
    original_currency,
    exchange_rate: rate,
    remark: remarkFor(name),
    liability_id,
    // A changed payment stays before a later calibration of the same day, which already includes it.
    create_time: before?.create_time ?? account.clock.now().toISOString(),
  })
  return id
}

/** Updates the debt's name in the remark of a repayment. */
export function renamePayment({ book }: Account, id: string, debt: string): void {
  const entry = book.entry(id)
  if (entry) book.saveEntry({ ...entry, remark: remarkFor(debt) })
}

/** When a debt is deleted, its repayments stay in the asset, as normal sales. */
export function releasePayment({ book }: Account, id: string): void {
  const entry = book.entry(id)
  if (entry) book.saveEntry({ ...entry, liability_id: undefined })
}

export const removePayment = (account: Account, id: string) => account.book.removeEntry(id)
