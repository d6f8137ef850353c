import type { TagChoice, TagDetail } from '../../../src/api/tags'
import type { Account } from '../../accounts/account'
import { fail } from '../../input/apiError'
import { orderOf } from './tagTypes'

/** All tags of the user for display, by id, in the user's order of types. */
export function tagDetails(account: Account): Map<string, TagDetail> {
  const details = new Map<string, TagDetail>()
  const types = account.list('tag_types').sort((one, other) => orderOf(one) - orderOf(other))
  for (const type of types) {
    for (const { id, value, color } of type.values) {
      details.set(id, {
        id,
        tag_id: type.id,
        value,
        color: color || type.color || '#0052D9',
        is_system: false,
        tag_type_name: type.name,
      })
    }
  }
  return details
}

export function chosenTags(tags: Map<string, TagDetail>, choices: TagChoice[]): TagDetail[] {
  const chosen = new Set(choices.map(({ tagValueId }) => tagValueId))
  return chosen.size ? [...tags.values()].filter(({ id }) => chosen.has(id)) : []
}

/** Validates the tags chosen for a holding or a portfolio, at most one per type. */
export function readTagData(account: Account, tagData: unknown): TagChoice[] {
  if (!Array.isArray(tagData)) fail(422, '标签格式有误')
  const types = new Map(account.list('tag_types').map((type) => [type.id, type]))
  const chosen = new Map<string, TagChoice>()
  for (const item of tagData as Partial<TagChoice>[]) {
    const type = types.get(String(item?.tagTypeId))
    const value = type?.values.find(({ id }) => id === item.tagValueId)
    if (!type || !value) fail(422, '标签不存在或已删除')
    chosen.set(type.id, { tagTypeId: type.id, tagValueId: value.id })
  }
  return [...chosen.values()]
}
