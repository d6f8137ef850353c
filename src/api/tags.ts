import { get, jsonBody, list, noContent, post, postQuery, put, queryParams, record, remove } from './endpoint'
import type { Order } from './portfolios'
import type { AssetScope } from './scope'

/** A type of tags that the user defined, e.g. risk levels. An object has at most one tag of each type. */
export interface TagType {
  id: string
  name: string
  /**
   * Where the type is available: "portfolio", "asset", "chart"; everywhere if empty or missing. Possibly as JSON
   * text.
   */
  scope?: string[] | string | null
  color?: string | null
  order?: number | null
  is_system?: boolean | null
  /** If missing, the type is enabled. */
  is_enabled?: boolean | null
  /** If empty or "analysis", charts and allocation plans can group by this type. */
  usage?: string | null
  create_time?: string | null
  values: TagValue[]
}

export interface TagValue {
  id: string
  value: string
  color?: string | null
  order?: number | null
}

/** An entry in the list that replaces a type's tags. New tags have no id. */
export interface SentTagValue {
  id?: string | null
  value: string
  color?: null
  order?: number
}

/** A tag of a portfolio, a holding or a chart. */
export interface TagDetail {
  /** The tag's id. */
  id: string
  /** The id of the tag's type. */
  tag_id: string
  value: string
  color?: string | null
  is_system?: boolean | null
  tag_type_name?: string | null
}

/** An entry in the list that replaces an object's tags. The API uses camel case for these keys. */
export interface TagChoice {
  tagTypeId: string
  tagValueId: string
}

export type TagTypePayload = Pick<TagType, 'name'> & { scope?: string[]; color?: string }

export interface TagFilterOptions {
  tag_types: {
    id: string
    name: string
    color?: string | null
    is_system?: boolean | null
    tags: { id: string; name: string }[]
  }[]
}

/** A tag in batches and searches. An empty `tag_value_id` finds objects without a tag of this type. */
export interface TagPick {
  tag_type_id: string
  tag_value_id: string
}

/** "merge" replaces the targets' tags of the same types, and keeps their other tags. */
export interface TagBatch {
  target_type: 'asset'
  mode: 'merge'
  updates: { target_id: string; tag_data: TagPick[] }[]
}

/** Searches by keyword, or else by tags. The largest holdings come first. */
export interface TagFilterParams {
  relation?: 'and' | 'or'
  tags?: TagPick[]
  keyword?: string
  include_custom_assets?: boolean
  sort_by?: 'market_value'
  sort_order?: 'desc'
  /**
   * Limits the search to what a chart with this scope contains: no closed positions, but cash if the scope is "all".
   */
  scope?: AssetScope
}

export interface TagFilterItem {
  /** Missing for cash and other assets without a portfolio. */
  asset_id?: string
  portfolio_id?: string
  asset_name: string
  alias: string
  display_name: string | null
  asset_code: string
  is_custom_asset: boolean
  portfolio_name: string
  market_value: number
  display_amount: number
  /** In percent. */
  account_ratio: number
  type: string | null
  is_hk_connect: boolean
  market: string | null
  invest_type: string | null
}

export interface TagFilterResponse {
  items: TagFilterItem[]
  total: number
  display_currency: string
}

export const getTagTypes = get(
  '/tags/types',
  list<TagType>('result', [{ values: [] }]),
  queryParams<{ scope?: string }>(),
)
export const createTagType = post('/tags/types', record<TagType>('id'), jsonBody<TagTypePayload>())
export const reorderTagTypes = post('/tags/types/reorder', noContent, jsonBody<{ order_list: Order }>())
export const reorderTagValues = post(
  '/tags/values/reorder',
  noContent,
  jsonBody<{ tag_type_id: string; order_list: Order }>(),
)
export const updateTagType = put('/tags/types/:id', noContent, jsonBody<TagTypePayload>())
export const deleteTagType = remove('/tags/types/:id', noContent)
export const saveTagValues = post(
  '/tags/types/:id/batch-values',
  noContent,
  jsonBody<{ values: SentTagValue[] }>(),
)
export const tagMany = put('/tags/relations/batch', noContent, jsonBody<TagBatch>())
export const getTagFilterOptions = get(
  '/assets/tag-filter/options',
  record<TagFilterOptions>('tag_types', { tag_types: [{ tags: [] }] }),
)
export const filterByTags = postQuery(
  '/assets/tag-filter/search',
  record<TagFilterResponse>('items', { items: [], total: 0 }),
  jsonBody<TagFilterParams>(),
)
