import {
  createTagType,
  deleteTagType,
  filterByTags,
  getTagFilterOptions,
  getTagTypes,
  reorderTagTypes,
  reorderTagValues,
  saveTagValues,
  tagMany,
  updateTagType,
  type TagType,
  type TagValue,
} from '../../src/api/tags'
import type { Account } from '../accounts/account'
import { renameTargets } from '../books/charts/charts'
import { requireHolding } from '../books/holding'
import { findHoldings } from '../books/tags/tagFilter'
import { readTagData } from '../books/tags/tags'
import { isSystemType, listTagTypes, orderOf } from '../books/tags/tagTypes'
import { serve } from '../http/serve'
import { fail } from '../input/apiError'
import { oneOf, readOrder, readRecords, readText, type Body } from '../input/body'

function requireOwnType(account: Account, id: string): TagType {
  if (isSystemType(id)) fail(403, '系统标签不能修改')
  return account.get('tag_types', id) ?? fail(404, '标签不存在或已删除')
}

const save = (account: Account, type: TagType) => account.put('tag_types', type.id, type)

export const tags = [
  serve(getTagTypes, ({ account, scope }) => listTagTypes(account, scope)),
  serve(createTagType, ({ account, body }) => {
    const type: TagType = {
      id: account.newId(),
      ...readType(body),
      order: Math.max(-1, ...account.list('tag_types').map(orderOf)) + 1,
      is_system: false,
      is_enabled: true,
      usage: 'analysis',
      create_time: account.clock.now().toISOString(),
      values: [],
    }
    save(account, type)
    return type
  }),
  serve(reorderTagTypes, ({ account, body }) => {
    const order = readOrder(body.order_list)
    for (const type of account.list('tag_types')) {
      if (order.has(type.id)) save(account, { ...type, order: order.get(type.id) })
    }
  }),
  serve(reorderTagValues, ({ account, body }) => {
    const type = requireOwnType(account, readText(body.tag_type_id, '标签'))
    const order = readOrder(body.order_list)
    const values = type.values.map((value) => ({ ...value, order: order.get(value.id) ?? value.order }))
    save(account, { ...type, values: values.sort((one, other) => orderOf(one) - orderOf(other)) })
  }),
  serve(updateTagType, ({ account, id, body }) =>
    save(account, { ...requireOwnType(account, id), ...readType(body) }),
  ),
  serve(deleteTagType, ({ account, id }) => account.remove('tag_types', requireOwnType(account, id).id)),
  serve(saveTagValues, ({ account, id, body: { values } }) => {
    const type = requireOwnType(account, id)
    if (!Array.isArray(values)) fail(422, '标签值格式有误')
    const existingIds = new Set(type.values.map((value) => value.id))
    const saved = values.map((item: Partial<TagValue>, order): TagValue => {
      const value = readText(item?.value, '标签值', 50).trim() || fail(422, '标签值不能为空')
      return {
        id: item.id && existingIds.has(item.id) ? item.id : account.newId(),
        value,
        color: null,
        order,
      }
    })
    const namesById = new Map(saved.map(({ id, value }) => [id, value]))
    const remaining = type.values.filter((tag) => namesById.has(tag.id))
    const newNames = new Map(remaining.map((tag) => [tag.value, namesById.get(tag.id)!]))
    renameTargets(account, id, newNames)
    save(account, { ...type, values: saved })
  }),

  serve(tagMany, ({ account, body }) => {
    oneOf(body.target_type, ['asset'], '标签对象')
    oneOf(body.mode, ['merge'], '更新方式')
    for (const { target_id, tag_data } of readRecords(body.updates, '标签')) {
      const holding = requireHolding(account, target_id)
      const chosen = readRecords(tag_data, '标签').map(({ tag_type_id, tag_value_id }) => ({
        tagTypeId: requireOwnType(account, readText(tag_type_id, '标签')).id,
        tagValueId: tag_value_id,
      }))
      const added = readTagData(account, chosen)
      const types = new Set(added.map(({ tagTypeId }) => tagTypeId))
      const others = holding.tags.filter(({ tagTypeId }) => !types.has(tagTypeId))
      account.book.saveHolding({ ...holding, tags: [...others, ...added] })
    }
  }),
  serve(getTagFilterOptions, ({ account }) => ({
    tag_types: listTagTypes(account, 'asset').map(({ id, name, color, is_system, values }) => ({
      id,
      name,
      color,
      is_system,
      tags: values.map((value) => ({ id: value.id, name: value.value })),
    })),
  })),
  serve(filterByTags, ({ account, body }) => findHoldings(account, body)),
]

function readType(body: Body): Pick<TagType, 'name' | 'scope' | 'color'> {
  const name = readText(body.name, '标签名称', 50)
  if (!name.trim()) fail(422, '请输入标签名称')
  const scope = Array.isArray(body.scope) ? body.scope.map(String) : []
  return { name, scope, color: readText(body.color, '颜色', 20) || '#0052D9' }
}
