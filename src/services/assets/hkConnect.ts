/**
 * Holdings of Hong Kong Connect are priced in HKD and paid in CNY. Their recurring plans are typed in CNY and stored
 * in HKD, without rounding.
 */

import type { Asset } from '@/api/assets'
import { formatPlanSchedule } from '@/api/planSchedule'

type Value = number | string | null | undefined

export interface PlanAmounts {
  amount?: Value
  feeValue?: Value
  /** A fee with the mode "percent" is a rate, so it isn't converted. */
  feeMode?: 'fixed' | 'percent' | string | null
  isHkConnect?: boolean | null
  /** CNY per unit of the asset's currency. */
  exchangeRate?: Value
}

function rateOf(value: Value): number {
  return Number(value) || 1
}

function isNumber(value: Value): boolean {
  return value !== undefined && value !== null && Number.isFinite(Number(value))
}

export function hkConnectValueToCny<T extends Value>(
  value: T,
  isHkConnect: unknown,
  exchangeRate: Value,
): T | number {
  if (!isHkConnect || value === '' || !isNumber(value)) return value
  return Number(value) * rateOf(exchangeRate)
}

export function hkConnectAmountsToCny(plan: PlanAmounts): { amount: Value; feeValue: Value } {
  const isFixed = (plan.feeMode ?? 'fixed') === 'fixed'
  return {
    amount: hkConnectValueToCny(plan.amount, plan.isHkConnect, plan.exchangeRate),
    feeValue: hkConnectValueToCny(
      plan.feeValue,
      plan.isHkConnect && isFixed && plan.feeValue,
      plan.exchangeRate,
    ),
  }
}

/** The amounts to store. Null if the exchange rate is unknown; the plan can't be saved then. */
export function hkConnectAmountsFromCny(plan: PlanAmounts): { amount: Value; feeValue: Value } | null {
  const feeValue = plan.feeValue || 0
  if (!plan.isHkConnect) return { amount: plan.amount, feeValue }
  const rate = Number(plan.exchangeRate)
  if (!(rate > 0)) return null
  const isFixed = (plan.feeMode ?? 'fixed') === 'fixed'
  return {
    amount: isNumber(plan.amount) ? Number(plan.amount) / rate : plan.amount,
    feeValue: isFixed && isNumber(feeValue) ? Number(feeValue) / rate : feeValue,
  }
}

type Paid = Pick<Asset, 'linked_asset_id' | 'recurring_plans'>

/**
 * The question before switching Hong Kong Connect on or off. It mentions payment accounts that can't be used any
 * more, because of their currency.
 */
export function hkConnectQuestion(on: boolean, { linked_asset_id, recurring_plans = [] }: Paid = {}) {
  const plans = recurring_plans.filter((plan) => plan.linked_asset_id && plan.status !== 'terminated')
  const paid = [
    ...(linked_asset_id ? ['该持仓'] : []),
    ...(plans.length ? [`定投计划「${plans.map(formatPlanSchedule).join('」「')}」`] : []),
  ]
  const unpaid = paid.length
    ? `\n\n${paid.join('和')}的关联资产是${on ? '港币' : '人民币'}，之后不能再付款，会一并取消关联，请重新选择。`
    : ''
  return on
    ? {
        title: '开启港股通',
        content: `开启后，该持仓的交易按「港币报价、人民币交收」录入：成交价用港币、成交金额与费用用人民币，成本以人民币为准；行情仍显示港币价。\n\n只影响之后录入的交易，已有记录不变。若你确实通过港股通购买，请务必开启。${unpaid}`,
        confirmText: '开启',
      }
    : {
        title: '关闭港股通',
        content: `关闭后，该持仓恢复为普通港股口径（金额与费用都按港币记）。\n\n只影响之后录入的交易，已有记录不变。${unpaid}`,
        confirmText: '关闭',
      }
}
