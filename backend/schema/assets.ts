import type { DividendMode } from '../../src/api/assets'
import type { CashLinkMode } from '../../src/api/cash'
import type { TagChoice } from '../../src/api/tags'

/** A holding as it is kept: what the user said about it. Every figure follows from its entries. */
export interface Holding {
  id: string
  portfolio_id: string
  /** None for an asset that the user values by hand. */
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
  /** Dividends paid up to this day are none of automatic booking's business any more. */
  dividends_settled_until?: string
  linked_asset_id: string | null
  cash_link_mode: Exclude<CashLinkMode, 'asset'>
  tags: TagChoice[]

  /** The user's own values; empty where the catalogue's hold. */
  custom_asset_category: string
  custom_invest_market: string
  custom_risk_level: string
  custom_asset_form: string

  interest_enabled: boolean
  annual_rate: number | null
  interest_days_basis: number
  custom_start_date: string
  custom_maturity_date: string
  manual_holding_pnl_original: number | null
  manual_cumulative_pnl_original: number | null
  manual_pnl_updated_at: string | null

  /** The index for which the user wants it to count, "" for none; without it the one that its fund tracks. */
  index_code?: string
  /** When the user said that its transactions are complete. */
  flows_confirmed_at?: string
  /** When its trades last changed, in ms: its profit counts as being worked out for a few seconds. */
  changed_at?: number
}
