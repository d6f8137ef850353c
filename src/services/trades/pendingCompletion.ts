import type { PendingTransaction, PendingTransactionChange, TransactionPayload } from '@/api/trades'
import { unitsText } from '@/services/assets/holdingUnits'
import { getCurrencySymbol } from '@/utils/currency'
import { isGiven } from '@/utils/figures'
import { applyVersions } from '@/utils/mergeEdits'
import { numberOrZero, readNumber } from '@/utils/numberInput'
import { sourceIds, type MoneySource } from './moneySource'
import { weekdayOf } from './recordDates'
import { figureText, type TypedTrade } from './trade'

/** A detail of an order that waits for its price. `quiet`: the text stands for a missing value. */
export interface PendingRow {
  label: string
  text: string
  quiet?: boolean
  isOwn?: boolean
  isName?: boolean
}

export const isBuyOrder = ({ direction }: Pick<PendingTransaction, 'direction'>) => direction !== 'sell'

function sourceRow(order: PendingTransaction): PendingRow {
  const label = '资金账户'
  if (order.linked_asset_name) return { label, text: order.linked_asset_name, isName: true }
  if (order.linked_asset_id) return { label, text: '关联资产已删除' }
  if (order.cash_account_id) return { label, text: `现金账户（${order.cash_account_currency || 'CNY'}）` }
  return { label, text: '未关联', quiet: true }
}

export function pendingView(order: PendingTransaction, price: string): PendingRow[] {
  const { nav_date, nav_ready, amount, quantity, fee, remark, asset_type: type } = order
  const money = (value: unknown) =>
    getCurrencySymbol(order.original_currency) + (Number(value) || 0).toFixed(2)
  const weekday = weekdayOf(nav_date ?? '')
  const units = isGiven(quantity) ? unitsText(quantity, type) : undefined
  const size: PendingRow[] = isBuyOrder(order)
    ? [
        { label: '申购金额', text: isGiven(amount) ? money(amount) : '--', isOwn: true },
        units
          ? { label: '份额', text: units, isOwn: true }
          : { label: '份额', text: nav_ready ? '按金额 ÷ 净值计算' : '净值公布后计算', quiet: true },
      ]
    : [
        { label: '卖出份额', text: units ?? '--', isOwn: true },
        { label: '金额', text: nav_ready ? '按份额 × 净值计算' : '净值公布后计算', quiet: true },
      ]
  return [
    { label: '净值日', text: nav_date ? nav_date + (weekday && `（${weekday}）`) : '--' },
    numberOrZero(price) > 0
      ? { label: '净值', text: price, isOwn: true }
      : { label: '净值', text: '未公布', quiet: true },
    ...size,
    isGiven(fee)
      ? { label: '手续费', text: money(fee), isOwn: true }
      : { label: '手续费', text: '未填，补全时再填', quiet: true },
    sourceRow(order),
    { label: '备注', text: remark || '无', quiet: !remark },
  ]
}

/**
 * The initial form for completing an order. The amount of a purchase is fixed; the quantity depends on the fee. An
 * unknown fee stays empty, even if the fund has a default rate: with a fee, the order would be executed by itself.
 */
export function orderedTrade(order: PendingTransaction, price: string): Partial<TypedTrade> {
  const { amount, quantity, fee } = order
  const figures = {
    amount: isGiven(amount) ? figureText(Number(amount), 2) : '',
    quantity: isGiven(quantity) ? figureText(Number(quantity), 4) : '',
  }
  const leading = isBuyOrder(order) && figures.amount ? 'amount' : 'quantity'
  return {
    price,
    leading,
    size: figures[leading],
    fee: isGiven(fee) ? figureText(Number(fee), 2) : '',
    ...(figures.amount && figures.quantity && { kept: figures }),
  }
}

/** What the user types to complete an order. */
export interface Completion {
  price: string
  quantity: string
  amount: string
  fee: string
  remark: string
}

const isPositive = (text: string) => numberOrZero(text) > 0

/** The label of the first invalid number. */
export function invalidFigure({ price, quantity, amount, fee }: Completion): string | undefined {
  const fields = { 净值: price, 份额: quantity, 金额: amount, 手续费: fee }
  return Object.entries(fields).find(([, text]) => text.trim() && !((readNumber(text) ?? -1) >= 0))?.[0]
}

/**
 * Whether the order can become a transaction: the price is published, or all figures are typed. Otherwise, the typed
 * figures are saved with the order.
 */
export const canComplete = ({ nav_ready }: Pick<PendingTransaction, 'nav_ready'>, form: Completion) =>
  nav_ready || (isPositive(form.quantity) && isPositive(form.price) && form.fee.trim() !== '')

/** What the user still has to fill in. An order that stays one only needs its amount or quantity, if it had one. */
export function missingFigures(order: PendingTransaction, form: Completion): string {
  const completes = canComplete(order, form)
  const missing = [
    completes && !isPositive(form.price) && '净值',
    completes && form.fee.trim() === '' && '手续费',
    isBuyOrder(order) && (completes || isGiven(order.amount)) && !isPositive(form.amount) && '申购金额',
    !isBuyOrder(order) && (completes || isGiven(order.quantity)) && !isPositive(form.quantity) && '份额',
  ].filter(Boolean)
  return missing.length ? `请填写${missing.join('、')}` : ''
}

/** The changes to send. An unchanged payment account is omitted. */
export function toPendingChange(
  order: PendingTransaction,
  form: Completion,
  source?: MoneySource,
): PendingTransactionChange {
  const { linked_asset_id = null, cash_account_id = null } = source ? sourceIds(source) : {}
  return {
    ...(isPositive(form.price) && { price: form.price.trim() }),
    ...(isPositive(form.quantity) && { quantity: form.quantity.trim() }),
    ...(isBuyOrder(order) && isPositive(form.amount) && { amount: form.amount.trim() }),
    fee: form.fee.trim() || null,
    remark: form.remark,
    ...(source && { linked_asset_id, cash_account_id }),
  }
}

/**
 * Applies the user's changes to the current order, which another device may have changed. `versions`: see
 * `applyVersions`.
 */
export function updatedOrder(
  { nav_price, quantity, amount, fee, remark = '' }: PendingTransaction,
  versions: PendingTransactionChange[],
): PendingTransactionChange {
  const text = (figure: unknown) => (isGiven(figure) ? String(figure) : undefined)
  const figures = {
    price: text(nav_price),
    quantity: text(quantity),
    amount: text(amount),
    fee: text(fee),
  }
  return applyVersions({ ...figures, remark }, versions, [['price', 'quantity', 'amount']])
}

/** The transaction that the order becomes, for the preview. */
export function completedTrade(
  order: PendingTransaction,
  form: Completion,
): TransactionPayload & { source_type: string } {
  const [quantity, price, fee] = [form.quantity, form.price, form.fee].map(numberOrZero) as [
    number,
    number,
    number,
  ]
  const rate = Number(order.exchange_rate) || 1
  const isBuy = isBuyOrder(order)
  // The ordered amount is what was paid, even if the quantity is rounded.
  const own = isBuy ? numberOrZero(form.amount) || quantity * price + fee : quantity * price
  return {
    asset_id: order.asset_id,
    portfolio_id: order.portfolio_id,
    type: isBuy ? 'buy' : 'sell',
    date: `${order.nav_date}T00:00:00`,
    as_of_date: order.nav_date,
    date_kind: 'nav',
    quantity,
    price,
    fee,
    original_price: price,
    original_fee: fee,
    exchange_rate: rate,
    original_amount: own,
    amount: own * rate,
    original_currency: order.original_currency || 'CNY',
    remark: form.remark,
    source_type: 'pending_manual',
  }
}
