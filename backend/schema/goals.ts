import type { GoalLink } from '../../src/api/goals'

/** A savings goal as it is kept; how far it has come follows from what it counts. */
export interface StoredGoal {
  id: string
  name: string
  description: string
  target_amount: number
  target_currency: string
  target_date: string | null
  show_returns: boolean
  links: GoalLink[]
  /** The day from which its time runs. */
  start_date: string
  sort_order?: number
}
