import type { TagChoice, TagDetail, TagType } from '@/api/tags'
import { parseServerDate } from '@/utils/format'

/** The colour of tag types without one. */
export const defaultTagColor = '#0052D9'

/** The selected tag of each type: type id to tag id. */
export type TagSelection = Map<string, string>

/** The scope is a list, its JSON text or a single word. An empty one means everywhere. */
export function scopesOf(type: TagType): string[] {
  if (typeof type.scope !== 'string') return Array.isArray(type.scope) ? type.scope : []
  try {
    const scopes: unknown = JSON.parse(type.scope)
    return Array.isArray(scopes) ? scopes : []
  } catch {
    return type.scope ? [type.scope] : []
  }
}

/** The user's tag types for a portfolio or an asset. */
export function offeredTagTypes(types: TagType[], scope: 'portfolio' | 'asset'): TagType[] {
  return types.filter((type) => {
    const scopes = scopesOf(type)
    return !type.is_system && type.is_enabled !== false && (scopes.length === 0 || scopes.includes(scope))
  })
}

export function orderTagTypes(types: TagType[]): TagType[] {
  return types.toSorted((a, b) => (a.order ?? 0) - (b.order ?? 0))
}

/** The user's tag types in their order. If two have the same position, the newer one comes first. */
export function ownTagTypes(types: TagType[]): TagType[] {
  const created = ({ create_time }: TagType) => parseServerDate(create_time)?.getTime() ?? 0
  return types
    .filter((type) => !type.is_system)
    .sort((one, other) => (one.order ?? 999) - (other.order ?? 999) || created(other) - created(one))
}

/** The selection for an object's tags. If it has two of one type, the later one counts. */
export function selectionOfTags(tags: TagDetail[] | null | undefined): TagSelection {
  return new Map((tags ?? []).map((tag) => [String(tag.tag_id), String(tag.id)]))
}

/**
 * The selection for a holding, by the ids of its tags. Tags of types that aren't listed are kept, so that saving
 * doesn't delete them. Standard attributes are excluded.
 */
export function selectionOfValues(
  valueIds: string[] | null | undefined,
  types: TagType[],
  carried: TagDetail[] | null | undefined,
): TagSelection {
  const selection: TagSelection = new Map()
  for (const id of new Set((valueIds ?? []).map(String))) {
    const type = types.find((each) => each.values.some((value) => String(value.id) === id))
    const tag = (carried ?? []).find((each) => String(each.id) === id)
    const typeId = type?.id ?? tag?.tag_id
    if (typeId !== undefined && !type?.is_system && !tag?.is_system) selection.set(String(typeId), id)
  }
  return selection
}

/** Selects or deselects a tag. Each type has at most one selected tag. */
export function toggleTag(selection: TagSelection, typeId: string, valueId: string): TagSelection {
  const changed = new Map(selection)
  changed.delete(typeId)
  if (selection.get(typeId) !== valueId) changed.set(typeId, valueId)
  return changed
}

export function toTagData(selection: TagSelection): TagChoice[] {
  return [...selection].map(([tagTypeId, tagValueId]) => ({ tagTypeId, tagValueId }))
}

export interface TagChip {
  typeId: string
  typeName: string
  valueId: string
  text: string
  color: string
}

/** The selected tags, in the order of their types. */
export function chosenTags(selection: TagSelection, offered: TagType[]): TagChip[] {
  return offered.flatMap((type) => {
    const typeId = String(type.id)
    const value = type.values.find((each) => String(each.id) === selection.get(typeId))
    if (!value) return []
    const color = type.color || defaultTagColor
    return [{ typeId, typeName: type.name, valueId: String(value.id), text: value.value, color }]
  })
}
