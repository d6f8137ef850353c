import type { TagChoice, TagDetail, TagType } from '@/api/tags'
import { parseServerDate } from '@/utils/format'

/** What the sheet of tags shows of its types; a type without a colour of its own takes this one. */
export const defaultTagColor = '#0052D9'

/** One value for each type: from the type's id to the value's. */
export type TagSelection = Map<string, string>

/** A list, the text of a JSON list, or one bare word; nothing means everywhere. */
export function scopesOf(type: TagType): string[] {
  if (typeof type.scope !== 'string') return Array.isArray(type.scope) ? type.scope : []
  try {
    const scopes: unknown = JSON.parse(type.scope)
    return Array.isArray(scopes) ? scopes : []
  } catch {
    return type.scope ? [type.scope] : []
  }
}

/** The types of the user's own from which an object of this kind may take a value. */
export function offeredTagTypes(types: TagType[], scope: 'portfolio' | 'asset'): TagType[] {
  return types.filter((type) => {
    const scopes = scopesOf(type)
    return !type.is_system && type.is_enabled !== false && (scopes.length === 0 || scopes.includes(scope))
  })
}

export function orderTagTypes(types: TagType[]): TagType[] {
  return types.toSorted((a, b) => (a.order ?? 0) - (b.order ?? 0))
}

/** The user's own types in the user's order; of two in one place the newer comes first. */
export function ownTagTypes(types: TagType[]): TagType[] {
  const created = ({ create_time }: TagType) => parseServerDate(create_time)?.getTime() ?? 0
  return types
    .filter((type) => !type.is_system)
    .sort((one, other) => (one.order ?? 999) - (other.order ?? 999) || created(other) - created(one))
}

/** What an object carries; of two values of one type the later wins. */
export function selectionOfTags(tags: TagDetail[] | null | undefined): TagSelection {
  return new Map((tags ?? []).map((tag) => [String(tag.tag_id), String(tag.id)]))
}

/**
 * What a holding carries, from the ids of its values. The type of a value that no listed type has is known from
 * the holding's own tags: what the sheet doesn't show is sent back as it was. System values stay out of it, the
 * backend keeps them by itself.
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

/** A tap on a value: it becomes the type's choice, or the type loses its choice. */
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

/** The chosen values of the offered types, in the order of the types. */
export function chosenTags(selection: TagSelection, offered: TagType[]): TagChip[] {
  return offered.flatMap((type) => {
    const typeId = String(type.id)
    const value = type.values.find((each) => String(each.id) === selection.get(typeId))
    if (!value) return []
    const color = type.color || defaultTagColor
    return [{ typeId, typeName: type.name, valueId: String(value.id), text: value.value, color }]
  })
}
