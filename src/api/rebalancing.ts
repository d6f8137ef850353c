import { get, jsonBody, list, noContent, post, put, queryParams, record, remove } from './endpoint'
import type { AssetScope } from './scope'

type Figure = number | null

/** A level of a plan's categories: a standard attribute of assets, or a tag type of the user. */
export interface PlanLevel {
  source: 'system' | 'user'
  field: 'asset_category' | 'invest_market' | 'risk_level' | null
  tag_type_id: string | null
  name: string
}

/** "unset" if no category has a target. */
export type PlanHealthLevel = 'ok' | 'warning' | 'danger' | 'unset'

/** Ratios are percentages of the plan's total, gaps are percentage points. */
export interface PlanNode {
  name: string
  display_name?: string
  /** Identifies the category within its plan. */
  path: string
  value: number
  display_value?: Figure
  ratio: number
  /** Null for a category without a target; 0 for one that should be empty. */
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
  /** From the top level down, at most five. */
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
  /** Missing for cash. */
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

/** `targets` is sent (empty) only if the levels changed, as the old targets don't fit them. */
export type RebalancePlanChange = Pick<NewRebalancePlan, 'name' | 'hierarchy' | 'scope' | 'targets'>

export const getRebalancePlans = get('/rebalance/plans', list<Pick<RebalancePlan, 'id' | 'name'>>('plans'))
export const getRebalancePlan = get('/rebalance/plans/:id', record<RebalancePlan>('tree', { tree: [] }))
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
export const getPlanTemplates = get(
  '/rebalance/templates',
  list<PlanTemplate>('templates', [{ targets: {}, content: {} }]),
)
