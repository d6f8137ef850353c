import { daysBetween, shiftDays, toDay, weekday } from '@/api/days'
import type { RecurringHistoryRule } from '@/api/simpleTransactions'
import { monthDays, tradingWeekdays } from '@/services/plans/plans'
import { calcFeeFromInclusiveAmount } from '@/services/trades/feeMath'
import { numberOrZero, readNumber } from '@/utils/numberInput'

/** The settings for generating past transactions of a regular purchase or sale. */
export interface RecurringForm {
  direction: 'buy' | 'sell'
  frequency: RecurringHistoryRule['frequency']
  dayOfWeek: number
  dayOfMonth: number
  amount: string
  /** Undefined while it is calculated by the fund's rate. */
  fee?: string
  mode: 'full' | 'simple'
  start: string
  end: string
}

/** The settings that the device remembers: all except the direction and the dates. */
export interface RememberedRule {
  frequency?: RecurringForm['frequency']
  day_of_week?: number
  day_of_month?: number
  amount?: string
  fee?: string
  mode?: RecurringForm['mode']
}

export const ruleNames: Record<RecurringForm['frequency'], string> = {
  daily: '日定投',
  weekly: '周定投',
  biweekly: '双周定投',
  monthly: '月定投',
}

export function executionLabel({ frequency, dayOfWeek, dayOfMonth }: RecurringForm): string {
  if (frequency === 'daily') return '每个交易日'
  const [days, day] = frequency === 'monthly' ? [monthDays, dayOfMonth] : [tradingWeekdays, dayOfWeek]
  return (days.find(({ value }) => value === day) ?? days[0]!).label
}

/**
 * One day less than three months ago, e.g. "2026-01-03" for "2026-04-02". If that month is too short, a day in the
 * following month.
 */
export function proposedStart(today: string): string {
  const [year = 0, month = 0, day = 0] = today.split('-').map(Number)
  return new Date(Date.UTC(year, month - 1 - 3, day + 1)).toISOString().slice(0, 10)
}

export function initialRule(today: string, remembered: RememberedRule | undefined): RecurringForm {
  return {
    direction: 'buy',
    frequency: remembered?.frequency || 'daily',
    dayOfWeek: remembered?.day_of_week || 1,
    dayOfMonth: remembered?.day_of_month || 1,
    amount: remembered?.amount ?? '',
    fee: remembered?.fee || undefined,
    mode: remembered?.mode || 'full',
    start: proposedStart(today),
    end: today,
  }
}

export const rememberRule = (form: RecurringForm): RememberedRule => ({
  frequency: form.frequency,
  day_of_week: form.dayOfWeek,
  day_of_month: form.dayOfMonth,
  amount: form.amount,
  fee: form.fee ?? '',
  mode: form.mode,
})

/** The typed fee, or else the one calculated by the fund's rate. */
export function feeOfRule({ direction, amount, fee }: RecurringForm, rate: number | null): string {
  if (fee !== undefined) return fee
  if (direction === 'sell' || rate === null) return ''
  return calcFeeFromInclusiveAmount(numberOrZero(amount), rate)?.toFixed(2) ?? ''
}

/** With a typed fee, complete transactions are generated. Otherwise, the user can choose simple entries. */
function modeOfRule(form: RecurringForm, rate: number | null): 'full' | 'simple' {
  const isTyped = form.fee !== undefined || form.direction === 'sell' || rate === null
  return isTyped && numberOrZero(feeOfRule(form, rate)) > 0 ? 'full' : form.mode
}
export const asksForMode = (form: RecurringForm, rate: number | null) =>
  modeOfRule({ ...form, mode: 'simple' }, rate) === 'simple'

export function ruleProblem(form: RecurringForm, rate: number | null): string {
  const amount = numberOrZero(form.amount)
  const typedFee = feeOfRule(form, rate)
  const fee = typedFee.trim() ? readNumber(typedFee) : 0
  if (amount <= 0) return '请输入每期金额'
  if (fee === undefined) return '请输入有效的手续费'
  if (fee < 0) return '手续费不能为负数'
  if (fee >= amount) return '手续费必须小于每期金额'
  if (!form.start || !form.end) return '请选择日期范围'
  if (form.end < form.start) return '结束日期不能早于开始日期'
  return daysBetween(form.start, form.end) > 366 ? '日期范围不能超过 1 年' : ''
}

export function toRule(form: RecurringForm, assetId: string, rate: number | null): RecurringHistoryRule {
  const { direction, frequency, start, end } = form
  return {
    asset_id: assetId,
    direction,
    frequency,
    ...((frequency === 'weekly' || frequency === 'biweekly') && { day_of_week: form.dayOfWeek }),
    ...(frequency === 'monthly' && { day_of_month: form.dayOfMonth }),
    start_date: start,
    end_date: end,
    amount: numberOrZero(form.amount),
    fee: numberOrZero(feeOfRule(form, rate)),
    mode: modeOfRule(form, rate),
  }
}

/** The approximate number of transactions, ignoring holidays. Without an amount, none can be generated. */
export function estimatedCount(form: RecurringForm): number {
  const { frequency, dayOfWeek, dayOfMonth, start, end } = form
  const length = numberOrZero(form.amount) && start && end ? daysBetween(start, end) : -1
  let runs = 0
  for (let day = 0; day <= length; day++) {
    const date = shiftDays(start, day)
    const weekdayNumber = weekday(toDay(date))
    if (frequency === 'daily') runs += weekdayNumber % 6 === 0 ? 0 : 1
    else if (frequency === 'monthly') runs += Number(date.slice(8)) === dayOfMonth ? 1 : 0
    else runs += weekdayNumber === dayOfWeek ? 1 : 0
  }
  return frequency === 'biweekly' ? Math.ceil(runs / 2) : runs
}

export function ruleTip({ direction, fee }: RecurringForm, rate: number | null): string {
  if (direction === 'sell') {
    return '每期金额为成交金额；份额 = 每期金额 ÷ 当日净值，实际到手 = 每期金额 − 手续费'
  }
  const byRate = fee === undefined && rate !== null ? `已按默认申购费率 ${rate}% 自动算出，可修改；` : ''
  return `${byRate}每期金额已含手续费；份额 =（每期金额 − 手续费）÷ 当日净值`
}
