import { createdId, get, jsonBody, list, noContent, post, put, queryParams, record, remove } from './endpoint'

/** A savings goal. Amounts are in the goal's currency, ratios are percentages. */
export interface Goal {
  id: string
  name: string
  target_amount: number
  target_currency: string
  target_date: string | null
  current_amount: number
  /** The amount still missing; negative if the target is exceeded. */
  remaining: number
  achieved: boolean
  progress: number
  days_left: number | null
}

/** An asset or a portfolio that counts towards a goal. */
export interface GoalLink {
  target_type: 'portfolio' | 'asset'
  target_id: string
}

export interface GoalMember {
  asset_id: string
  name: string
  /** Empty for custom assets. */
  code: string
  amount: number
  /** A percentage of the goal's target. */
  ratio?: number
  is_custom: boolean
  returns: {
    /** For custom assets, the interest. */
    daily_pnl: number | null
    daily_rate: number | null
    holding_pnl: number | null
    holding_rate: number | null
    cumulative_pnl: number | null
    annual_rate: number | null
    holding_enabled: boolean
  }
}

export interface GoalMemberGroup {
  portfolio_id: string
  portfolio_name: string
  count: number
  amount: number
  assets: GoalMember[]
}

/** The service may omit all fields except for `total_count`. */
export interface GoalReturns {
  daily_pnl?: number | null
  daily_rate?: number | null
  holding_pnl?: number | null
  holding_rate?: number | null
  cumulative_pnl?: number | null
  xirr?: number | null
  covered_count?: number
  total_count: number
}

export interface GoalDetail extends Goal {
  description: string
  /** The elapsed part of the time until the target date. */
  time_progress: number | null
  show_returns: boolean
  member_count: number
  links: GoalLink[]
  groups: GoalMemberGroup[]
  returns: GoalReturns | null
}

export interface NewGoal {
  name: string
  target_amount: number
  target_currency: string
  target_date?: string
}

interface GoalPayload extends NewGoal {
  description: string
  show_returns: boolean
  /** Removes the target date, as a missing `target_date` keeps it. */
  target_date_clear?: true
}

/** An asset that already counts towards another goal. */
export interface GoalConflict {
  target_id: string
  target_name: string
  other_goals: { name: string }[]
}

const newGoal = { target_currency: 'CNY', current_amount: 0, progress: 0, days_left: null }
export const getGoals = get('/goal-accounts/', list<Goal>(undefined, [newGoal]))
export const createGoal = post('/goal-accounts/', createdId, jsonBody<NewGoal>())
export const sortGoals = put(
  '/goal-accounts/sort',
  noContent,
  jsonBody<{ items: { id: string; sort_order: number }[] }>(),
)
export const getGoalConflicts = get(
  '/goal-accounts/conflicts',
  list<GoalConflict>(undefined, [{ other_goals: [] }]),
  queryParams<{ target_type: 'asset'; target_ids: string; goal_id?: string }>(),
)
const noReturns = {
  daily_pnl: null,
  daily_rate: null,
  holding_pnl: null,
  holding_rate: null,
  cumulative_pnl: null,
}
export const getGoal = get(
  '/goal-accounts/:id',
  record<GoalDetail>('id', {
    ...newGoal,
    description: '',
    time_progress: null,
    show_returns: false,
    links: [],
    groups: [{ assets: [{ returns: { ...noReturns, annual_rate: null, holding_enabled: true } }] }],
    returns: null,
  }),
)
export const updateGoal = put('/goal-accounts/:id', noContent, jsonBody<GoalPayload>())
export const deleteGoal = remove('/goal-accounts/:id', noContent)
/** Replaces all links of the goal. */
export const linkGoal = put('/goal-accounts/:id/links', noContent, jsonBody<{ links: GoalLink[] }>())
