import type { TimeRange } from './charts'
import { createdId, get, jsonBody, list, noContent, post, put, queryParams, record, remove } from './endpoint'

/** How far an index moved over each window, in percent; null where nothing tells it. */
export type IndexPerformance = Partial<Record<IndexWindow, number | null>>
export type IndexWindow = 'week_1' | 'month_1' | 'month_6' | 'year_1'

/** An index that the user's holdings track now or tracked before. */
export interface IndexOverviewItem {
  /** With the suffix of its exchange. */
  index_code: string
  index_name: string
  index_short_name: string
  display_currency: string
  /** On the main list: not hidden, and either held or forced. */
  visible: boolean
  is_hidden: boolean
  force_show: boolean
  has_position: boolean
  current_point: number | null
  performance: IndexPerformance | null
  total_market_value: number | null
  display_total_market_value: number | null
  asset_count: number
  has_quote_data: boolean
}

export interface IndexOverview {
  /** In the user's order, else the largest holding first. */
  indexes: IndexOverviewItem[]
  empty_reason: 'no_asset' | 'no_matched_index' | null
  supported_index_count: number
}

/** Only what changes. */
export interface IndexPreference {
  is_hidden?: boolean
  force_show?: boolean
}

export interface IndexVisibility {
  is_hidden: boolean
}

export interface IndexQuote {
  date: string
  close: number
}

/** A buy or sell of a holding that counts for an index. */
export interface IndexTrade {
  date: string
  /** Of the level, where it isn't that of the trade's own day. */
  point_date?: string
  direction: 'buy' | 'sell'
  point: number | null
  asset_id: string
  asset_name: string
  code: string
  portfolio_name: string
  amount: number
  display_amount: number
}

export type CostExcludedReason = 'no_buy' | 'net_sell' | 'point_missing' | 'cleared'

/** A holding that counts for an index. */
export interface IndexMember {
  asset_id: string
  asset_name: string
  code: string
  portfolio_name: string
  market_value: number | null
  display_market_value: number | null
  /** Its trades are part of the cost point. */
  cost_included: boolean
  cost_excluded_reason: CostExcludedReason | null
  recorded_net_buy: number | null
  display_recorded_net_buy: number | null
  tx_count: number
}

export interface IndexProfitItem {
  asset_id: string
  cumulative_pnl: number | null
  display_cumulative_pnl: number | null
  enabled_cumulative: boolean
  /** It is part of the total. */
  included_cumulative: boolean
}

export interface IndexProfits {
  cumulative_pnl_total: number | null
  display_cumulative_pnl_total: number | null
  holding_pnl_total: number | null
  display_holding_pnl_total: number | null
  daily_pnl_total: number | null
  display_daily_pnl_total: number | null
  items: IndexProfitItem[]
}

/** One index as the user holds it. Plain money is in CNY, `display_` in the user's currency. */
export interface IndexAnalysis {
  index_code: string
  index_name: string
  index_short_name: string
  plan_id: string
  display_currency: string
  visibility: IndexVisibility
  /** Within the range that was asked for, oldest first. */
  quotes: IndexQuote[]
  /** The newest level, and its day. */
  current_point: number | null
  as_of_date: string
  /** The average level of all that was bought, less what was sold. */
  cost_point: number | null
  deviation_pct: number | null
  has_position: boolean
  cleared: boolean
  cost_candidate_count: number
  cost_included_count: number
  /** Trades from days without a level. */
  skipped_count: number
  range_performance: number | null
  performance: IndexPerformance | null
  total_market_value: number | null
  display_total_market_value: number | null
  net_invest: number | null
  display_net_invest: number | null
  pnl_summary: IndexProfits | null
  assets: IndexMember[]
  /** Oldest first. */
  timeline: IndexTrade[]
}

export interface SupportedIndex {
  code: string
  name: string
  short_name: string
  current_point: number | null
  as_of_date: string
}

/** One of the user's assets as it may count for an index. */
export interface IndexCandidate {
  asset_id: string
  asset_name: string
  code: string
  portfolio_name: string
  /** "suggested_not_included": its fund tracks the index, but the user took it out. */
  status: 'included' | 'suggested_not_included' | 'other'
  member_source: string
  /** The index for which it counts now. */
  bound_index_code: string
  bound_index_name: string
  has_buy: boolean
  possibly_incomplete: boolean
}

/** An index that was added by hand, with its assets. */
export interface IndexPlan {
  id: string
  index_code: string
}

export const getIndexOverview = get('/index-analysis/overview', record<IndexOverview>())
export const getIndexAnalysis = get(
  '/index-analysis/:code',
  record<IndexAnalysis>(),
  queryParams<{ range?: TimeRange }>(),
)
export const updateIndexPreference = put(
  '/index-analysis/:code/preference',
  record<IndexVisibility>('is_hidden'),
  jsonBody<IndexPreference>(),
)
/** All that counts for the index from now on. */
export const updateIndexMembers = put(
  '/index-analysis/:code/members',
  noContent,
  jsonBody<{ asset_ids: string[] }>(),
)
/** Without codes the largest holding comes first again. */
export const reorderIndexes = post(
  '/index-analysis/reorder',
  noContent,
  jsonBody<{ index_codes: string[] }>(),
)
/** Only what is known to track the index counts for it again. */
export const resetIndexMembers = remove('/index-analysis/:code/overrides', noContent)

export const getSupportedIndexes = get('/index-cost/meta', record<{ indexes: SupportedIndex[] }>())
export const getIndexCandidates = get(
  '/index-cost/assets/candidates',
  list<IndexCandidate>(),
  queryParams<{ index_code: string }>(),
)
export const getIndexPlans = get('/index-cost/', list<IndexPlan>())
export const createIndexPlan = post(
  '/index-cost/',
  createdId,
  jsonBody<{ index_code: string; asset_ids: string[] }>(),
)
export const getIndexPlan = get(
  '/index-cost/:id',
  record<IndexAnalysis>(),
  queryParams<{ range?: TimeRange }>(),
)
export const deleteIndexPlan = remove('/index-cost/:id', noContent)
