import type { LiabilityType, LiabilityTransactionType, RepaymentPlan } from '../../src/api/liabilities'

/** A stored debt. The outstanding amount is calculated from its `StoredMovement`s. */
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

/** The start of a debt, or a change of it. "close" has no amount: it pays off whatever is outstanding. */
export interface StoredMovement {
  id: string
  liability_id: string
  txn_type: LiabilityTransactionType
  amount: number
  interest_amount: number
  /**
   * Only for instalments of a repayment plan. Their interest is calculated from the outstanding amount, and isn't
   * stored.
   */
  annual_rate?: number | null
  txn_date: string
  create_time: string
  remark: string
  /** The id of the transaction in the asset that paid. */
  payment_id: string | null
  /** How a correction changed the principal, so that deleting it restores the former one. */
  principal?: { from: number; to: number }
}

export interface StoredRepaymentPlan extends Required<RepaymentPlan> {
  liability_id: string
  monthly_amount: number
  linked_asset_id: string | null
  /** The date of the next instalment. */
  next_date: string
}
