import type { AssetScope } from '@/api/scope'
import type { TagFilterItem, TagFilterOptions, TagFilterParams } from '@/api/tags'
import { getAssetAliasOrName, getMarketBadgeLabel } from '@/services/assets/holdingNames'
import type { RankLine } from '@/services/profit/rankRow'
import { formatConverted, formatShare } from '@/utils/format'

/** Searching the holdings of all portfolios by a keyword or by tags. */

export type Relation = 'and' | 'or'

export interface Condition {
  tag_type_id: string
  tag_value_id: string
  tag_name: string
}

type OfferedType = TagFilterOptions['tag_types'][number]

export const keyOf = (condition: Condition) => `${condition.tag_type_id}_${condition.tag_value_id}`

export function toggleCondition(conditions: Condition[], condition: Condition): Condition[] {
  const others = conditions.filter((each) => keyOf(each) !== keyOf(condition))
  return others.length < conditions.length ? others : [...conditions, condition]
}

export const conditionOf = (type: OfferedType, tag: { id: string; name: string }): Condition => ({
  tag_type_id: type.id,
  tag_value_id: tag.id,
  tag_name: tag.name,
})

/** The name that charts give to assets without a tag. */
const unsorted = '未分类'

/** Reads the conditions in a URL: complete conditions, or only names of tags, which are looked up. */
export function readConditions(text: string | undefined, offered: OfferedType[]): Condition[] {
  let parsed: unknown
  try {
    parsed = JSON.parse(text || '[]')
  } catch (error) {
    console.warn('解析标签参数失败', error)
  }
  if (!Array.isArray(parsed)) return []
  return (parsed as Partial<Condition>[]).flatMap(({ tag_type_id, tag_value_id, tag_name }) => {
    const type = offered.find(({ id }) => id === tag_type_id)
    const tag = type?.tags.find(({ id, name }) => (tag_value_id ? id === tag_value_id : name === tag_name))
    if (type && !tag && tag_name === unsorted) return [conditionOf(type, { id: '', name: unsorted })]
    return type && tag ? [conditionOf(type, tag)] : []
  })
}

/** Searches by keyword or by tags, never by both; undefined without either. */
export function filterParams(
  keyword: string,
  conditions: Condition[],
  relation: Relation,
  scope?: AssetScope,
): TagFilterParams | undefined {
  if (!keyword && !conditions.length) return undefined
  return {
    relation: keyword ? 'and' : relation,
    tags: keyword ? [] : conditions.map(({ tag_type_id, tag_value_id }) => ({ tag_type_id, tag_value_id })),
    keyword,
    include_custom_assets: true,
    sort_by: 'market_value',
    sort_order: 'desc',
    ...(!keyword && scope && { scope }),
  }
}

interface Masks {
  maskName(name: string): string
  maskCode(code: string): string
  maskFormatted(text: string): string
}

export function foundLine(item: TagFilterItem, currency: string | undefined, masks: Masks): RankLine {
  const name = getAssetAliasOrName({ ...item, name: item.asset_name })
  const code = !item.is_custom_asset && item.asset_code ? masks.maskCode(item.asset_code) : ''
  return {
    id: item.asset_id ?? item.asset_name,
    name: masks.maskName(name),
    tag: getMarketBadgeLabel(item),
    notes: [[code, item.portfolio_name && masks.maskName(item.portfolio_name)].filter(Boolean).join(' · ')],
    figure: masks.maskFormatted(formatConverted(currency, item.display_amount, item.market_value, 0)),
    rate: `${formatShare(item.account_ratio)}%`,
  }
}
