import { get, jsonBody, list, noContent, post, postQuery, put, queryParams, record, remove } from './endpoint'
import type { Order } from './portfolios'
import type { AssetScope } from './scope'

/** A grouping of the user's own, such as a risk level; an object carries at most one value of it. */
export interface TagType {
  id: string
  name: string
  /** Where it applies: "portfolio", "asset", "chart"; empty or missing: everywhere. May come as JSON text. */
  scope?: string[] | string | null
  color?: string | null
  order?: number | null
  is_system?: boolean | null
  /** Only false switches the type off. */
  is_enabled?: boolean | null
  /** "analysis" or empty: the type may group charts and plans. */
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

/** In the list that replaces the values of a type; a new one has no id. */
export interface SentTagValue {
  id?: string | null
  value: string
  color?: null
  order?: number
}

/** A value as attached to a portfolio, a holding or a chart. */
export interface TagDetail {
  /** The value's id. */
  id: string
  /** The id of the value's type. */
  tag_id: string
  value: string
  color?: string | null
  is_system?: boolean | null
  tag_type_name?: string | null
}

/** One choice in the list that replaces an object's tags; these keys are camel case on the wire. */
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

/** One value of one type, as batches and searches send it; a search for an empty one finds what has none of the type. */
export interface TagPick {
  tag_type_id: string
  tag_value_id: string
}

/** "merge" gives each target these values in place of those of the same types; its other tags stay. */
export interface TagBatch {
  target_type: 'asset'
  mode: 'merge'
  updates: { target_id: string; tag_data: TagPick[] }[]
}

/** By keyword, else by tags. The largest come first. */
export interface TagFilterQuestion {
  relation?: 'and' | 'or'
  tags?: TagPick[]
  keyword?: string
  include_custom_assets?: boolean
  sort_by?: 'market_value'
  sort_order?: 'desc'
  /** Finds what a chart with this scope counts: nothing that was sold, and cash where everything counts. */
  scope?: AssetScope
}

export interface TagFilterItem {
  /** Cash, and whatever else lies in no portfolio, has none. */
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

export interface TagFilterAnswer {
  items: TagFilterItem[]
  total: number
  display_currency: string
}

export const getTagTypes = get('/tags/types', list<TagType>(), queryParams<{ scope?: string }>())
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
export const getTagFilterOptions = get('/assets/tag-filter/options', record<TagFilterOptions>('tag_types'))
export const filterByTags = postQuery(
  '/assets/tag-filter/search',
  record<TagFilterAnswer>('items'),
  jsonBody<TagFilterQuestion>(),
)
