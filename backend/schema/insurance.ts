import type { PolicyPayload, NewCashFlow } from '../../src/api/insurance'

/** A policy as it is kept; how far its premiums are paid and when the next one is due follow from its payments. */
export interface StoredPolicy extends Omit<PolicyPayload, 'cash_value'> {
  id: string
  /** As the user last typed it. */
  next_payment_date: string | null
  /** What a surrender would have paid since each day, oldest first; the last one holds now. */
  worth: DayWorth[]
  surrendered_on: string | null
  create_time: string
}

/** Money that a policy took or gave. */
export interface StoredPayment extends NewCashFlow {
  id: string
  policy_id: string
  /** Whether it paid a period since the due day that the user last typed. */
  settles: boolean
}

/** What something is worth from a day on, in its own currency. */
export interface DayWorth {
  date: string
  value: number
}
