import { get, jsonBody, list, noContent, post, put, queryParams, record, remove } from './endpoint'
import type { TagChoice, TagDetail } from './tags'

type Figure = number | null

export interface CurrencySummary {
  currency: string
  symbol: string
  /** In CNY. */
  amount: number
  original_amount: number
  asset_count: number
}

export interface AssetTypeSummary {
  /** "system" for assets with a market price; other values for custom assets. */
  type: string
  amount: number
  original_amount?: Figure
  original_currency?: string | null
  asset_count: number
  percent: number
}

/**
 * `holding_pnl` is the profit of the day, `position_pnl` that of the current units, `cumulative_pnl` the total
 * profit. Amounts are in CNY, those with `display_` in `display_currency`.
 */
export interface Portfolio {
  id: string
  name: string
  description?: string | null
  color?: string
  avatar_icon?: string | null
  avatar_text?: string | null
  goal_amount?: Figure
  goal_currency?: string
  goal_progress?: number
  goal_remaining?: Figure
  tags_detail?: TagDetail[]
  is_cleared?: boolean
  create_time?: string

  total_amount?: number
  display_currency?: string
  display_total_amount?: Figure
  secondary_currency?: string | null
  secondary_total_amount?: Figure
  total_count?: number
  updated_count?: number
  effective_date?: string
  system_effective_date?: string

  has_system_assets?: boolean
  has_mixed_assets?: boolean
  has_deposit_interest?: boolean
  deposit_interest_calculated?: boolean
  deposit_interest?: number
  display_deposit_interest?: Figure
  deposit_interest_date?: string

  holding_pnl?: Figure
  holding_pnl_original?: Figure
  original_currency?: string
  display_holding_pnl?: Figure
  holding_pnl_rate?: Figure
  position_pnl?: Figure
  position_pnl_original?: Figure
  position_pnl_currency?: string
  display_position_pnl?: Figure
  position_pnl_rate?: Figure
  /** X of Y holdings have a known cost. */
  position_coverage?: { X: number; Y: number }
  cumulative_pnl?: Figure
  cumulative_pnl_original?: Figure
  cumulative_pnl_currency?: string
  display_cumulative_pnl?: Figure
  cumulative_pnl_counts?: {
    calibrated: number
    estimated: number
    need_calibration: number
    total?: number
  }
  xirr?: number | string | null

  currency_summaries?: CurrencySummary[]
  asset_type_summaries?: AssetTypeSummary[]
}

/** The maximum length of `avatar_text` in visible characters. */
export const maxAvatarCharacters = 4

/** The fields of the portfolio form. `goal_clear` removes the goal. */
export interface PortfolioPayload {
  name?: string
  description?: string
  color?: string
  avatar_icon?: string | null
  avatar_text?: string | null
  goal_amount?: number | string | null
  goal_currency?: string
  goal_clear?: boolean
}

export type AssetSort = 'custom' | 'amount_desc' | 'amount_asc' | 'name_asc'

export type AssetCardView = 'standard' | 'compact'

export interface PortfolioDisplaySettings {
  asset_card_view: AssetCardView
  asset_sort: AssetSort
  enable_holding_days: boolean
  /** "AUTO" is the portfolio's own currency, "GLOBAL" the user's display currency. */
  display_currency: string
}

export interface NamedHolding {
  asset_id: string
  name: string
  code: string
}

export interface PortfolioXirrConfig {
  portfolio_id: string
  xirr_enabled: boolean
  xirr: number | null
  holding_asset_count: number
  enabled_asset_count: number
  unenabled_asset_count: number
  unenabled_assets: NamedHolding[]
  /** Holdings with incomplete transactions. While there are any, the portfolio has no annual return. */
  incomplete_assets: NamedHolding[]
}

export interface PriceRefreshSummary {
  success: boolean
  total_updated?: number
  updated_portfolios?: number
}

/** A portfolio's value at the end of a day. */
export interface PortfolioDay {
  date: string
  assetCount: number
  /** In CNY. */
  totalAmount: number
  display_currency?: string
  display_amount?: Figure
}

export interface PortfolioDayHolding {
  id: string
  assetName: string
  assetCode?: string
  isCustom?: boolean
  quantity?: Figure
  /** In CNY. */
  amount: number
  display_currency?: string
  display_amount?: Figure
}

/** The user's own order of portfolios, holdings or tags. */
export type Order = { id: string; order: number }[]

export const getPortfolios = get('/portfolios/', list<Portfolio>('items'))
export const createPortfolio = post('/portfolios/', record<Portfolio>('id'), jsonBody<PortfolioPayload>())
export const refreshAllPrices = post(
  '/portfolios/refresh-all',
  record<PriceRefreshSummary>('success'),
  jsonBody<Record<string, never>>(),
)
export const reorderPortfolios = post('/portfolios/reorder', noContent, jsonBody<{ order_list: Order }>())
export const getPortfolio = get('/portfolios/:id', record<Portfolio>('id'))
export const updatePortfolio = put('/portfolios/:id', noContent, jsonBody<PortfolioPayload>())
export const deletePortfolio = remove('/portfolios/:id', noContent)
export const setPortfolioTags = put('/portfolios/:id/tags', noContent, jsonBody<{ tagData: TagChoice[] }>())
export const getPortfolioDisplay = get(
  '/portfolios/:id/display-settings',
  record<Partial<PortfolioDisplaySettings>>(),
)
export const updatePortfolioDisplay = put(
  '/portfolios/:id/display-settings',
  noContent,
  jsonBody<Partial<PortfolioDisplaySettings>>(),
)
export const getPortfolioXirr = get('/portfolios/:id/xirr-config', record<Partial<PortfolioXirrConfig>>())
export const setPortfolioXirr = put('/portfolios/:id/xirr', noContent, jsonBody<{ enabled: boolean }>())
/** Newest day first. */
export const getPortfolioHistory = get(
  '/portfolios/:id/history',
  list<PortfolioDay>(undefined, [{ assetCount: 0 }]),
)
export const getPortfolioDay = get(
  '/portfolios/:id/history/details',
  list<PortfolioDayHolding>(),
  queryParams<{ date: string }>(),
)
