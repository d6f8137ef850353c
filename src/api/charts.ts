import {
  createdId,
  get,
  jsonBody,
  list,
  noContent,
  nullable,
  post,
  postQuery,
  put,
  queryParams,
  record,
  remove,
} from './endpoint'
import type { AssetScope } from './scope'
import type { TagDetail, TagType, TagValue } from './tags'

export type TimeRange = '7d' | '1m' | '3m' | '6m' | 'ytd' | '1y' | '2y' | '3y' | '5y' | '10y' | 'all'

export type ChartType = 'line' | 'area' | 'bar' | 'pie' | 'ring' | 'sunburst' | 'sankey' | 'allocation_tree'

/** "trend" shows values over time, "composition" their breakdown at one time. */
export type ChartScenario = 'trend' | 'composition'

export interface HierarchyLevel {
  level?: number
  tag_type_id: string
  name?: string
}

export interface ChartAdvancedConfig {
  style?: 'hollow' | 'solid'
  /** "monthly": a trend bar chart shows the profit of each month of a year. */
  aggregation?: string
  /** Top level first. */
  hierarchy?: HierarchyLevel[]
  /**
   * Target shares in percent. The key contains the names on the path to a node of the lowest level, joined by dots.
   */
  targets?: Record<string, number>
}

export interface ChartDefinition {
  id: string
  name: string
  chart_type: ChartType
  scenario: ChartScenario
  /** Whether the chart groups holdings or portfolios, by their tags. */
  target_type?: 'asset' | 'portfolio'
  tag_type_id?: string | null
  group_by_tag_type?: string | null
  selected_tag_value_ids?: string[]
  /** Possibly as JSON text. */
  scope?: AssetScope | string | null
  advanced_config?: ChartAdvancedConfig | null
  time_range?: TimeRange
  is_hidden?: boolean
  /** The categories of the chart. */
  tags_detail?: Pick<TagDetail, 'id' | 'value' | 'color'>[]
  sort_order?: number
}

/** The data sent to preview, create or edit a chart. */
export type ChartDraft = Required<
  Pick<
    ChartDefinition,
    | 'name'
    | 'chart_type'
    | 'scenario'
    | 'target_type'
    | 'tag_type_id'
    | 'selected_tag_value_ids'
    | 'advanced_config'
    | 'time_range'
  >
> & { scope: AssetScope }

export type ChartChange = Partial<ChartDraft> & {
  is_hidden?: boolean
  /** Replaces the chart's categories. */
  chart_tags?: string[]
}

/** A template for a chart, with sample figures. */
export interface ChartTemplate {
  id: string
  name: string
  subtitle?: string
  /** HTML. */
  description?: string
  chart_config: Pick<ChartDefinition, 'chart_type' | 'scenario'>
  advanced_config?: ChartAdvancedConfig | null
  preview_mock_data?: (Omit<ChartData, 'data'> & { data?: ChartData | ChartNode[] }) | null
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

/** A node of a sunburst chart or an allocation tree. */
export interface ChartNode extends ChartSlice {
  /** A percentage of the total. */
  ratio?: number | null
  target_ratio?: number | null
  /** The target was calculated from others, not set by the user. */
  target_derived?: boolean
  position_pnl?: number | null
  display_position_pnl?: number | null
  cumulative_pnl?: number | null
  display_cumulative_pnl?: number | null
  children?: ChartNode[]
}

export interface SankeyNode {
  name: string
  /** The name for display. */
  original_name?: string
  /** The column, starting at 0. */
  level?: number
}

export interface SankeyLink {
  source: string
  target: string
  value: number
  display_value?: number | null
}

/** Which fields are present depends on the chart type. */
export interface ChartData {
  empty?: boolean
  /** A message for an empty chart. */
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
  /** The holdings that the tree contains. */
  scope?: AssetScope
}

export interface ChartDataResponse {
  success: boolean
  display_currency?: string
  /** A list of slices is possible if the composition has only one level. */
  data: ChartData | ChartSlice[]
}

export const getCharts = get(
  '/analysis/charts',
  list<ChartDefinition>('list'),
  queryParams<{ filter_type?: string; tag_value_id?: string }>(),
)
export const getChartData = get(
  '/analysis/charts/:id/data',
  record<ChartDataResponse>('success'),
  queryParams<{ time_range?: string; year?: number }>(),
)
export const createChart = post('/analysis/charts', createdId, jsonBody<ChartDraft>())
export const updateChart = put('/analysis/charts/:id', noContent, jsonBody<ChartChange>())
export const deleteChart = remove('/analysis/charts/:id', noContent)
export const previewChart = postQuery(
  '/analysis/charts/preview',
  record<ChartData | { display_currency?: string; data: ChartData }>(),
  jsonBody<ChartDraft>(),
)
export const reorderCharts = post(
  '/analysis/charts/reorder',
  noContent,
  jsonBody<{ id: string; sort_order: number }[]>(),
)
/** Returns the portfolios that match the tag filters. */
export const matchScope = postQuery(
  '/analysis/charts/scope/preview',
  list<{ id: string }>('portfolios'),
  jsonBody<Required<Pick<AssetScope, 'mode' | 'filters'>>>(),
)

/** Returns the tag type whose tags are the categories of charts. */
export const getChartCategory = get('/tags/chart-category', record<TagType>('values', { values: [] }))
type CategoryDraft = Required<Pick<TagValue, 'value' | 'color' | 'order'>>
export const createCategory = post(
  '/tags/values',
  nullable(record<{ id: string }>('id')),
  jsonBody<CategoryDraft & { tag_type_id: string }>(),
)
export const updateCategory = put('/tags/values/:id', noContent, jsonBody<CategoryDraft>())
export const deleteCategory = remove('/tags/values/:id', noContent)

export const getChartTemplates = get(
  '/chart-templates/',
  list<ChartTemplate>('templates', [{ chart_config: { chart_type: 'pie', scenario: 'composition' } }]),
)
export const applyChartTemplate = post(
  '/chart-templates/:id/apply',
  record<{ success: boolean; message?: string }>('success'),
  jsonBody<object>(),
)
