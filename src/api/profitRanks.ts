import type { ProfitStatus } from './assets'
import { get, queryParams, record } from './endpoint'
import type { PnlMode } from './home'

type Figure = number | null

/**
 * The largest gains and losses. Amounts are in CNY, those with `display_` in the user's currency. The latter decide
 * whether a row is a gain or a loss. Rates of return are fractions, annual returns percentages.
 */
export interface Ranking<Row> {
  /** Largest gain first. */
  profit_top: Row[]
  /** Largest loss first. */
  loss_top: Row[]
  display_currency: string
}

export interface RankedHolding {
  id: string
  name: string
  alias?: string | null
  display_name?: string | null
  code?: string | null
  portfolio_name?: string
  amount: Figure
  display_amount: Figure
}

export interface RankedPortfolio<Holding> {
  id: string
  name: string
  total_amount: Figure
  display_total_amount: Figure
  assets: Holding[]
}

interface Profit {
  pnl: Figure
  display_pnl: Figure
}

interface Return extends Profit {
  return_rate: Figure
  /** If null, there is no rate of return. */
  cost_basis: Figure
}
export type HoldingAssetRow = RankedHolding & Return
export type HoldingPortfolioRow = RankedPortfolio<HoldingAssetRow> & Return

interface Cumulative extends Profit {
  status: ProfitStatus | null
}
export type CumulativeAssetRow = RankedHolding & Cumulative
export type CumulativePortfolioRow = RankedPortfolio<CumulativeAssetRow> & Cumulative

export interface CumulativeCoverage {
  calibrated: number
  estimated: number
  need_calibration: number
  total: number
}

/** How many assets are included in a profit figure, and why others aren't. */
export interface CoverageCounts {
  /** Excludes cash equivalents. */
  total: number
  enabled: number
  disabled: number
  computed: number
  /** Enabled, but without a figure yet. */
  uncomputed: number
  cash: number
}

export type XirrAssetRow = RankedHolding & { xirr: Figure }
export type XirrPortfolioRow = RankedPortfolio<XirrAssetRow> & { xirr: Figure }

/** The profit of one holding on one day. */
export interface DailyAssetRow extends RankedHolding, Profit {
  return_rate: Figure
  /** Whether no units were left at the end of the day. */
  is_cleared?: boolean
}

export interface DailyPortfolioRow extends Profit {
  id: string
  name: string
  return_rate: Figure
  amount: Figure
  display_amount: Figure
  updated_count?: number
  total_count?: number
  assets: DailyAssetRow[]
}

export interface ProfitContributions<Row> {
  profit_top: Row[]
  loss_top: Row[]
  /** Rows without a figure for the day yet. */
  pending: Row[]
}

export interface DailyProfitDetail {
  date: string
  total_pnl: Figure
  display_total_pnl: Figure
  total_return_rate: Figure
  display_currency: string
  portfolio_breakdown: ProfitContributions<DailyPortfolioRow>
  asset_breakdown: ProfitContributions<DailyAssetRow>
}

export interface TodayProfitRanking extends DailyProfitDetail {
  effective_date?: string
  pnl_mode: PnlMode
  updated_count: number
  total_count: number
  /** How many pending holdings are too new for a daily profit, as it needs two prices. */
  pending_no_baseline_count?: number
}

export interface UnmaintainedAsset extends RankedHolding {
  portfolio_id: string
  cost_price_status: ProfitStatus | null
  cumulative_pnl_status: ProfitStatus | null
}

export interface UnmaintainedAssets {
  items: UnmaintainedAsset[]
  total: number
  cost_unmaintained_count: number
  cumulative_unmaintained_count: number
  display_currency: string
}

export interface WaitingAsset {
  asset_id: string
  asset_name: string
  asset_code: string
  portfolio_id: string
  portfolio_name: string
  reason: 'new_asset' | 'awaiting_quote' | (string & {})
}

export interface AssetUpdateStatus {
  total_count: number
  updated_count: number
  pending_count: number
  pending_assets: WaitingAsset[]
}

interface LimitParam {
  limit: number
}
interface PortfolioParams extends LimitParam {
  /** If missing, all portfolios. */
  portfolio_id?: string
}
export type ProfitOrder = 'pnl' | 'rate'
interface SortParam {
  sort_by: ProfitOrder
}

const noRanking = { profit_top: [], loss_top: [] } as const
export const noContributions = { ...noRanking, pending: [] } as const
export const getProfitPortfolios = get(
  '/analysis/profit/portfolios',
  record<Ranking<HoldingPortfolioRow>>('profit_top', noRanking),
  queryParams<LimitParam & SortParam>(),
)
export const getProfitAssets = get(
  '/analysis/profit/assets',
  record<Ranking<HoldingAssetRow>>('profit_top', noRanking),
  queryParams<PortfolioParams & SortParam>(),
)
export const getCumulativeProfitPortfolios = get(
  '/analysis/profit/cumulative/portfolios',
  record<Ranking<CumulativePortfolioRow> & { coverage?: CumulativeCoverage }>('profit_top', noRanking),
  queryParams<LimitParam>(),
)
export const getCumulativeProfitAssets = get(
  '/analysis/profit/cumulative/assets',
  record<Ranking<CumulativeAssetRow>>('profit_top', noRanking),
  queryParams<PortfolioParams>(),
)
export const getXirrPortfolios = get(
  '/analysis/profit/xirr/portfolios',
  record<Ranking<XirrPortfolioRow>>('profit_top', noRanking),
  queryParams<LimitParam>(),
)
export const getXirrAssets = get(
  '/analysis/profit/xirr/assets',
  record<Ranking<XirrAssetRow>>('profit_top', noRanking),
  queryParams<PortfolioParams>(),
)
export const getTodayRanking = get(
  '/analysis/profit/today-rank',
  record<TodayProfitRanking>('portfolio_breakdown', {
    portfolio_breakdown: noContributions,
    asset_breakdown: noContributions,
    updated_count: 0,
    total_count: 0,
  }),
)
export const getUnmaintainedAssets = get(
  '/analysis/profit/unmaintained-assets',
  record<UnmaintainedAssets>('items', {
    items: [],
    total: 0,
    cost_unmaintained_count: 0,
    cumulative_unmaintained_count: 0,
  }),
  queryParams<{ metric_type?: 'cost_price' | 'cum_pnl' }>(),
)
export const getUpdateStatus = get(
  '/assets/update-status',
  record<AssetUpdateStatus>('total_count', {
    total_count: 0,
    updated_count: 0,
    pending_count: 0,
    pending_assets: [],
  }),
)
