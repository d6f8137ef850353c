import { readCorrection } from '@/api/corrections'
import type { Transaction } from '@/api/trades'
import { getAssetUnit, unitsText } from '@/services/assets/holdingUnits'
import { formatAmount, formatMoney } from '@/utils/format'
import { moneyText, tradeAmount, tradeFee } from './tradeMoney'
import {
  dividendLabel,
  getTransactionBadgeClass,
  getTransactionTypeLabel,
  transactionSubTypeLabels,
} from './transactionLabels'

/** The texts of a transaction's row. The component only draws and masks them. */
export interface TradeRow {
  badge: string
  label: string
  tags: string[]
  quantity: string
  /** Never masked. */
  price: string
  amount: string
  /** Below the amount; empty without a fee. */
  fee: string
}

export const isBaselineType = (type: string) => type === 'initial' || type === 'calibration'
export const isCashDividend = ({ type, sub_type }: Transaction) => type === 'dividend' && sub_type === 'cash'

const unitOf = (entry: Transaction) => getAssetUnit(entry.asset_type).per
function priceText(entry: Transaction): string {
  const { original_price: own, price, original_currency } = entry
  if (isCashDividend(entry) || !(Number(own || price) > 0)) return ''
  return `单价 ${formatMoney(own || price, own ? original_currency : 'CNY', 4)}`
}

function feeText(entry: Transaction): string {
  const fee = tradeFee(entry)
  return fee.value > 0 ? `手续费 ${moneyText(fee)}` : ''
}

/** The row in the list of one holding. */
export function holdingRow(entry: Transaction): TradeRow {
  const { type, sub_type, is_simple, is_pending, failure_reason } = entry
  const isDividend = type === 'dividend'
  const units = unitsOf(entry)
  const tags: string[] = []
  if (!isDividend && sub_type) tags.push(transactionSubTypeLabels[sub_type] ?? sub_type)
  if (is_pending) tags.push(failure_reason ? '未能完成' : entry.nav_ready ? '可补全' : '等净值')
  return {
    badge: getTransactionBadgeClass(type, sub_type),
    label: isDividend ? dividendLabel(sub_type) : getTransactionTypeLabel(type),
    tags,
    quantity: is_simple ? '--' : units > 0 ? unitsText(units, entry.asset_type) : '',
    price: is_simple ? '' : priceText(entry),
    amount: is_pending ? pendingAmount(entry) : amountText(entry),
    fee: feeText(entry),
  }
}

/** The remark of an entry created by another holding's trade names that holding, so it is hidden with names. */
export const remarkOf = ({ remark, linked_role }: Transaction, hidesNames: boolean) =>
  hidesNames && linked_role === 'counterpart' ? '' : readCorrection(remark).note

/** The units below a row's title; 0 for cash dividends, and if they are shown in place of the amount. */
function unitsOf(entry: Transaction): number {
  const { type, is_pending, quantity } = entry
  const isAmount = type === 'adjustment' || (is_pending && type === 'sell')
  return isAmount || isCashDividend(entry) ? 0 : Number(quantity) || 0
}

/** An adjustment moves no money, so its quantity is shown. */
function amountText(entry: Transaction): string {
  const amount = tradeAmount(entry)
  const change = Number(entry.quantity) || 0
  if (entry.type !== 'adjustment' || amount.value || !change) return moneyText(amount)
  return `${change > 0 ? '+' : ''}${unitsText(change, entry.asset_type)}`
}

function pendingAmount(entry: Transaction): string {
  const { type, quantity, asset_type } = entry
  if (type === 'sell') return quantity ? unitsText(quantity, asset_type) : '--'
  const amount = tradeAmount(entry)
  return amount.value ? moneyText(amount) : '--'
}

const groups: Record<string, Transaction['type_group']> = {
  buy: 'buy',
  deposit: 'buy',
  transfer_in: 'buy',
  sell: 'sell',
  withdraw: 'sell',
  transfer_out: 'sell',
  dividend: 'dividend',
}
const groupLabels = { buy: '买入', sell: '卖出', dividend: '分红' }
const otherLabels: Record<string, string> = { fee: '手续费', interest: '利息' }
const recordSubTypes: Record<string, string> = { ...transactionSubTypeLabels, reinvest: '再投' }

/** The row in a list of several holdings, where deposits and transfers have their own names. */
export function recordRow(entry: Transaction): TradeRow {
  const { type, sub_type } = entry
  const group = entry.type_group ?? groups[type] ?? 'other'
  const units = unitsOf(entry)
  return {
    badge: `badge-${group}`,
    label: group === 'other' ? (otherLabels[type] ?? getTransactionTypeLabel(type)) : groupLabels[group],
    tags: sub_type ? [recordSubTypes[sub_type] ?? sub_type] : [],
    quantity: units > 0 ? `${formatAmount(units, 4)} ${unitOf(entry)}` : '',
    price: priceText(entry),
    amount: amountText(entry),
    fee: feeText(entry),
  }
}
