import type { Asset } from '@/api/assets'
import type {
  PlanDateParams,
  RecurringFrequency,
  RecurringPlan,
  RecurringPlanPayload,
  RecurringPlanType,
} from '@/api/plans'
import { hkConnectAmountsFromCny, hkConnectAmountsToCny } from '@/services/assets/hkConnect'
import { getAssetUnit } from '@/services/assets/holdingUnits'
import { formatRateValue, isOffExchangeFund } from '@/services/trades/feeMath'
import { isGiven } from '@/utils/figures'
import type { LinkedFields } from '@/utils/mergeEdits'
import { numberOrZero, readNumber } from '@/utils/numberInput'

/** The form for a plan. Amounts are typed in the currency in which they are paid. */
export interface PlanForm {
  mode: 'fixed_amount' | 'fixed_quantity'
  amount: string
  quantity: string
  feeMode: 'fixed' | 'percent'
  fee: string
  frequency: RecurringFrequency
  dayType: 'trading_day' | 'calendar_day'
  weekday: number
  monthDay: number
  startDate: string
  skipsHolidays: number
  remark: string
}

export const planChoices: LinkedFields<PlanForm> = [
  ['mode', 'amount', 'quantity'],
  ['feeMode', 'fee'],
  ['frequency', 'dayType', 'weekday', 'monthDay'],
]

export const emptyPlanForm = (startDate: string): PlanForm => ({
  mode: 'fixed_amount',
  amount: '',
  quantity: '',
  feeMode: 'fixed',
  fee: '',
  frequency: 'monthly',
  dayType: 'trading_day',
  weekday: 1,
  monthDay: 1,
  startDate,
  skipsHolidays: 1,
  remark: '',
})

const cents = (value: unknown) => (isGiven(value) ? Number(value).toFixed(2) : '')

export function planFormOf(plan: RecurringPlan, asset: Partial<Asset>): PlanForm {
  const feeMode = plan.fee_mode ?? 'fixed'
  const { amount, feeValue } = hkConnectAmountsToCny({
    amount: plan.amount,
    feeValue: plan.fee_value,
    feeMode,
    isHkConnect: asset.is_hk_connect,
    exchangeRate: asset.exchange_rate,
  })
  return {
    mode: plan.invest_mode ?? 'fixed_amount',
    amount: cents(amount),
    quantity: isGiven(plan.quantity) ? String(plan.quantity) : '',
    feeMode,
    fee: feeMode === 'percent' ? String(plan.fee_value ?? '') : cents(feeValue),
    frequency: plan.frequency,
    dayType: plan.execution_day_type ?? 'trading_day',
    weekday: plan.day_of_week ?? 1,
    monthDay: plan.day_of_month ?? 1,
    startDate: plan.start_date ?? '',
    skipsHolidays: plan.skip_non_trading_day ?? 1,
    remark: plan.remark ?? '',
  }
}

/** The default fee rate for a new plan; empty if unknown. */
export function defaultPlanFee(type: RecurringPlanType, asset: Partial<Asset>): string {
  return type === 'buy' && isOffExchangeFund(asset) ? formatRateValue(asset.subscription_fee_rate) : ''
}

export interface PlanProblem {
  field: 'amount' | 'quantity' | 'fee' | 'startDate'
  text: string
}

export function planProblem(form: PlanForm, asset: Partial<Asset>): PlanProblem | undefined {
  const amount = numberOrZero(form.amount)
  const fee = form.fee ? readNumber(form.fee) : 0
  const { name } = getAssetUnit(asset.type, asset.unit)
  if (form.mode === 'fixed_amount' && amount <= 0) return { field: 'amount', text: '请输入有效金额' }
  if (form.mode === 'fixed_quantity' && numberOrZero(form.quantity) <= 0)
    return { field: 'quantity', text: `请输入有效${name}` }
  if (fee === undefined || fee < 0) return { field: 'fee', text: '请输入有效手续费' }
  if (form.feeMode === 'percent' ? fee >= 100 : form.mode === 'fixed_amount' && fee >= amount)
    return { field: 'fee', text: '手续费须小于金额' }
  return form.startDate ? undefined : { field: 'startDate', text: '请选择开始日期' }
}

const isWeekly = ({ frequency }: PlanForm) => frequency === 'weekly' || frequency === 'biweekly'

/** The request to send; undefined if the exchange rate is needed but unknown. */
export function planPayload(
  form: PlanForm,
  {
    type,
    asset,
    linkedId,
    editing,
  }: {
    type: RecurringPlanType
    asset: Partial<Asset>
    linkedId: string | null | undefined
    editing?: RecurringPlan | null
  },
): RecurringPlanPayload | undefined {
  const paid = hkConnectAmountsFromCny({
    amount: form.mode === 'fixed_amount' ? form.amount : null,
    feeValue: form.fee,
    feeMode: form.feeMode,
    isHkConnect: asset.is_hk_connect,
    exchangeRate: asset.exchange_rate,
  })
  if (!paid) return undefined
  // Sends unchanged amounts as stored, as the form shows them rounded.
  const before = editing ? planFormOf(editing, asset) : undefined
  const isSameFee = before?.fee === form.fee && before.feeMode === form.feeMode
  return {
    type,
    invest_mode: form.mode,
    amount: before && before.amount === form.amount ? editing!.amount : (paid.amount ?? null),
    quantity: form.mode === 'fixed_quantity' ? (readNumber(form.quantity) ?? null) : null,
    fee_mode: form.feeMode,
    fee_value: isSameFee && form.fee ? editing!.fee_value : (paid.feeValue ?? 0),
    original_currency: asset.original_currency || 'CNY',
    frequency: form.frequency,
    ...(form.frequency === 'daily' && { execution_day_type: form.dayType }),
    day_of_week: isWeekly(form) ? form.weekday : null,
    day_of_month: form.frequency === 'monthly' ? form.monthDay : null,
    skip_non_trading_day: form.skipsHolidays,
    remark: form.remark || null,
    portfolio_id: asset.portfolio_id ?? '',
    linked_asset_id: linkedId,
    start_date: form.startDate,
  }
}

/** The request for the plan's next date; undefined without a start date. */
export function planDateParams(
  form: PlanForm,
  planId?: string,
  assetId?: string,
): PlanDateParams | undefined {
  if (!form.startDate) return undefined
  return {
    frequency: form.frequency,
    start_date: form.startDate,
    execution_day_type: form.dayType,
    skip_non_trading_day: form.skipsHolidays,
    ...(isWeekly(form) && { day_of_week: form.weekday }),
    ...(form.frequency === 'monthly' && { day_of_month: form.monthDay }),
    ...(planId && { plan_id: planId }),
    ...(assetId && { asset_id: assetId }),
  }
}
