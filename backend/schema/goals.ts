import type { GoalLink } from '../../src/api/goals'

/** A stored savings goal. Its progress is calculated from the linked assets. */
export interface StoredGoal {
  id: string
  name: string
  description: string
  target_amount: number
  target_currency: string
  target_date: string | null
  show_returns: boolean
  links: GoalLink[]
  /** The day on which the user added the goal. The progress in time is measured from this day to the target date. */
  start_date: string
  sort_order?: number
}
