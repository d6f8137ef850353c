import {
  createdId,
  get,
  jsonBody,
  list,
  noContent,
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
  /** Target shares in percent, by the names that lead to a node of the last level, joined by dots. */
  targets?: Record<string, number>
}

export interface ChartDefinition {
  id: string
  name: string
  chart_type: ChartType
  scenario: ChartScenario
  /** What is grouped: holdings by their tags, or whole portfolios by theirs. */
  target_type?: 'asset' | 'portfolio'
  tag_type_id?: string | null
  group_by_tag_type?: string | null
  selected_tag_value_ids?: string[]
  /** May also arrive as JSON text. */
  scope?: AssetScope | string | null
  advanced_config?: ChartAdvancedConfig | null
  time_range?: TimeRange
  is_hidden?: boolean
  /** The categories that it is filed under. */
  tags_detail?: Pick<TagDetail, 'id' | 'value' | 'color'>[]
  sort_order?: number
}

/** What defines a chart; the same for a preview, a new chart and a changed one. */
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

/** Any part of a chart, or the whole of it. */
export type ChartChange = Partial<ChartDraft> & {
  is_hidden?: boolean
  /** In place of its categories. */
  chart_tags?: string[]
}

/** A ready-made chart, drawn with made-up figures. */
export interface ChartTemplate {
  id: string
  name: string
  subtitle?: string
  /** HTML. */
  description?: string
  chart_config: Pick<ChartDefinition, 'chart_type' | 'scenario'>
  chart_type?: ChartType
  scenario?: ChartScenario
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
  /** Whose holdings stand behind the tree. */
  scope?: AssetScope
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
  queryParams<{ filter_type?: string; tag_value_id?: string }>(),
)
export const getChartData = get(
  '/analysis/charts/:id/data',
  record<ChartDataAnswer>('success'),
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
/** The portfolios that carry the tags now. */
export const matchScope = postQuery(
  '/analysis/charts/scope/preview',
  list<{ id: string }>('portfolios'),
  jsonBody<Required<Pick<AssetScope, 'mode' | 'filters'>>>(),
)

/** The one type of tags under which charts are filed. */
export const getChartCategory = get('/tags/chart-category', record<TagType>('values'))
type CategoryDraft = Required<Pick<TagValue, 'value' | 'color' | 'order'>>
export const createCategory = post(
  '/tags/values',
  record<{ id: string }>('id'),
  jsonBody<CategoryDraft & { tag_type_id: string }>(),
)
export const updateCategory = put('/tags/values/:id', noContent, jsonBody<CategoryDraft>())
export const deleteCategory = remove('/tags/values/:id', noContent)

export const getChartTemplates = get('/chart-templates/', list<ChartTemplate>('templates'))
export const applyChartTemplate = post(
  '/chart-templates/:id/apply',
  record<{ success: boolean; message?: string }>('success'),
  jsonBody<object>(),
)
