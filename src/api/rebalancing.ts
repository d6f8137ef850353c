import { get, jsonBody, list, noContent, post, put, queryParams, record, remove } from './endpoint'
import type { AssetScope } from './scope'

type Figure = number | null

/** One dimension by which a plan sorts what is owned: an attribute of every asset, or a tag type of the user's. */
export interface PlanLevel {
  source: 'system' | 'user'
  field: 'asset_category' | 'invest_market' | 'risk_level' | null
  tag_type_id: string | null
  name: string
}

/** "unset" while no category has a target. */
export type PlanHealthLevel = 'ok' | 'warning' | 'danger' | 'unset'

/** Shares are in percent of the plan's total, gaps in percentage points. */
export interface PlanNode {
  name: string
  display_name?: string
  /** Names the category within its plan. */
  path: string
  value: number
  display_value?: Figure
  ratio: number
  /** None for a category that nobody compares; 0 for one that should be empty. */
  target_ratio?: Figure
  gap?: Figure
  sort_order?: number
  children?: PlanNode[]
}

export interface RebalancePlan {
  id: string
  name: string
  as_of_date: string
  total_value: number
  display_total_value?: Figure
  display_currency?: string
  health: { level: PlanHealthLevel; label: string; max_deviation: Figure }
  /** The widest first, five at most. */
  hierarchy: PlanLevel[]
  scope: AssetScope
  tree: PlanNode[]
}

export type PlanTargets = Record<string, number>

export interface PlanTemplate {
  id: string
  name: string
  description: string
  hierarchy: PlanLevel[]
  targets: PlanTargets
  content: {
    tagline?: string
    background?: string
    suitable_for?: string
    review_hint?: string
    risk_note?: string
  }
}

export interface PlanNodeAsset {
  /** Cash has none. */
  asset_id?: string
  name: string
  code: string
  portfolio_name: string
  value: number
  display_value?: Figure
}

export interface NewRebalancePlan {
  name: string
  hierarchy: PlanLevel[]
  scope: AssetScope
  source: 'custom' | 'template'
  template_id: string | null
  targets?: PlanTargets
}

/** Targets are sent, and empty, only when the levels changed: none of the old ones fits any more. */
export type RebalancePlanChange = Pick<NewRebalancePlan, 'name' | 'hierarchy' | 'scope' | 'targets'>

export const getRebalancePlans = get('/rebalance/plans', list<Pick<RebalancePlan, 'id' | 'name'>>('plans'))
export const getRebalancePlan = get('/rebalance/plans/:id', record<RebalancePlan>('tree'))
export const createRebalancePlan = post(
  '/rebalance/plans',
  record<{ id?: string; plan?: { id?: string } }>(),
  jsonBody<NewRebalancePlan>(),
)
export const updateRebalancePlan = put('/rebalance/plans/:id', noContent, jsonBody<RebalancePlanChange>())
export const deleteRebalancePlan = remove('/rebalance/plans/:id', noContent)
export const savePlanTargets = put(
  '/rebalance/plans/:id/targets',
  noContent,
  jsonBody<{ targets: PlanTargets }>(),
)
export const getPlanNodeAssets = get(
  '/rebalance/plans/:id/assets',
  list<PlanNodeAsset>('assets'),
  queryParams<{ node_path: string }>(),
)
export const getPlanTemplates = get('/rebalance/templates', list<PlanTemplate>('templates'))
