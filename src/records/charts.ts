import type { TagDetail } from './tags'
import { asks, done, get, list, postQuestion, put, record, remove, sends } from './endpoint'

export type TimeRange = '7d' | '1m' | '3m' | '6m' | 'ytd' | '1y' | '2y' | '3y' | '5y' | '10y' | 'all'

export type ChartType = 'line' | 'area' | 'bar' | 'pie' | 'ring' | 'sunburst' | 'sankey' | 'allocation_tree'

/** "trend" shows values over time, "composition" a breakdown at one time. */
export type ChartScenario = 'trend' | 'composition'

export interface HierarchyLevel {
  level?: number
  tag_type_id: string
  name?: string
}

export interface ChartAdvancedConfig {
  style?: 'hollow' | 'solid'
  /** "monthly" makes a trend bar chart a chart of months per year. */
  aggregation?: string
  /** Top level first. */
  hierarchy?: HierarchyLevel[]
  /** Target shares by node. */
  targets?: unknown
}

/** The portfolios whose holdings a chart or a plan counts. These keys are camel case on the wire. */
export interface AssetScope {
  mode: 'all' | 'include' | 'exclude' | 'portfolio_tag'
  /** Those that count, or with "exclude" those that don't. */
  portfolioIds?: string[]
  /** With "portfolio_tag", exactly one. */
  filters?: ScopeTagFilter[]
}

/** Portfolios that carry any of these values. */
export interface ScopeTagFilter {
  tagTypeId: string
  tagValueIds: string[]
  match: 'any'
}

export interface ChartDefinition {
  id: string
  name: string
  chart_type: ChartType
  scenario: ChartScenario
  target_type?: string
  tag_type_id?: string | null
  group_by_tag_type?: string | null
  selected_tag_value_ids?: string[]
  /** May also arrive as JSON text. */
  scope?: AssetScope | string | null
  advanced_config?: ChartAdvancedConfig | null
  time_range?: TimeRange
  is_hidden?: boolean
  tags_detail?: TagDetail[]
  permission?: { editable?: boolean }
}

export interface ChartSeries {
  name: string
  data: (number | null)[]
  display_data?: (number | null)[] | null
  itemStyles?: { color: string }[]
}

export interface ChartSlice {
  name: string
  value: number
  display_value?: number | null
  color?: string
}

/** A node of a sunburst or of an allocation tree. */
export interface ChartNode extends ChartSlice {
  /** Share of the total in percent. */
  ratio?: number | null
  target_ratio?: number | null
  /** The target follows from others; the user didn't set it. */
  target_derived?: boolean
  position_pnl?: number | null
  display_position_pnl?: number | null
  cumulative_pnl?: number | null
  display_cumulative_pnl?: number | null
  children?: ChartNode[]
}

export interface SankeyNode {
  name: string
  /** The name to show. */
  original_name?: string
  /** 0 for the first column. */
  level?: number
}

export interface SankeyLink {
  source: string
  target: string
  value: number
  display_value?: number | null
}

/** Which members are there follows from the type of the chart. */
export interface ChartData {
  empty?: boolean
  /** Shown in place of an empty chart. */
  hint?: string
  display_currency?: string
  xAxis?: string[]
  series?: ChartSeries[]
  data?: ChartNode[]
  nodes?: SankeyNode[]
  links?: SankeyLink[]
  tree?: ChartNode[]
  total_value?: number
  display_total_value?: number | null
  hierarchy?: HierarchyLevel[]
}

export interface ChartDataAnswer {
  success: boolean
  display_currency?: string
  /** A flat composition may come as its list of slices. */
  data: ChartData | ChartSlice[]
}

export const getCharts = get(
  '/analysis/charts',
  list<ChartDefinition>('list'),
  asks<{ filter_type?: string }>(),
)
export const getChartData = get(
  '/analysis/charts/:id/data',
  record<ChartDataAnswer>('success'),
  asks<{ time_range?: string; year?: number }>(),
)
export const updateChart = put('/analysis/charts/:id', done, sends<{ is_hidden: boolean }>())
export const deleteChart = remove('/analysis/charts/:id', done)
/** The portfolios that carry the tags now. */
export const matchScope = postQuestion(
  '/analysis/charts/scope/preview',
  list<{ id: string }>('portfolios'),
  sends<Required<Pick<AssetScope, 'mode' | 'filters'>>>(),
)
