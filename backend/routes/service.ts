import { Hono } from 'hono'
import type { Context } from '../context'

/** What the service decides for everybody, and the telemetry that nobody evaluates here. */
export function service(_context: Context): Hono {
  const routes = new Hono()
  routes.get('/daily-quote/entry', (call) => call.json({ visible: true }))
  routes.get('/surveys/active', (call) => call.json({ survey: null }))
  for (const path of ['events/batch', 'session/start', 'session/end', 'perf/batch']) {
    routes.post(`/analytics/${path}`, (call) => call.json({ success: true }))
  }
  return routes
}
