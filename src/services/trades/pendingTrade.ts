import type { Asset } from '@/api/assets'
import type { PendingTransaction, PendingTransactionPayload } from '@/api/trades'
import { numberOrZero, readNumber } from '@/utils/numberInput'
import { sourceIds, type MoneySource } from './moneySource'

/** The form for an order whose net asset value isn't published: a purchase by amount, or a sale by quantity. */
export interface PendingForm {
  asset: Asset
  direction: 'buy' | 'sell'
  navDate: string
  /** The amount of a purchase including the fee, or the quantity of a sale. */
  value: string
  fee: string
  remark: string
  source: MoneySource
}

/** The first error in the form; empty if there is none. */
export function pendingProblem({ direction, value, fee }: PendingForm): string {
  if (numberOrZero(value) <= 0) return direction === 'sell' ? '请填写卖出份额' : '请填写申购金额'
  return fee.trim() !== '' && !((readNumber(fee) ?? -1) >= 0) ? '手续费请填写数字' : ''
}

export function toPendingPayload(form: PendingForm): PendingTransactionPayload {
  const { asset, direction, value, fee, remark } = form
  return {
    asset_id: asset.id,
    portfolio_id: asset.portfolio_id,
    direction,
    nav_date: form.navDate,
    ...(remark && { remark }),
    ...(direction === 'buy' ? { amount: value.trim() } : { quantity: value.trim() }),
    ...(fee.trim() && { fee: fee.trim() }),
    ...sourceIds(form.source),
  }
}

/** Whether a waiting order is equal to the new one. */
export function isSameOrder(entry: PendingTransaction, order: PendingTransactionPayload): boolean {
  const { asset_id, direction, nav_date } = order
  const figure = direction === 'buy' ? 'amount' : 'quantity'
  return (
    entry.asset_id === asset_id &&
    entry.direction === direction &&
    entry.nav_date === nav_date &&
    Number(entry[figure]) === Number(order[figure])
  )
}
