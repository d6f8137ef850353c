import { get, jsonBody, noContent, patch, post, put, record, remove } from './endpoint'
import type { AssetType } from './market'

type Figure = number | string | null

/**
 * A holding on one day with a price. Amounts are in CNY, those with `_original` in the asset's currency; rates are
 * percentages.
 */
export interface HistoryDay {
  date: string
  /** The day of `price`; earlier than `date` if there was no new price. */
  price_date?: string | null
  quantity?: Figure
  price?: Figure
  price_cny?: Figure
  cost_amount?: Figure
  cost_amount_original?: Figure
  daily_pnl?: Figure
  daily_pnl_original?: Figure
  daily_return?: Figure
  /** The profit of the units held at the end of the day; called `position_pnl` in `Asset`. */
  holding_pnl?: Figure
  holding_pnl_original?: Figure
  cumulative_pnl?: Figure
  cumulative_pnl_original?: Figure
  /** Money-market funds only. */
  yield_7d?: Figure
}

export interface ProfitHistory {
  /** Oldest first. */
  series: HistoryDay[]
  /** "pending" while the backend still calculates the days. */
  backfill_status?: string | null
}

/**
 * How prices treat dividends: "nav" ignores them, "acc_nav" adds all paid ones, "qfq" lowers earlier prices by them.
 */
export type Caliber = 'nav' | 'acc_nav' | 'qfq'

export interface QuoteDay {
  date: string
  price?: Figure
  adj_price?: Figure
  /** Adjusted for all dividends; used to calculate changes. */
  perf_price?: Figure
}

export interface QuoteHistory {
  /** Oldest first. */
  quotes: QuoteDay[]
  caliber?: {
    default?: Caliber
    switchable?: boolean
    asset_class?: 'gold' | 'fund' | (string & {})
    /** Whether days before the last `window_years` years are left out. */
    truncated?: boolean
    window_years?: number | null
  } | null
  /** The cost of one unit, and the price types with which it can be compared. */
  cost_line?: { value: number; currency?: string; calibers?: string[] } | null
}

/** Whether the position profit and the cumulative profit can be calculated; if not, why. */
export interface ProfitConfig {
  cost_status?: 'ready' | 'no_data' | 'incomplete'
  cum_status?: 'ready' | 'no_data' | 'incomplete'
  cost_recalcable?: boolean
  cum_recalcable?: boolean
  tx_reason?: 'adjusted' | 'snapshot_only' | 'missing_buys' | 'empty' | (string & {}) | null
  tx_missing_qty?: Figure
}

export interface XirrConfig {
  asset_id: string
  xirr_enabled?: boolean
  /** In percent. */
  xirr?: Figure
  tx_count?: number
  first_tx_date?: string | null
  last_tx_date?: string | null
  holding_days?: number | null
  status?: 'ready' | 'no_transaction' | 'not_eligible' | (string & {})
}

/** A holding's figures before or after deleting its baselines. */
export interface DropFigures {
  quantity?: Figure
  market_value?: Figure
  /** In the currency of the quotes. */
  cost_price?: Figure
  position_pnl?: Figure
  cumulative_pnl?: Figure
  /** Cash dividends that are recorded only in the baselines. */
  dividend_from_anchor?: Figure
  calibration_tx_count?: number
}

/** Explains the profit of one asset by its transactions. Amounts are in `book_currency`, rates are fractions. */
export interface FlowAnalysis {
  asset: {
    name?: string
    code?: string
    portfolio_name?: string
    type?: AssetType | null
    book_currency?: string
    quote_currency?: string
    book_price?: Figure
    price_date?: string | null
  }
  available: boolean
  reason?: string | null
  reason_text?: string | null
  /** When the user confirmed that the transactions are complete. */
  confirmed_at?: string | null
  profit_switches?: { key: string; enabled: boolean; ready: boolean; unavailable_reason?: string | null }[]
  has_anchor?: boolean
  before_drop?: DropFigures | null
  after_drop?: DropFigures | null
  conclusion?: { cumulative_pnl?: Figure; cumulative_pnl_rate?: Figure; net_invested?: Figure } | null
  composition?: {
    market_value?: Figure
    shares?: { held?: Figure } | null
    bought?: Figure
    fee?: Figure
    sold?: Figure
    cash_dividend?: Figure
    bought_count?: Figure
    fee_count?: Figure
    sold_count?: Figure
    dividend_count?: Figure
  } | null
  efficiency?: {
    annualized?: Figure
    annualized_unavailable_reason?: string | null
    annualized_holding_days?: number | null
  } | null
  cost_methods?: {
    average_buy?: {
      buy_cost_total?: Figure
      sold_cost_basis?: Figure
      cost_basis?: Figure
      held_quantity?: Figure
      unit_cost?: Figure
      cash_dividend?: Figure
      position_pnl?: Figure
      rate?: Figure
    } | null
    diluted?: {
      bought_amount?: Figure
      fee_amount?: Figure
      sold_amount?: Figure
      cash_dividend?: Figure
      cost_basis?: Figure
      held_quantity?: Figure
      unit_cost?: Figure
    } | null
  } | null
}

export interface FlowConfirmation {
  confirmed_at: string | null
  /**
   * The profit figures that the confirmation switched on. `skipped` contains those that couldn't be switched on, with
   * the reasons.
   */
  opened?: string[]
  skipped?: Record<string, unknown>
}

export const getProfitHistory = get(
  '/assets/:id/history-pnl',
  record<ProfitHistory>('series', { series: [] }),
)
export const getQuoteHistory = get(
  '/assets/:id/history-quotes',
  record<QuoteHistory>('quotes', { quotes: [] }),
)

export const getProfitConfig = get(
  '/assets/:id/profit-config',
  record<ProfitConfig>('cost_recalcable', { cost_recalcable: false, cum_recalcable: false }),
)
export const getXirrConfig = get('/assets/:id/xirr-config', record<XirrConfig>('tx_count', { tx_count: 0 }))
export const setProfitDisplay = patch(
  '/assets/:id/profit-display',
  record<{ success?: boolean }>(),
  jsonBody<{ enable_cost_pnl?: boolean; enable_cumulative_pnl?: boolean }>(),
)
export const setXirr = put('/assets/:id/xirr', noContent, jsonBody<{ enabled: boolean }>())
export const recalculateProfit = post('/assets/:id/recalculate-profit', noContent)
/** Deletes dividends that former versions stored as one total, without transactions. */
export const removeKeptDividend = remove('/assets/:id/cash-dividend', noContent)

export const getFlowAnalysis = get('/assets/:id/flow-analysis', record<FlowAnalysis>('asset'))
export const confirmFlows = post(
  '/assets/:id/flow-analysis/confirm',
  record<FlowConfirmation>('confirmed_at'),
  jsonBody<{ enable_profit_display: boolean }>(),
)
export const dropCalibrations = post(
  '/assets/:id/anchors/drop',
  record<{ dropped_calibration_tx?: number }>('dropped_calibration_tx'),
  jsonBody<object>(),
)
