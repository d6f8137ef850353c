import type { DividendMode } from './assets'
import { get, jsonBody, list, postQuery, queryParams, record } from './endpoint'
import type { AssetType, MarketCode } from './market'
import type { FeeDetail } from './trades'

/** An asset in the catalogue, i.e. with a market price. */
export interface SystemAsset {
  id: string
  name: string
  display_name?: string | null
  code: string
  display_code?: string | null
  type: AssetType
  /** "A股", "港股" or "美股". */
  market: string
  currency?: string
  /** "otc" for a fund that isn't traded on an exchange. */
  fund_form?: string | null
  exchange?: string | null
  is_exchange_traded?: boolean
  /** The fund exists both on and off the exchange, as two entries with the same code. */
  is_dual_form?: boolean
  is_hk_connect_target?: boolean
  invest_type?: string | null
}

/** The fields of a holding that pickers need. */
export interface SimpleAsset {
  id: string
  name: string
  alias?: string | null
  display_name?: string | null
  code?: string | null
  type?: AssetType | null
  market?: string | null
  portfolio_id: string
  portfolio_name?: string
  system_asset_id?: string | null
  is_custom?: boolean
  is_exchange_traded?: boolean
  is_hk_connect?: boolean
  original_currency?: string
  quantity?: number | null
  amount?: number | null
  dividend_mode?: DividendMode | null
  /** The asset that pays for purchases, and receives dividends and sales. */
  linked_asset_id?: string | null
}

interface NewHolding {
  portfolio_id: string
  system_asset_id: string
  name: string
  code: string
  type: AssetType
  is_custom: false
  is_exchange_traded?: boolean
  is_hk_connect?: boolean
  enable_cost_pnl?: boolean
  enable_cumulative_pnl?: boolean
  xirr_enabled?: boolean
  alias?: string
  linked_asset_id?: string
  cash_account_id?: string
  /** In CNY. */
  price?: number
  price_date?: string
  original_currency?: string
  exchange_rate?: number
}

/** A holding that starts with its first purchase. Prices and fee are in the quote currency. */
export interface FirstBuyPayload extends NewHolding {
  add_mode: 'transaction'
  first_tx_date: string
  first_tx_price: number
  first_tx_quantity: number
  first_tx_fee: number
  /** For trades through Hong Kong Connect, CNY per HKD; otherwise null. */
  first_tx_rate: number | null
  first_tx_fee_detail: FeeDetail | null
  subscription_fee_rate: number | null
}

/** A holding that starts with its current state, possibly without units. */
export interface SnapshotPayload extends NewHolding {
  amount?: number
  original_amount?: number
  quantity?: number
  original_price?: number
  original_cost_price?: number
  cost_price?: number
  cost_price_source?: 'manual'
  cost_price_date?: string
  cumulative_pnl_original?: number
  cumulative_pnl_date?: string
}

/** An asset that the user values by hand. */
export interface CustomAssetPayload {
  name: string
  description?: string
  portfolio_id: string
  is_custom: true
  interest_enabled?: boolean
  /** A fraction; a text has four decimals. */
  annual_rate?: number | string | null
  interest_days_basis?: number
  original_amount: number | string
  original_currency?: string
  exchange_rate?: number
  amount?: number | string
  quantity?: number | string
  type?: AssetType | null
  custom_asset_category?: string
  custom_invest_market?: string
  custom_risk_level?: string
  custom_asset_form?: string
  custom_start_date?: string | null
  custom_maturity_date?: string
  manual_holding_pnl_original?: number | string
  cumulative_pnl_original?: number | string
  cumulative_pnl_date?: string
}

export type AssetCreatePayload = FirstBuyPayload | SnapshotPayload | CustomAssetPayload

export interface MarketPriceRequest {
  asset_infos: { code: string; type: AssetType; market: MarketCode; is_exchange_traded: boolean }[]
  date: string
  force_refresh?: boolean
}

export interface MarketPriceEntry {
  /** In CNY. */
  price: number
  original_price: number | null
  date: string
  original_currency: string
  exchange_rate: number
}

/** The keys are "market:type:code:1" for assets traded on an exchange, with 0 at the end for others. */
export interface MarketPriceResponse {
  success: boolean
  data: Record<string, MarketPriceEntry>
}

export interface RecentNavDates {
  /** Newest first. */
  dates: string[]
  default_date?: string
}

export interface SnapshotPrice {
  has_price: boolean
  original_price: number | null
}

export interface InstrumentParams {
  code: string
  type?: string
  market: string
  is_exchange_traded?: boolean
}

export const searchInstruments = get(
  '/assets/system/list',
  list<SystemAsset>(),
  queryParams<{ keyword?: string; limit?: number }>(),
)
export const getSimpleAssets = get('/assets/simple', list<SimpleAsset>())
export const getMarketPrices = postQuery(
  '/assets/market-prices',
  record<MarketPriceResponse>('success'),
  jsonBody<MarketPriceRequest>(),
)
export const getInstrumentDates = get(
  '/assets/system-asset/recent-net-value-dates',
  record<RecentNavDates>('dates', { dates: [] }),
  queryParams<InstrumentParams & { count?: number }>(),
)
export const getInstrumentPrice = get(
  '/assets/system-asset/snapshot-price',
  record<SnapshotPrice>('has_price', { has_price: false }),
  queryParams<InstrumentParams & { price_date: string }>(),
)
