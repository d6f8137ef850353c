import type { PolicyPayload, NewCashFlow } from '../../src/api/insurance'

/** A stored policy. Its paid periods and next due date are calculated from the payments. */
export interface StoredPolicy extends Omit<PolicyPayload, 'cash_value'> {
  id: string
  /** The due date that the user last typed. The next one depends on the premiums paid since. */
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
  /**
   * Whether this is a premium for the due date in `next_payment_date` or a later one. Such premiums move the next due
   * date on.
   */
  settles: boolean
}

/** The value of a policy or another asset from `date` on, in its currency. */
export interface DayWorth {
  date: string
  value: number
}
