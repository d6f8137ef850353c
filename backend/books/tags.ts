import type { TagChoice, TagType } from '../../src/records/tags'
import { fail, type Context } from '../context'

/** The list that replaces the tags of a portfolio or a holding, one value of each type. */
export function readTagData({ store }: Context, owner: string, tagData: unknown): TagChoice[] {
  if (!Array.isArray(tagData)) fail(422, '标签格式有误')
  const types = new Map(store.list<TagType>('tag_types', owner).map((type) => [type.id, type]))
  const chosen = new Map<string, TagChoice>()
  for (const item of tagData as Partial<TagChoice>[]) {
    const type = types.get(String(item?.tagTypeId))
    const value = type?.values.find(({ id }) => id === item.tagValueId)
    if (!type || !value) fail(422, '标签不存在或已删除')
    chosen.set(type.id, { tagTypeId: type.id, tagValueId: value.id })
  }
  return [...chosen.values()]
}

/** Tags that the system keeps stay whatever the user chooses. */
export function keepSystemTags({ store }: Context, owner: string, before: TagChoice[], after: TagChoice[]) {
  const system = new Set(
    store
      .list<TagType>('tag_types', owner)
      .filter((type) => type.is_system)
      .map((type) => type.id),
  )
  const isSystem = ({ tagTypeId }: TagChoice) => system.has(tagTypeId)
  return [...before.filter(isSystem), ...after.filter((choice) => !isSystem(choice))]
}
