import type { Asset } from '@/api/assets'
import type { PendingTransaction, PendingTransactionPayload } from '@/api/trades'
import { numberOrZero, readNumber } from '@/utils/numberInput'
import { sourceIds, type MoneySource } from './moneySource'

/** A trade entered before its net value is published: a buy by its amount, a sell by its shares. */
export interface PendingForm {
  asset: Asset
  direction: 'buy' | 'sell'
  navDate: string
  /** The amount of a buy, the fee included, or the shares of a sell. */
  value: string
  fee: string
  remark: string
  source: MoneySource
}

/** What has to be put right before the entry can be kept; empty when nothing has. */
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

/** True when an entry that waits already says the same. */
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
