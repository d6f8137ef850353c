import type { Asset } from '@/api/assets'
import type { Portfolio } from '@/api/portfolios'
import type { TagBatch } from '@/api/tags'
import { toggleTag, type TagChip, type TagSelection } from './tags'

/** Assigning tags to many holdings at once. */

export function scopeLabel(portfolios: Portfolio[], scope: ReadonlySet<string>): string {
  if (!portfolios.length) return '暂无组合'
  const names = portfolios.filter(({ id }) => scope.has(id)).map(({ name }) => name)
  if (names.length === portfolios.length) return '全部组合'
  if (names.length > 2) return `${names.slice(0, 2).join('、')} 等 ${names.length} 个`
  return names.join('、') || '未选择'
}

/** Selected ids keep their position; the others are appended. */
export const addIds = (selected: string[], ids: string[]): string[] => [...new Set([...selected, ...ids])]

export const removeIds = (selected: string[], ids: string[]): string[] =>
  selected.filter((id) => !ids.includes(id))

export const invertSelection = (selected: string[], ids: string[]): string[] => [
  ...removeIds(selected, ids),
  ...removeIds(ids, selected),
]

/** Reads the tags selected on another page; empty if invalid. */
export function readPickedTags(text: string | undefined): TagSelection {
  try {
    const picked = JSON.parse(text || '[]') as { tagTypeId?: unknown; tagValueId?: unknown }[]
    return picked.reduce<TagSelection>(
      (selection, { tagTypeId, tagValueId }) =>
        tagTypeId && tagValueId ? toggleTag(selection, String(tagTypeId), String(tagValueId)) : selection,
      new Map(),
    )
  } catch {
    return new Map()
  }
}

export interface Replacement {
  typeName: string
  to: string
  /** The replaced tags, with the number of holdings that have them. */
  from: [value: string, count: number][]
}

/** The tags that the new ones replace. */
export function replacedTags(assets: Asset[], chips: TagChip[]): Replacement[] {
  return chips.flatMap(({ typeId, typeName, valueId, text: to }) => {
    const counts = new Map<string, number>()
    for (const { tags_detail: tags } of assets) {
      const current = tags?.find((tag) => String(tag.tag_id) === typeId)
      if (current && String(current.id) !== valueId)
        counts.set(current.value, (counts.get(current.value) ?? 0) + 1)
    }
    return counts.size ? [{ typeName, to, from: [...counts] }] : []
  })
}

export function tagBatch(selected: string[], chips: TagChip[]): TagBatch {
  const tag_data = chips.map(({ typeId, valueId }) => ({ tag_type_id: typeId, tag_value_id: valueId }))
  return {
    target_type: 'asset',
    mode: 'merge',
    updates: selected.map((target_id) => ({ target_id, tag_data })),
  }
}
