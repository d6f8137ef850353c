import type { RepaymentPlan, RepaymentPlanPayload } from '@/api/liabilities'
import { numberOrZero, readNumber } from '@/utils/numberInput'
import type { Problem } from './liabilityForms'

export const planModes = [
  { value: 'fixed', name: '固定金额', about: '每月自动执行固定还款' },
  { value: 'manual', name: '手动还款', about: '每月提醒，手动确认金额' },
] as const

/** A plan that has ended can be replaced by a new one. */
export const hasEnded = ({ status }: RepaymentPlan) => status === 'completed' || status === 'cancelled'

export interface RepaymentPlanForm {
  mode: 'fixed' | 'manual'
  amount: string
  day: number
  start: string
  assetId: string
  remark: string
}

export const emptyPlan = (today: string): RepaymentPlanForm => ({
  mode: 'fixed',
  amount: '',
  day: 1,
  start: today,
  assetId: '',
  remark: '',
})

export const planFormOf = (plan: RepaymentPlan, today: string): RepaymentPlanForm => ({
  mode: plan.plan_mode ?? 'fixed',
  amount: Number(plan.monthly_amount) ? Number(plan.monthly_amount).toFixed(2) : '',
  day: plan.day_of_month ?? 1,
  start: plan.start_date || today,
  assetId: plan.linked_asset_id ?? '',
  remark: plan.remark ?? '',
})

export function planProblem({
  mode,
  amount,
  day,
}: RepaymentPlanForm): Problem<keyof RepaymentPlanForm> | undefined {
  if (mode === 'fixed' && numberOrZero(amount) <= 0) {
    return { field: 'amount', text: '请输入有效的月还款金额' }
  }
  return day >= 1 && day <= 28 ? undefined : { field: 'day', text: '请选择还款日' }
}

/** When editing, also sends that the paying asset was removed, as it would otherwise continue to pay. */
export function toRepaymentPlan(form: RepaymentPlanForm, isEdit: boolean): RepaymentPlanPayload {
  const remark = form.remark.trim()
  return {
    plan_mode: form.mode,
    day_of_month: form.day,
    ...(form.mode === 'fixed' && { monthly_amount: readNumber(form.amount) }),
    ...(isEdit
      ? { linked_asset_id: form.assetId || null, remark, start_date: form.start }
      : { ...(form.assetId && { linked_asset_id: form.assetId }), ...(remark && { remark }) }),
  }
}
