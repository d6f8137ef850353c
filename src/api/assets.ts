import type { AssetCreatePayload, CustomAssetPayload } from './catalogue'
import {
  createdId,
  get,
  jsonBody,
  list,
  noContent,
  patch,
  post,
  put,
  queryParams,
  record,
  remove,
} from './endpoint'
import type { AssetType, MarketCode } from './market'
import type { RecurringPlan } from './plans'
import type { Order } from './portfolios'
import type { TagChoice, TagDetail } from './tags'

/** How reliable a cost or a cumulative profit is. */
export type ProfitStatus =
  | 'calibrated'
  | 'estimated'
  | 'need_calibration'
  | 'pending'
  | 'running'
  | 'failed'
  | 'blocked'
  | 'manual'
  | 'none'

/** The values of an asset's attributes (category, market, risk level), in display order. */
export const assetClassNames = [
  '股票类',
  '债券类',
  '现金类',
  '混合类',
  '黄金类',
  '商品类',
  '房产类',
  '其他类',
] as const
export const investMarkets = ['A股', '港股', '美股', '欧洲', '亚太', '全球'] as const
export const riskLevels = ['低风险', '中低风险', '中风险', '中高风险', '高风险'] as const

export type DividendMode = 'cash' | 'reinvest'

type Figure = number | null

/**
 * One holding in one portfolio. Amounts are in CNY, those with `_original` in the asset's currency, those with
 * `display_` in the user's. Profit rates are percentages; `annual_rate` is a fraction.
 */
export interface Asset {
  id: string
  portfolio_id: string
  portfolio_name?: string
  name: string
  /** The user's own name for the holding. */
  alias?: string | null
  display_name?: string | null
  /** Empty for a custom asset. */
  code?: string | null
  asset_code?: string | null
  description?: string | null
  type?: AssetType | null
  /** Replaces the unit of the asset type. */
  unit?: string | null
  market?: MarketCode | (string & {}) | null
  exchange?: string | null
  is_custom?: boolean
  /** Traded through Hong Kong Connect: priced in HKD, paid and shown in CNY. */
  is_hk_connect?: boolean
  is_hk_connect_target?: boolean
  is_exchange_traded?: boolean
  is_dual_form?: boolean
  fund_form?: string | null
  system_asset_id?: string | null
  can_be_linked_asset?: boolean
  invest_type?: string | null
  custom_invest_type?: string | null
  sort_order?: number | null
  create_time?: string
  last_update?: string

  quantity?: Figure
  price?: Figure
  original_price?: Figure
  price_date?: string | null
  amount?: Figure
  original_amount?: Figure
  display_amount?: Figure
  display_currency?: string
  original_currency?: string
  exchange_rate?: Figure
  yield_per_10k?: Figure
  yield_7d?: Figure

  /** The profit of the latest day. */
  holding_pnl?: Figure
  holding_pnl_original?: Figure
  holding_pnl_rate?: Figure
  display_holding_pnl?: Figure
  effective_date?: string | null

  /** The profit of the units that are still held, in `position_currency`. */
  position_pnl?: Figure
  position_pnl_cny?: Figure
  position_pnl_rate?: Figure
  position_pnl_display?: Figure
  position_cost?: Figure
  position_currency?: string
  cost_price?: Figure
  original_cost_price?: Figure
  has_cost?: boolean
  cost_price_status?: ProfitStatus | null
  cost_price_date?: string | null
  cost_price_last_anchor_date?: string | null
  cost_price_last_anchor_value_original?: Figure
  /** The date of the last baseline with a quantity. Earlier sales aren't checked against the held quantity. */
  position_anchor_price_date?: string | null
  cumulative_cash_dividend?: Figure
  /** Cash dividends that a former version of the app stored as one total. The user can only delete them. */
  cumulative_cash_dividend_at_anchor?: Figure

  /** Includes sold units and dividends. */
  cumulative_pnl?: Figure
  cumulative_pnl_original?: Figure
  display_cumulative_pnl?: Figure
  cumulative_pnl_status?: ProfitStatus | null
  cumulative_pnl_last_anchor_date?: string | null
  cumulative_pnl_last_anchor_value?: Figure
  cumulative_pnl_last_anchor_value_original?: Figure

  /** Profits split into the parts caused by the price and by the exchange rate, in the display currency. */
  asset_pnl?: Figure
  fx_pnl?: Figure
  position_asset_pnl?: Figure
  position_fx_pnl?: Figure
  cumulative_asset_pnl?: Figure
  cumulative_fx_pnl?: Figure

  enable_cost_pnl?: boolean
  enable_cumulative_pnl?: boolean
  has_sell_tx?: boolean
  /** More was sold than was held at that time, so a purchase is missing. */
  is_oversold?: boolean
  xirr?: number | string | null
  xirr_enabled?: boolean
  first_tx_date?: string | null
  /** Only sent if the portfolio shows holding days. */
  holding_days?: number | null
  is_cleared?: boolean | null
  cleared_date?: string | null
  cleared_holding_days?: number | null

  manual_holding_pnl_original?: Figure
  manual_pnl_updated_at?: string | null
  interest_enabled?: boolean
  annual_rate?: Figure
  interest_days_basis?: number | null
  cumulative_interest_original?: Figure
  today_interest?: Figure
  custom_start_date?: string | null
  custom_maturity_date?: string | null
  custom_asset_form?: string | null

  /**
   * For each attribute, `custom_` is the value in effect: the user's (`_override`), or else the catalogue's
   * (`system_`).
   */
  custom_asset_category?: string | null
  system_asset_category?: string | null
  asset_category_override?: string | null
  asset_category_can_reset?: boolean
  custom_invest_market?: string | null
  system_invest_market?: string | null
  invest_market_override?: string | null
  invest_market_can_reset?: boolean
  custom_risk_level?: string | null
  system_risk_level?: string | null
  risk_level_override?: string | null
  risk_level_can_reset?: boolean

  dividend_mode?: DividendMode | null
  dividend_auto_record?: boolean
  /** In percent. */
  subscription_fee_rate?: Figure
  linked_asset_id?: string | null
  linked_asset_name?: string | null

  has_recurring_plan?: boolean
  recurring_plans?: RecurringPlan[]
  tags_detail?: TagDetail[]
  /** The percentage of the portfolio as a formatted text, if the backend sends one. */
  ratioStr?: string
}

export interface PriceRefreshResult {
  success: boolean
  updated?: boolean
  message?: string
  error?: string
  price?: Figure
  original_price?: Figure
  price_date?: string | null
  amount?: Figure
  original_amount?: Figure
  yield_per_10k?: Figure
  yield_7d?: Figure
}

export interface PrincipalChange {
  id: string
  change_date: string
  change_type: 'deposit' | 'withdraw' | 'adjust' | 'interest_capitalized' | (string & {})
  /** Negative for outflows. */
  amount: number
}

export interface PrincipalChanges {
  total: number
  current_principal: number | null
  items: PrincipalChange[]
}

export interface InterestDay {
  day: string
  principal: number
  annual_rate: number
  days_basis: number
  interest: number
}

export interface InterestMonth {
  label: string
  days: number
  interest: number
  items: InterestDay[]
}

export interface InterestDetail {
  total: number
  paid: number
  unpaid: number
  months: InterestMonth[]
}

export interface DividendPreference {
  /** Null deletes the preference. */
  dividend_mode?: DividendMode | null
  dividend_auto_record?: boolean
  linked_asset_id?: string | null
}

/**
 * Sets how dividends are paid for the holdings with a market price, of one portfolio or of all. "only_unset" skips
 * holdings for which the user has already chosen.
 */
export interface DividendPreferenceBatch {
  scope: 'account' | 'portfolio'
  portfolio_id?: string
  dividend_mode: DividendMode
  mode: 'only_unset' | 'overwrite'
  dividend_auto_record?: true
}

/** The figures that the user corrects, in the holding's currency. */
export interface AlignPayload {
  quantity?: number | string
  /** Only together with a quantity. */
  market_value?: number | string
  original_cost_price?: number | string
  cumulative_pnl_original?: number | string
}

/** The editable fields of a holding. For custom assets, all fields of the form. */
export type AssetChange = Partial<CustomAssetPayload> &
  Partial<
    Pick<
      Asset,
      | 'alias'
      | 'is_hk_connect'
      | 'enable_cost_pnl'
      | 'enable_cumulative_pnl'
      | 'xirr_enabled'
      | 'portfolio_id'
    >
  >

export interface MoveTarget {
  id: string
  name: string
  enabled: boolean
  reason: string
}

export const getAssets = get('/assets/', list<Asset>(), queryParams<{ portfolio_id?: string }>())
export const createAsset = post('/assets/', record<Asset>('id'), jsonBody<AssetCreatePayload>())
export const reorderAssets = post(
  '/assets/reorder',
  noContent,
  jsonBody<{ portfolio_id: string; orders: Order }>(),
)
export const getAsset = get('/assets/:id', record<Asset>('id'))
export const updateAsset = put('/assets/:id', noContent, jsonBody<AssetChange>())
/**
 * Saves profit figures that the user typed for a custom asset. `transaction_id` is the correction saved with them.
 */
export const updateManualProfit = patch(
  '/assets/:id',
  noContent,
  jsonBody<AssetChange & { transaction_id?: string }>(),
)
export const deleteAsset = remove('/assets/:id', noContent)
export const refreshAssetPrice = post('/assets/:id/refresh-price', record<PriceRefreshResult>('success'))
export const getAssetTags = get('/assets/:id/tags', list<string>())
export const setAssetTags = put('/assets/:id/tags', noContent, jsonBody<{ tagData: TagChoice[] }>())
export const setSubscriptionFeeRate = put(
  '/assets/:id/subscription-fee-rate',
  noContent,
  jsonBody<{ rate: number | null }>(),
)
export const setDividendPreference = put(
  '/assets/:id/dividend-preference',
  noContent,
  jsonBody<DividendPreference>(),
)
export const setDividendPreferences = post(
  '/assets/dividend-preference/batch',
  noContent,
  jsonBody<DividendPreferenceBatch>(),
)
export const getPrincipalChanges = get(
  '/assets/:id/principal-changes',
  record<PrincipalChanges>('items', { total: 0, items: [] }),
)
export const getInterestDetail = get(
  '/assets/:id/interest-detail',
  record<InterestDetail>('total', { total: 0, months: [{ items: [] }] }),
)
export const alignAsset = post('/assets/:id/align', createdId, jsonBody<AlignPayload>())
export const getMoveTargets = get(
  '/assets/:id/move-targets',
  list<MoveTarget>(undefined, [{ enabled: false }]),
)
export const moveAsset = post('/assets/:id/move', noContent, jsonBody<{ target_portfolio_id: string }>())
