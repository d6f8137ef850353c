import type { LiabilityType, LiabilityTransactionType, RepaymentPlan } from '../../src/api/liabilities'

/** A loan or debt as it is kept; what is owed follows from its movements. */
export interface StoredLiability {
  id: string
  name: string
  liability_type: LiabilityType
  principal: number
  original_currency: string
  annual_rate: number | null
  start_date: string
  end_date: string | null
  repayment_day: number | null
  advance_days: number
  description: string
  create_time: string
}

/** A movement as it is kept. The amount of a settlement is whatever was still owed. */
export interface StoredMovement {
  id: string
  liability_id: string
  txn_type: LiabilityTransactionType
  amount: number
  interest_amount: number
  /** Of an instalment by plan: its interest follows from what was owed before it, and isn't noted. */
  annual_rate?: number | null
  txn_date: string
  create_time: string
  remark: string
  /** The half of the payment in the books of the asset that paid. */
  payment_id: string | null
  /** What a correction made of the principal: taking it out takes that back, too. */
  principal?: { from: number; to: number }
}

export interface StoredRepaymentPlan extends Required<RepaymentPlan> {
  liability_id: string
  monthly_amount: number
  linked_asset_id: string | null
  /** The next instalment. */
  next_date: string
}
