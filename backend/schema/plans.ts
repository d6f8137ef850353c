import type {
  RecurringPlan,
  RecurringPlanType,
  RecurringPlanPayload,
  RecurringRecordStatus,
} from '../../src/api/plans'

/** A plan as it is kept. */
export type StoredPlan = Omit<RecurringPlan, 'executed_count' | 'portfolio_name' | 'exchange_rate'> & {
  /** The day of its last execution, so that a changed schedule doesn't run twice on one day. */
  last_date?: string
  /** Through Hong Kong Connect: the rate at which the CNY that were typed became the amounts in HKD. */
  confirmed_rate?: number
  /** Paid as its holding is, and not by a payer that was chosen for it alone. */
  follows_payer?: boolean
}

/** One execution as it is kept; it outlives its plan. Of an executed one the figures are those of its trade. */
export interface StoredExecution {
  id: string
  plan_id: string
  asset_id: string
  type: RecurringPlanType
  invest_mode: RecurringPlanPayload['invest_mode']
  scheduled_date: string
  status: RecurringRecordStatus
  amount: number | null
  quantity: number | null
  fee_mode: 'fixed' | 'percent'
  fee_value: number
  /** That the user typed, or that the market gave. */
  price: number | null
  linked_asset_id: string | null
  /** At which the amount was confirmed in CNY, where that was done for this one run. */
  exchange_rate?: number | null
  /** What its trade said before that was taken back. */
  booked?: {
    date?: string
    create_time?: string
    quantity: number
    amount: number
    fee: number
    /** Whether cash moved with it; missing in what was taken back before that was noted. */
    cash_link_mode?: 'cash' | 'none'
  }
  /** None where the user had recorded the trade already. */
  transaction_id: string | null
  failure_reason: string | null
  /** Goes with the trade. */
  remark: string
}
