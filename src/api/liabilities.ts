import {
  createdId,
  get,
  jsonBody,
  list,
  noContent,
  nullable,
  patch,
  post,
  queryParams,
  record,
  remove,
} from './endpoint'

export type LiabilityType =
  'mortgage' | 'car_loan' | 'credit_card' | 'consumer_loan' | 'personal_loan' | 'other'

/** A debt. Amounts are in its currency. */
export interface Liability {
  id: string
  name: string
  liability_type: LiabilityType
  /** A closed debt is paid off: it isn't part of any total, and repayments can't be added. */
  status: 'active' | 'closed'
  principal: number
  outstanding_amount: number
  original_currency: string
  cny_amount: number
  display_currency: string
  display_outstanding_amount: number
  /** A fraction, e.g. 0.04. */
  annual_rate?: number | null
  start_date: string
  end_date?: string | null
  /** The day of the month; null without a reminder. */
  repayment_day?: number | null
  /** How many days in advance to send a reminder; -1 for none. */
  advance_days: number
  description?: string
  portfolio_id: string
}

export type LiabilityTransactionType = 'init' | 'repayment' | 'adjust' | 'close'

export interface LiabilityTransaction {
  id: string
  txn_type: LiabilityTransactionType
  /** For a repayment, the amount including interest; for a correction, the change. */
  amount: number
  interest_amount?: number | null
  /** If missing, the debt's. */
  original_currency?: string
  outstanding_after: number
  txn_date: string
  create_time: string
  remark?: string
  /** How a correction changed the principal. */
  principal?: { from: number; to: number }
  linked_counterpart: { asset_id: string; asset_name: string } | null
}

/** Missing fields stay unchanged. To clear the rate, the end date or the remark, send null or an empty text. */
export interface LiabilityPayload {
  name: string
  liability_type: LiabilityType
  repayment_day: number | null
  advance_days: number
  /** A fraction, e.g. "0.04". */
  annual_rate?: string | null
  end_date?: string | null
  description?: string
}

export interface NewLiability extends LiabilityPayload {
  principal: string
  start_date: string
  original_currency: string
  exchange_rate: 1
  outstanding_amount?: string
}

export interface RepaymentPayload {
  amount: number
  txn_date: string
  interest_amount?: number
  remark?: string
  linked_asset_id?: string
}

export interface AdjustPayload {
  new_outstanding: number
  new_principal?: number
  remark?: string
}

export interface RepaymentPlanPayload {
  plan_mode: 'fixed' | 'manual'
  day_of_month: number
  monthly_amount?: number
  linked_asset_id?: string | null
  remark?: string
  start_date?: string
}

export interface RepaymentPlan extends RepaymentPlanPayload {
  id: string
  status: 'active' | 'paused' | 'completed' | 'cancelled'
  start_date: string
}

/** The debts on the home page. */
export interface LiabilitySummary {
  used_liability: boolean
  has_active: boolean
  total_outstanding: number
  active_count: number
  top_items: {
    id: string
    name: string
    principal: number
    outstanding: number
    cny_amount: number
    display_outstanding: number | null
  }[]
  next_monthly_amount: number | null
  display_currency: string
  display_total_outstanding: number | null
  display_next_monthly_amount: number | null
}

export interface NetWorthPoint {
  date: string
  assets: number
  /** In `liability_display_currency`. */
  liabilities: number
  net_worth: number
  display_assets?: number | null
  display_liabilities?: number | null
  display_net_worth?: number | null
}

export interface BalanceSheet {
  total_assets: number
  total_liability: number
  net_worth: number
  /** In percent. */
  debt_ratio: number | null
  liability_structure: {
    type: LiabilityType
    cny_amount: number
    original_currency?: string
    original_amount?: number | null
    display_amount?: number | null
  }[]
  trends: Partial<Record<'30d' | '90d' | '365d', NetWorthPoint[]>>
  display_currency: string
  display_total_assets?: number | null
  display_total_liability?: number | null
  display_net_worth?: number | null
  /**
   * The value of assets that aren't part of total assets, e.g. a home. Its mortgage is part of total debts
   * nevertheless.
   */
  display_uncounted?: number
  liability_display_currency: string
}

const liabilityDefaults = { original_currency: 'CNY' }
export const getLiabilities = get('/liabilities/', list<Liability>(undefined, [liabilityDefaults]))
export const getLiabilitySummary = get(
  '/liabilities/summary',
  record<LiabilitySummary>('used_liability', {
    used_liability: false,
    has_active: false,
    total_outstanding: 0,
    active_count: 0,
    top_items: [],
  }),
)
export const getLiability = get('/liabilities/:id', record<Liability>('id', liabilityDefaults))
export const createLiability = post('/liabilities/', createdId, jsonBody<NewLiability>())
export const updateLiability = patch('/liabilities/:id', noContent, jsonBody<LiabilityPayload>())
export const deleteLiability = remove('/liabilities/:id', noContent)
export const closeLiability = post('/liabilities/:id/close', noContent, jsonBody<object>())
export const adjustLiability = post('/liabilities/:id/adjust', createdId, jsonBody<AdjustPayload>())

export const getLiabilityTransactions = get(
  '/liabilities/:id/transactions',
  list<LiabilityTransaction>(undefined, [{ amount: 0 }]),
)
export const createLiabilityTransaction = post(
  '/liabilities/:id/transactions',
  createdId,
  jsonBody<RepaymentPayload>(),
)
export const updateLiabilityTransaction = patch(
  '/liability-transactions/:id',
  noContent,
  jsonBody<{ amount: number; txn_date: string; remark: string }>(),
)
export const deleteLiabilityTransaction = remove('/liability-transactions/:id', noContent)

export const getRepaymentPlan = get(
  '/liabilities/:id/repayment-plan',
  nullable(record<RepaymentPlan>('id', { plan_mode: 'fixed', day_of_month: 1 })),
)
export const createRepaymentPlan = post(
  '/liabilities/:id/repayment-plan',
  createdId,
  jsonBody<RepaymentPlanPayload>(),
)
export const updateRepaymentPlan = patch(
  '/liability-repayment-plans/:id',
  noContent,
  jsonBody<RepaymentPlanPayload>(),
)
export const pauseRepaymentPlan = post('/liability-repayment-plans/:id/pause', noContent)
export const resumeRepaymentPlan = post('/liability-repayment-plans/:id/resume', noContent)
export const deleteRepaymentPlan = remove('/liability-repayment-plans/:id', noContent)

export const getBalanceSheet = get(
  '/analysis/balance-sheet-overview',
  record<BalanceSheet>('total_assets', {
    total_assets: 0,
    total_liability: 0,
    net_worth: 0,
    liability_structure: [],
    trends: {},
  }),
  queryParams<{ days: number }>(),
)
