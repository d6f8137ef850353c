import { Hono } from 'hono'
import type { TagType, TagValue } from '../../src/records/tags'
import { readNumber, readRecords, readText, type Body } from '../body'
import { fail, readBody, userId, type Context } from '../context'

export function tags(context: Context): Hono {
  const { store, clock } = context
  const routes = new Hono()
  const save = (owner: string, type: TagType) => store.put('tag_types', owner, type.id, type)
  const find = (owner: string, id: string): TagType => {
    const type = store.get<TagType>('tag_types', owner, id)
    if (!type) fail(404, '标签不存在或已删除')
    return type.is_system ? fail(403, '系统标签不能修改') : type
  }

  routes.get('/tags/types', (call) => {
    const scope = call.req.query('scope')
    const types = store
      .list<TagType>('tag_types', userId(call))
      .sort((one, other) => orderOf(one) - orderOf(other))
    return call.json(types.filter((type) => !scope || !type.scope?.length || type.scope.includes(scope)))
  })

  routes.post('/tags/types', async (call) => {
    const owner = userId(call)
    const type: TagType = {
      id: store.newId(),
      ...readType(await readBody(call)),
      order: store.count('tag_types', owner),
      is_system: false,
      is_enabled: true,
      usage: 'analysis',
      create_time: clock.now().toISOString(),
      values: [],
    }
    save(owner, type)
    return call.json(type)
  })

  routes.post('/tags/types/reorder', async (call) => {
    const owner = userId(call)
    const order = readOrder((await readBody(call)).order_list)
    store.transaction(() => {
      for (const type of store.list<TagType>('tag_types', owner)) {
        if (order.has(type.id)) save(owner, { ...type, order: order.get(type.id) })
      }
    })
    return call.json({ success: true })
  })

  routes.post('/tags/values/reorder', async (call) => {
    const owner = userId(call)
    const body = await readBody(call)
    const type = find(owner, readText(body.tag_type_id, '标签'))
    const order = readOrder(body.order_list)
    const values = type.values.map((value) => ({ ...value, order: order.get(value.id) ?? value.order }))
    save(owner, { ...type, values: values.sort((one, other) => orderOf(one) - orderOf(other)) })
    return call.json({ success: true })
  })

  routes.put('/tags/types/:id', async (call) => {
    const owner = userId(call)
    const changes = readType(await readBody(call))
    save(owner, { ...find(owner, call.req.param('id')), ...changes })
    return call.json({ success: true })
  })

  routes.delete('/tags/types/:id', (call) => {
    const owner = userId(call)
    store.remove('tag_types', owner, find(owner, call.req.param('id')).id)
    return call.json({ success: true })
  })

  routes.post('/tags/types/:id/batch-values', async (call) => {
    const owner = userId(call)
    const { values } = await readBody(call)
    const type = find(owner, call.req.param('id'))
    if (!Array.isArray(values)) fail(422, '标签值格式有误')
    const known = new Set(type.values.map(({ id }) => id))
    const saved = values.map((item: Partial<TagValue>, order): TagValue => {
      const value = readText(item?.value, '标签值', 50).trim() || fail(422, '标签值不能为空')
      return { id: item.id && known.has(item.id) ? item.id : store.newId(), value, color: null, order }
    })
    save(owner, { ...type, values: saved })
    return call.json({ success: true })
  })

  return routes
}

const orderOf = ({ order }: { order?: number | null }) => order ?? 0

/** The place of each id, from a list of records of id and order. */
export function readOrder(list: unknown): Map<string, number> {
  return new Map(
    readRecords(list, '顺序').map(({ id, order }, place) => [String(id), readNumber(order, '顺序') ?? place]),
  )
}

function readType(body: Body): Pick<TagType, 'name' | 'scope' | 'color'> {
  const name = readText(body.name, '标签名称', 50)
  if (!name.trim()) fail(422, '请输入标签名称')
  const scope = Array.isArray(body.scope) ? body.scope.map(String) : []
  return { name, scope, color: readText(body.color, '颜色', 20) || '#0052D9' }
}
