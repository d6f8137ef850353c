import type { RecurringPlan } from './plans'

/** How often a plan can run, with the names for pages and notifications. */

export const frequencies = [
  { value: 'daily', label: '每日' },
  { value: 'weekly', label: '每周' },
  { value: 'biweekly', label: '每双周' },
  { value: 'monthly', label: '每月' },
] as const
export const frequencyLabels: Record<string, string> = Object.fromEntries(
  frequencies.map(({ value, label }) => [value, label]),
)
export const weekdays = ['周一', '周二', '周三', '周四', '周五', '周六', '周日']

type Schedule = Pick<RecurringPlan, 'execution_day_type' | 'day_of_week' | 'day_of_month'> & {
  frequency: string
}

/** The day of the week or month on which a plan runs; for daily plans, the type of days. */
export function scheduledDay(plan: Schedule): string {
  const { frequency } = plan
  if (frequency === 'daily') return plan.execution_day_type === 'calendar_day' ? '（自然日）' : '（交易日）'
  if (frequency === 'weekly' || frequency === 'biweekly') return weekdays[(plan.day_of_week ?? 0) - 1] ?? ''
  return frequency === 'monthly' ? `${plan.day_of_month || 1}号` : ''
}

export const formatPlanSchedule = (plan: Schedule): string =>
  (frequencyLabels[plan.frequency] ?? plan.frequency) + scheduledDay(plan)
