import type { PolicyPayload, NewCashFlow } from '../../src/records/insurance'

/** A policy as it is kept; how far its premiums are paid follows from its payments. */
export interface StoredPolicy extends Omit<PolicyPayload, 'cash_value'> {
  id: string
  /** What a surrender would have paid since each day, oldest first; the last one holds now. */
  worth: DayWorth[]
  surrendered_on: string | null
  create_time: string
}

/** Money that a policy took or gave. */
export interface StoredPayment extends NewCashFlow {
  id: string
  policy_id: string
  /** The due day that this premium settled, and the one that followed: what deleting it takes back. */
  moved: { from: string; to: string | null } | null
}

/** What something is worth from a day on, in its own currency. */
export interface DayWorth {
  date: string
  value: number
}
