import { asks, done, get, list, post, put, record, remove, sends } from './endpoint'

export type RecurringPlanType = 'buy' | 'sell' | 'deposit' | 'withdraw'
export type RecurringFrequency = 'daily' | 'weekly' | 'biweekly' | 'monthly'
export type RecurringPlanStatus = 'active' | 'paused' | 'completed' | 'terminated' | 'pending_execution'

/** Amounts and fixed fees are in the asset's own currency. */
export interface RecurringPlanPayload {
  type: RecurringPlanType
  invest_mode: 'fixed_amount' | 'fixed_quantity'
  /** Null for "fixed_quantity". */
  amount: number | string | null
  /** Null for "fixed_amount". */
  quantity: number | null
  fee_mode?: 'fixed' | 'percent'
  fee_value?: number | string
  original_currency?: string
  frequency: RecurringFrequency
  /** Daily plans only. */
  execution_day_type?: 'trading_day' | 'calendar_day'
  /** 1 is Monday. */
  day_of_week?: number | null
  day_of_month?: number | null
  skip_non_trading_day?: number
  remark?: string | null
  portfolio_id: string
  linked_asset_id?: string | null
  start_date: string
}

export interface RecurringPlan extends RecurringPlanPayload {
  id: string
  status: RecurringPlanStatus | (string & {})
  next_execute_date?: string | null
  executed_count?: number
  asset_id: string
  asset_name?: string
  asset_code?: string
  is_custom?: boolean
}

export interface PlanDate {
  next_execute_date: string | null
}

/** When a plan would run next. */
export interface PlanDateQuestion {
  frequency: RecurringFrequency
  start_date: string
  execution_day_type?: 'trading_day' | 'calendar_day'
  skip_non_trading_day?: number
  day_of_week?: number
  day_of_month?: number
  plan_id?: string
  asset_id?: string
}

export const getPlans = get('/recurring-plans/', list<RecurringPlan>(), asks<{ asset_id?: string }>())
export const createPlan = post('/recurring-plans/', done, sends<RecurringPlanPayload, { asset_id: string }>())
export const previewPlanDate = get(
  '/recurring-plans/preview-dates',
  record<PlanDate>('next_execute_date'),
  asks<PlanDateQuestion>(),
)
export const previewResume = get('/recurring-plans/:id/preview-resume', record<PlanDate>('next_execute_date'))
export const updatePlan = put(
  '/recurring-plans/:id',
  done,
  sends<RecurringPlanPayload | { status: 'active' | 'paused' | 'terminated' }>(),
)
export const deletePlan = remove('/recurring-plans/:id', done)
