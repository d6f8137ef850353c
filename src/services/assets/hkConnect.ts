/**
 * A Hong Kong Connect holding is priced in HKD and paid in CNY: its recurring plans are entered in CNY and
 * stored in HKD. Nothing is rounded on the way.
 */

type Value = number | string | null | undefined

export interface PlanAmounts {
  amount?: Value
  feeValue?: Value
  /** A "percent" fee is a rate and is never converted. */
  feeMode?: 'fixed' | 'percent' | string | null
  isHkConnect?: boolean | null
  /** CNY for one unit of the own currency. */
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

/** What is stored; null while the rate isn't known, for then nothing may be saved. */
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
