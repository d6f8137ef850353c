import type { PolicyPayload, NewCashFlow } from '../../src/api/insurance'

/** A stored policy. Its paid periods and next due date are calculated from the payments. */
export interface StoredPolicy extends Omit<PolicyPayload, 'cash_value'> {
  id: string
  /** As typed by the user. */
  next_payment_date: string | null
  /** The surrender values with their dates, oldest first. The last one is the current value. */
  worth: DayWorth[]
  surrendered_on: string | null
  create_time: string
}

/** A payment to or from the insurer. */
export interface StoredPayment extends NewCashFlow {
  id: string
  policy_id: string
  /** Whether it paid a period after the due date that the user last typed. */
  settles: boolean
}

/** The value from a date on, in the asset's currency. */
export interface DayWorth {
  date: string
  value: number
}
