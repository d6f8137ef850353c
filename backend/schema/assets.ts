import type { DividendMode } from '../../src/api/assets'
import type { CashLinkMode } from '../../src/api/cash'
import type { TagChoice } from '../../src/api/tags'
import type { Entry } from './trades'

interface InterestTerm {
  until: string
  annual_rate: number
  interest_days_basis: number
}

/** A stored holding: only what the user entered. All figures are calculated from its entries. */
export interface Holding {
  id: string
  portfolio_id: string
  /** Null for custom assets. */
  system_asset_id: string | null
  name: string
  alias: string
  description: string
  type: string | null
  original_currency: string
  is_hk_connect: boolean
  sort_order: number | null
  create_time: string

  enable_cost_pnl: boolean
  enable_cumulative_pnl: boolean
  xirr_enabled: boolean
  subscription_fee_rate: number | null
  dividend_mode: DividendMode | null
  dividend_auto_record: boolean
  /** Automatic booking ignores dividends paid up to this date. */
  dividends_settled_until?: string
  /** Automatic dividends that were deleted because no units were held then. */
  deleted_dividends?: Entry[]
  linked_asset_id: string | null
  cash_link_mode: Exclude<CashLinkMode, 'asset'>
  tags: TagChoice[]

  /** The user's values; empty if the catalogue's apply. */
  custom_asset_category: string
  custom_invest_market: string
  custom_risk_level: string
  custom_asset_form: string

  interest_enabled: boolean
  annual_rate: number | null
  interest_days_basis: number
  custom_start_date: string
  custom_maturity_date: string
  /** The interest of the terms before each renewal, oldest first. `until` is their maturity date. */
  former_terms?: InterestTerm[]
  manual_holding_pnl_original: number | null
  manual_cumulative_pnl_original: number | null
  /** When the user entered the position profit. */
  manual_pnl_updated_at: string | null
  manual_cumulative_updated_at?: string

  /** The index to which the user assigned the holding; "" for none. If missing, the index that the fund tracks. */
  index_code?: string
  /** When the user confirmed that the transactions are complete. */
  flows_confirmed_at?: string
  /** When the holding's transactions last changed, in ms. */
  changed_at?: number
}
