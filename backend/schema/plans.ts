import type {
  RecurringPlan,
  RecurringPlanType,
  RecurringPlanPayload,
  RecurringRecordStatus,
} from '../../src/api/plans'

export type StoredPlan = Omit<RecurringPlan, 'executed_count' | 'portfolio_name' | 'exchange_rate'> & {
  /** The date of the last execution, so that a changed schedule doesn't execute the plan twice on one day. */
  last_date?: string
  /** For Hong Kong Connect: the rate by which typed amounts in CNY were converted to HKD. */
  confirmed_rate?: number
  /** Uses the holding's payment account instead of one chosen for the plan. */
  follows_payer?: boolean
}

/** A stored execution, kept if its plan is deleted. If it was executed, the figures are those of its transaction. */
export interface StoredExecution {
  id: string
  plan_id: string
  asset_id: string
  type: RecurringPlanType
  invest_mode: RecurringPlanPayload['invest_mode']
  scheduled_date: string
  /** Missing in old data. */
  create_time?: string
  /** The plan's schedule at that time, e.g. 每月1号, as the user may change it before the price is published. */
  schedule?: string
  status: RecurringRecordStatus
  amount: number | null
  quantity: number | null
  fee_mode: 'fixed' | 'percent'
  fee_value: number
  /** Typed by the user, or the market price. */
  price: number | null
  linked_asset_id: string | null
  /** The rate to CNY, if the user confirmed the amount in CNY for this execution. */
  exchange_rate?: number | null
  /** If the execution was undone: the data of its deleted transaction, to record it again. */
  booked?: {
    date?: string
    create_time?: string
    quantity: number
    amount: number
    fee: number
    /** Whether the transaction changed a cash account; missing in old data. */
    cash_link_mode?: 'cash' | 'none'
  }
  /** Null if there is none, e.g. because the user had already recorded the trade. */
  transaction_id: string | null
  failure_reason: string | null
  /** The remark of the transaction. */
  remark: string
}
