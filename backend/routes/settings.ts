import { Hono } from 'hono'
import { fail, readBody, userId, type Context } from '../context'

/** Preferences of the signed-in user. Null and the empty text mean that one isn't set. */
export function settings({ store }: Context): Hono {
  const routes = new Hono()

  function save(owner: string, entries: [string, unknown][]) {
    if (entries.some(([key]) => !/^[\w.:-]{1,100}$/.test(key))) fail(422, '设置项名称无效')
    store.transaction(() => {
      for (const [key, value] of entries) {
        if (value === null || value === undefined || value === '') store.remove('settings', owner, key)
        else store.put('settings', owner, key, { key, value })
      }
    })
  }

  routes.get('/settings/', (call) => {
    const kept = store.list<{ key: string; value: unknown }>('settings', userId(call))
    return call.json({ settings: Object.fromEntries(kept.map(({ key, value }) => [key, value])) })
  })

  routes.get('/settings/:key', (call) => {
    const key = call.req.param('key')
    const kept = store.get<{ value: unknown }>('settings', userId(call), key)
    return call.json({ key, value: kept?.value ?? null })
  })

  routes.post('/settings/', async (call) => {
    const owner = userId(call)
    const { key, value } = await readBody(call)
    save(owner, [[typeof key === 'string' ? key : '', value]])
    return call.json({ success: true })
  })

  routes.post('/settings/batch', async (call) => {
    const owner = userId(call)
    const { settings: changes } = await readBody(call)
    if (typeof changes !== 'object' || changes === null || Array.isArray(changes)) fail(422, '设置内容无效')
    save(owner, Object.entries(changes))
    return call.json({ success: true })
  })

  routes.delete('/settings/:key', (call) => {
    store.remove('settings', userId(call), call.req.param('key'))
    return call.json({ success: true })
  })

  return routes
}
