import { createdId, get, jsonBody, list, noContent, post, put, queryParams, record, remove } from './endpoint'

export type RecurringPlanType = 'buy' | 'sell' | 'deposit' | 'withdraw'
export type RecurringFrequency = 'daily' | 'weekly' | 'biweekly' | 'monthly'
export type RecurringPlanStatus = 'active' | 'paused' | 'completed' | 'terminated' | 'pending_execution'

/** Amounts and fixed fees are in the asset's currency. */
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
  /** Only for daily plans. */
  execution_day_type?: 'trading_day' | 'calendar_day'
  /** 1 is Monday. */
  day_of_week?: number | null
  day_of_month?: number | null
  skip_non_trading_day?: number
  remark?: string | null
  portfolio_id: string
  /**
   * Without it, the holding's payment account is used. Null clears that account, if there is one: the stored plan then
   * has an empty text.
   */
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
  /** Determines the unit of the quantity. */
  asset_type?: string | null
  is_custom?: boolean
  portfolio_name?: string
  is_hk_connect?: boolean
  /** CNY per unit of the asset's currency. */
  exchange_rate?: number | null
}

export type RecurringRecordStatus = 'executed' | 'pending' | 'failed' | 'skipped' | 'revoked'

/** One execution of a plan. Amounts are in the asset's currency, and missing until the price is published. */
export interface RecurringRecord {
  id: string
  plan_id?: string
  type: RecurringPlanType | (string & {})
  status?: RecurringRecordStatus | (string & {})
  invest_mode?: RecurringPlanPayload['invest_mode']
  scheduled_date?: string
  /** The date of the transaction. */
  date?: string
  amount?: number | null
  original_amount?: number | null
  quantity?: number | null
  price?: number | null
  fee_mode?: 'fixed' | 'percent'
  fee_value?: number | null
  is_hk_connect?: boolean
  exchange_rate?: number | null
  original_currency?: string
  transaction_id?: string | null
  asset_id?: string
  asset_name?: string
  asset_code?: string
  asset_type?: string | null
  portfolio_name?: string
  /** Why the execution failed, was undone or was changed. */
  failure_reason?: string | null
  can_unrevoke?: boolean
}

/** `plan_info` is present if only the executions of one plan were requested. */
export interface RecurringRecordPage {
  items: RecurringRecord[]
  total: number
  plan_info?: { asset_id: string; asset_name: string; asset_code: string; portfolio_name: string }
}

export interface RecordParams {
  status?: string
  type?: string
  skip?: number
  limit?: number
  portfolio_id?: string
}

/**
 * Executes a plan again for one date. Needs a quantity if the execution has one, otherwise an amount. Without a fee,
 * the plan's fee applies.
 */
export interface Rerun {
  date: string
  amount?: number
  quantity?: number
  fee: number | null
  /** Null: the market price. */
  price: number | null
}

export interface PlanDate {
  next_execute_date: string | null
}

/** The parameters for calculating a plan's next date. */
export interface PlanDateParams {
  frequency: RecurringFrequency
  start_date: string
  execution_day_type?: 'trading_day' | 'calendar_day'
  skip_non_trading_day?: number
  day_of_week?: number
  day_of_month?: number
  plan_id?: string
  asset_id?: string
}

export const getPlans = get(
  '/recurring-plans/',
  list<RecurringPlan>('items'),
  queryParams<{ asset_id?: string }>(),
)
export const createPlan = post(
  '/recurring-plans/',
  createdId,
  jsonBody<RecurringPlanPayload, { asset_id: string }>(),
)
export const previewPlanDate = get(
  '/recurring-plans/preview-dates',
  record<PlanDate>('next_execute_date'),
  queryParams<PlanDateParams>(),
)
export const previewResume = get('/recurring-plans/:id/preview-resume', record<PlanDate>('next_execute_date'))
export const updatePlan = put(
  '/recurring-plans/:id',
  noContent,
  jsonBody<RecurringPlanPayload | { status: 'active' | 'paused' | 'terminated' }>(),
)
export const deletePlan = remove('/recurring-plans/:id', noContent)

export const getAccountPlans = get(
  '/recurring-plans/account-plans',
  record<{ items: RecurringPlan[]; total: number }>('items', { items: [] }),
  queryParams<Omit<RecordParams, 'portfolio_id'>>(),
)
export const getAccountPlanRecords = get(
  '/recurring-plans/account-records',
  record<RecurringRecordPage>('items', { items: [] }),
  queryParams<RecordParams>(),
)
export const getPlanRecords = get(
  '/recurring-plans/records',
  record<RecurringRecordPage>('items', { items: [] }),
  queryParams<RecordParams & { plan_id?: string; transaction_id?: string; asset_id?: string }>(),
)
export const correctPlanRecord = post(
  '/recurring-plans/records/:id/edit',
  noContent,
  jsonBody<{ remark: string; amount?: number; quantity?: number }>(),
)
export const revokePlanRecord = post(
  '/recurring-plans/records/:id/revoke',
  noContent,
  jsonBody<{ reason: string; remark: string }>(),
)
export const restorePlanRecord = post(
  '/recurring-plans/records/:id/unrevoke',
  record<{ skipped_create?: boolean }>(),
)
export const getPlanRecordPrice = get(
  '/recurring-plans/records/:id/history-price',
  record<{ price: number | null }>('price'),
  queryParams<{ date: string }>(),
)
export const rerunPlanRecord = post(
  '/recurring-plans/records/:id/reexecute',
  record<{ record: RecurringRecord }>('record'),
  jsonBody<Rerun>(),
)
