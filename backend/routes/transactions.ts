import { Hono } from 'hono'
import { findDuplicate, previewEntry, readEntry, recordEntry } from '../books/recording'
import { readBody, userId, type Context } from '../context'

export function transactions(context: Context): Hono {
  const routes = new Hono()

  routes.get('/transactions/check-same-day', (call) =>
    call.json({ duplicate: findDuplicate(context, userId(call), call.req.query()) }),
  )

  routes.post('/transactions/preview', async (call) => {
    const owner = userId(call)
    return call.json(previewEntry(context, owner, readEntry(context, owner, await readBody(call))))
  })

  routes.post('/transactions/', async (call) => {
    const owner = userId(call)
    const body = await readBody(call)
    const entry = recordEntry(context, owner, readEntry(context, owner, body), body)
    return call.json({ ...entry, anchor_warning: null })
  })

  return routes
}
