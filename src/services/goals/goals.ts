import { daysBetween } from '@/api/days'
import type { Goal } from '@/api/goals'
import { round } from '@/api/numbers'
import { getCurrencySymbol } from '@/utils/currency'
import { formatAmount, formatHoldingDays, getTodayString, shortenAmount } from '@/utils/format'

export const goalOrders = [
  { value: 'custom', label: '自定义' },
  { value: 'progress', label: '进度' },
  { value: 'amount', label: '目标金额' },
  { value: 'name', label: '名称' },
] as const
export type GoalOrder = (typeof goalOrders)[number]['value']

export const readGoalOrder = (value: unknown): GoalOrder =>
  goalOrders.find((order) => order.value === value)?.value ?? 'custom'

const comparisons: Record<GoalOrder, (one: Goal, other: Goal) => number> = {
  custom: () => 0,
  progress: (one, other) => other.progress - one.progress,
  // Compares the numbers as the user set them, whatever their currencies.
  amount: (one, other) => other.target_amount - one.target_amount,
  name: (one, other) => one.name.localeCompare(other.name, 'zh-CN'),
}
export const inOrder = (goals: Goal[], order: GoalOrder) => goals.toSorted(comparisons[order])

/** An amount without a sign, as callers add a sign or a text, e.g. "还差". */
export function goalMoney(amount: number, currency: string): string {
  const short = shortenAmount(Math.abs(amount), { yi: false, plain: (small) => formatAmount(small) })
  return getCurrencySymbol(currency) + short
}

/** Rounds down if the nearest value would make a missed target look reached. */
export function savedMoney(goal: Goal): string {
  const { current_amount: saved, target_amount: target, target_currency: currency, achieved } = goal
  const text = goalMoney(saved, currency)
  if (achieved || text !== goalMoney(target, currency) || saved < 10_000) return text
  return goalMoney(Math.floor(saved / 1000) * 1000, currency)
}

/** A percentage with up to one decimal. 100 is only shown if the target is reached. */
export function goalShare(percent: number | undefined): string {
  if (percent === undefined) return '--'
  if (percent > 0 && percent < 0.1) return '<0.1%'
  const share = round(percent, 1)
  return `${percent < 100 ? Math.min(share, 99.9) : share}%`
}

/** A short percentage that fits into a ring. */
export function ringText(percent: number): string {
  if (percent > 0 && percent < 1) return '<1%'
  return `${percent < 100 ? Math.min(Math.round(percent), 99) : Math.round(percent)}%`
}

export const barWidth = (percent: number) => `${Math.min(100, Math.max(0, percent))}%`

export const restText = ({ achieved }: Goal) => (achieved ? '超出' : '还差')

export function timeLeft({ target_date: date, days_left }: Goal): string {
  const days = days_left ?? (date ? daysBetween(getTodayString(), date) : null)
  if (days === null) return '未设目标日期'
  if (days === 0) return '今天到期'
  return days > 0 ? `还有 ${formatHoldingDays(days)}` : `已过期 ${formatHoldingDays(-days)}`
}

/** The remaining time, after the target date if there is one. */
export const dueText = (goal: Goal): string =>
  goal.target_date ? `目标日期 ${goal.target_date.slice(0, 10)} · ${timeLeft(goal)}` : timeLeft(goal)
