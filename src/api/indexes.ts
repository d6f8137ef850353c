import type { TimeRange } from './charts'
import { createdId, get, jsonBody, list, noContent, post, put, queryParams, record, remove } from './endpoint'

/** The change of an index in each period, in percent; null if unknown. */
export type IndexPerformance = Partial<Record<IndexWindow, number | null>>
export type IndexWindow = 'week_1' | 'month_1' | 'month_6' | 'year_1'

/** An index that the user's holdings track or tracked. */
export interface IndexOverviewItem {
  /** Including the suffix of the exchange. */
  index_code: string
  index_name: string
  index_short_name: string
  display_currency: string
  /** Shown on the main list: not hidden, and either held or always shown. */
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
  /** In the user's order, or else the largest holding first. */
  indexes: IndexOverviewItem[]
  empty_reason: 'no_asset' | 'no_matched_index' | null
  supported_index_count: number
}

/** Only the changed fields. */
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

/** A purchase or sale of a holding that tracks an index. */
export interface IndexTrade {
  date: string
  /** The date of the index level, if there was none on the day of the trade. */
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

/** A holding that tracks an index. */
export interface IndexMember {
  asset_id: string
  asset_name: string
  code: string
  portfolio_name: string
  market_value: number | null
  display_market_value: number | null
  /** Whether the holding's trades are included in the average index level of purchases. */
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
  /** Whether the holding's profit is included in the total. */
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

/** The user's investment in one index. Amounts are in CNY, those with `display_` in the user's currency. */
export interface IndexAnalysis {
  index_code: string
  index_name: string
  index_short_name: string
  plan_id: string
  display_currency: string
  visibility: IndexVisibility
  /** The requested period, oldest first. */
  quotes: IndexQuote[]
  /** The latest level and its date. */
  current_point: number | null
  as_of_date: string
  /** The average index level of the user's purchases. Profitable sales reduce it. */
  cost_point: number | null
  deviation_pct: number | null
  has_position: boolean
  cleared: boolean
  cost_candidate_count: number
  cost_included_count: number
  /** The number of trades on days without an index level. */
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

/** An asset that the user can assign to an index. */
export interface IndexCandidate {
  asset_id: string
  asset_name: string
  code: string
  portfolio_name: string
  /** "suggested_not_included": the fund tracks the index, but the user removed it. */
  status: 'included' | 'suggested_not_included' | 'other'
  member_source: string
  /** The index to which the asset is assigned now. */
  bound_index_code: string
  bound_index_name: string
  has_buy: boolean
  possibly_incomplete: boolean
}

/** An index that the user added. Each holding stores to which index it belongs. */
export interface IndexPlan {
  id: string
  index_code: string
}

const analysisRecord = record<IndexAnalysis>(undefined, {
  display_currency: 'CNY',
  pnl_summary: { items: [] },
})

export const getIndexOverview = get('/index-analysis/overview', record<IndexOverview>())
export const getIndexAnalysis = get(
  '/index-analysis/:code',
  analysisRecord,
  queryParams<{ range?: TimeRange }>(),
)
export const updateIndexPreference = put(
  '/index-analysis/:code/preference',
  record<IndexVisibility>('is_hidden'),
  jsonBody<IndexPreference>(),
)
/** Replaces the assets of the index. */
export const updateIndexMembers = put(
  '/index-analysis/:code/members',
  noContent,
  jsonBody<{ asset_ids: string[] }>(),
)
/** Without codes, restores the default order: the largest holding first. */
export const reorderIndexes = post(
  '/index-analysis/reorder',
  noContent,
  jsonBody<{ index_codes: string[] }>(),
)
/** Restores the default assets: those known to track the index. */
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
export const getIndexPlan = get('/index-cost/:id', analysisRecord, queryParams<{ range?: TimeRange }>())
export const deleteIndexPlan = remove('/index-cost/:id', noContent)
