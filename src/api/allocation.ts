import { get, queryParams, record } from './endpoint'

type Figure = number | null

/** An amount in CNY, and the same amount in the user's display currency. */
type Money<Name extends string> = { [Key in Name]: Figure } & { [Key in `display_${Name}`]?: Figure }

/** The standard that assigns companies to industries. */
export type IndustryStandard = 'sw' | 'gics'

/** All ratios are percentages with two decimals. */
export type AllocationSlice = Money<'value'> & {
  /** Identifies the slice in requests for its details. */
  key: string
  name: string
  ratio: Figure
  color?: string
}

/** The total value, split into assets with a market price (`system`) and all others, e.g. cash (`custom`). */
export type SourceSplit = Money<'total_amount' | 'system_amount' | 'custom_amount'>
export type AssetOverview = SourceSplit & { system_ratio: Figure; custom_ratio: Figure }

export type EquitySummary = Money<'equity_amount' | 'penetrated_amount'> & {
  /** Percentage of assets with a market price (allocation page) or of all assets (look-through page). */
  equity_ratio: Figure
  /** The percentage of `equity_amount` that can be split into individual companies. */
  penetrated_ratio: Figure
}

export type ConcentrationLevel = 'very_low' | 'low' | 'mid' | 'high' | 'very_high'

export interface ConcentrationReport {
  level?: ConcentrationLevel | (string & {})
  /** If present, replaces `level`. */
  level_v2?: { level?: ConcentrationLevel | (string & {}) }
  metrics: {
    industry_hhi: Figure
    top10_ratio: Figure
    top3_industry_ratio: Figure
    /** The number of different companies. */
    effective_count: Figure
  }
}

export type TopStock = Money<'value'> & {
  key: string
  code: string
  name: string
  ratio: Figure
  /** The number of the user's holdings that contain the company. */
  source_count: number
  industry?: string
}

export interface AllocationAnalysis {
  display_currency: string
  asset_overview?: AssetOverview
  modules: {
    overview: {
      categories?: AllocationSlice[]
      markets?: AllocationSlice[]
      risks?: AllocationSlice[]
      source_split?: Partial<Record<'category' | 'market' | 'risk', SourceSplit>>
    }
    equity: {
      summary?: EquitySummary
      concentration?: ConcentrationReport
      top_industries?: AllocationSlice[]
      top_stocks?: TopStock[]
    }
  }
}

export interface AllocationOverview {
  display_currency: string
  summary: Money<'total_amount' | 'analyzed_amount'> & { analyzed_ratio: Figure }
  categories?: AllocationSlice[]
  markets?: AllocationSlice[]
  risks?: AllocationSlice[]
  /** Assets with neither category nor market nor risk level. */
  uncovered?: (Money<'value'> & { key: string; name: string; ratio: Figure })[]
}

export type BreakdownType = 'overview-category' | 'overview-market' | 'overview-risk' | 'equity-penetration'

export type BreakdownItem = Money<'value'> & {
  key: string
  /** Missing for cash. */
  asset_id?: string
  name: string
  code: string
  portfolio_name: string
  source_type?: string
  /** A percentage of the group. */
  ratio: Figure
}

export type BreakdownGroup = Money<'value'> & {
  key: string
  name: string
  /** The categories, markets or risk levels in this group, if they differ from its name. */
  included_tags?: string[]
  ratio: Figure
  items: BreakdownItem[]
}

export type AssetBreakdown = Money<'total_amount'> & {
  display_currency: string
  title: string
  ratio_label: string
  groups: BreakdownGroup[]
}

/** A type of equity, e.g. index funds, with all holdings of that type. */
export type PenetrationItem = Money<'value'> & {
  key: string
  name: string
  color: string
  penetrated_ratio: Figure
  drill_key: string
}

export type IndustryExposure = AllocationSlice & Money<'direct_exposure' | 'fund_exposure'>

export interface EquityLookThrough {
  display_currency: string
  summary: EquitySummary
  penetration_overview?: Money<'total'> & {
    chart_data: { name: string; value: number; color?: string }[]
    items: PenetrationItem[]
  }
  concentration?: ConcentrationReport
  industries?: IndustryExposure[]
  top_stocks?: TopStock[]
}

export type ContributionType =
  | 'overview-category'
  | 'overview-market'
  | 'overview-risk'
  | 'equity-industry'
  | 'concentration-industry'
  | 'concentration-stock'
  | 'underlying-asset'

/** The user's own holdings, or the companies within them. */
export type ContributionView = 'source' | 'underlying'

export type ContributionRow = Money<'value'> & {
  key: string
  name: string
  /** Missing for custom assets. */
  code?: string
  portfolio_name?: string
  asset_id?: string
  /** A percentage of the slice. */
  ratio: Figure
  /** The value of the whole holding. */
  asset_amount?: Figure
  display_asset_amount?: Figure
  source_type?: '直接持仓' | '指数穿透' | '主动基金穿透' | (string & {})
  /** Only for index funds with a known index. For other funds, the companies come from their latest report. */
  index_code?: string
  index_name?: string
  index_id?: string
  weight_pct?: Figure
  /** Whether `weight_pct` is a percentage of the fund's net assets or of the index. */
  weight_kind?: 'fund' | 'index' | (string & {})
  weight_date?: string
  is_stale?: boolean
  stale_days?: number
}

export type ContributionDetail = Money<'total_amount'> & {
  display_currency: string
  title: string
  title_code?: string
  title_market?: string
  ratio_label: string
  items?: ContributionRow[]
  underlying_items?: ContributionRow[]
}

export type IndexDetail = Money<'my_total_amount'> & {
  display_currency: string
  /** Missing if the index is unknown. */
  index?: {
    name: string
    code: string
    component_count: number
    weight_sum?: Figure
    trade_date?: string
    frequency: string
  }
  constituents: { code: string; name: string; weight: Figure }[]
  my_holdings: (Money<'holding_amount'> & { asset_id: string; name: string; code: string })[]
}

export type FundHoldings = Money<'my_amount'> & {
  display_currency: string
  fund?: {
    name: string
    invest_type?: string
    disclosure?: 'full' | 'top10' | 'none'
    report_date?: string
    report_type?: string
    top10_ratio?: Figure
    holdings_count?: number
  }
  /** Largest first. */
  holdings: { code: string; name: string; ratio: Figure }[]
  has_data: boolean
}

export interface ContributionParams {
  type: string
  key: string
  view: ContributionView
  industry_standard: IndustryStandard
  /** Each request returns only one view. */
  include_both_views: false
}

export const getConfigurationAnalysis = get(
  '/analysis/configuration/',
  record<AllocationAnalysis>('modules'),
  queryParams<{ industry_standard: IndustryStandard }>(),
)
export const getConfigurationOverview = get(
  '/analysis/configuration/overview',
  record<AllocationOverview>('summary', { categories: [], markets: [], risks: [], uncovered: [] }),
)
export const getConfigurationAssetDetail = get(
  '/analysis/configuration/asset-detail',
  record<AssetBreakdown>('groups', { groups: [{ items: [] }] }),
  queryParams<{ type: string; key: string }>(),
)
export const getConfigurationEquity = get(
  '/analysis/configuration/equity',
  record<EquityLookThrough>('summary'),
  queryParams<{ industry_standard: IndustryStandard }>(),
)
export const getConfigurationContribution = get(
  '/analysis/configuration/contribution',
  record<ContributionDetail>('title', { items: [], underlying_items: [] }),
  queryParams<ContributionParams>(),
)
export const getConfigurationIndexDetail = get(
  '/analysis/configuration/index-detail',
  record<IndexDetail>('constituents', { constituents: [], my_holdings: [] }),
  queryParams<{ index_code: string; index_id: string }>(),
)
export const getConfigurationFundHoldings = get(
  '/analysis/configuration/fund-holdings',
  record<FundHoldings>('has_data', { has_data: false, holdings: [] }),
  queryParams<{ fund_code: string }>(),
)
