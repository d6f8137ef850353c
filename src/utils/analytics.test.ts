import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type * as Http from '@/platform/http'
import type { Analytics, AnalyticsEvent } from './analytics'
import { storage } from './storage'

interface Sent {
  path: string
  authorization: string | null
  body: Record<string, unknown> & { events?: AnalyticsEvent[] }
}

let http: typeof Http
let analytics: Analytics
let sent: Sent[]
/** The backend's response to all requests. */
let respond: () => Response | Promise<Response>

/** The module keeps its state until the app restarts, so each test imports it anew. */
beforeEach(async () => {
  vi.useFakeTimers()
  vi.resetModules()
  respond = () => new Response('{}')
  const calls: Sent[] = (sent = [])
  http = await import('@/platform/http')
  http.setTransport(async (request) => {
    const path = new URL(request.url).pathname.replace('/api/v1', '')
    const authorization = request.headers.get('Authorization')
    if (path.startsWith('/analytics')) calls.push({ path, authorization, body: await request.json() })
    return respond()
  })
  analytics = (await import('./analytics')).analytics
})
afterEach(() => {
  vi.clearAllTimers()
  vi.useRealTimers()
})

const batches = () => sent.filter(({ path }) => path === '/analytics/events/batch')
const names = (events: AnalyticsEvent[] = []) => events.map((event) => event.event_name)
const queued = () => names(analytics.eventQueue)
/** Waits for responses. */
const settle = () => vi.advanceTimersByTimeAsync(1)
const trackMany = (count: number) =>
  Array.from({ length: count }, (_, index) => analytics.track(`event ${index}`))

test('each start is a session; sends ten events per batch', async () => {
  analytics.init()
  trackMany(11)
  await settle()
  expect(sent.map(({ path }) => path)).toEqual(['/analytics/session/start', '/analytics/events/batch'])
  expect(batches()[0]!.body).toMatchObject({ session_id: analytics.sessionId, app_version: '1.0.0' })
  expect(batches()[0]!.body.events).toHaveLength(10)
  expect(queued()).toEqual(['event 10'])

  await analytics.sessionEnd(2900, 0)
  expect(names(batches()[1]!.body.events)).toEqual(['event 10'])
  expect(sent.at(-1)).toMatchObject({ path: '/analytics/session/end', body: { duration: 2, page_count: 0 } })
})

test('a batch that fails four times returns to the front of the queue, which survives a restart', async () => {
  analytics.init()
  respond = () => new Response('', { status: 500 })
  analytics.track('first')
  analytics.flush()
  await settle()
  analytics.track('second')
  await vi.advanceTimersByTimeAsync(7100)
  expect(batches()).toHaveLength(4)
  expect(queued()).toEqual(['first', 'second'])
  expect(names(storage.get('analytics_event_queue') as AnalyticsEvent[])).toEqual(['first', 'second'])
})

test('never sends the events of a previous user', async () => {
  storage.set('auth_token', 'token of the first')
  analytics.init()
  respond = () => new Response('', { status: 500 })
  analytics.track('of the first')
  analytics.flush()
  await settle()
  analytics.clearQueue()
  storage.set('auth_token', 'token of the second')
  await vi.advanceTimersByTimeAsync(7100)
  expect(queued()).toEqual([])
  expect(new Set(batches().map((batch) => batch.authorization))).toEqual(
    new Set(['Bearer token of the first']),
  )
})

test('sends an immediate event alone, without queueing it', async () => {
  analytics.init()
  respond = () => new Response('', { status: 500 })
  analytics.track('waits')
  analytics.track('urgent', {}, { immediate: true })
  await vi.advanceTimersByTimeAsync(7100)
  expect(batches().map(({ body }) => names(body.events))).toEqual(Array(4).fill(['urgent']))
  expect(queued()).toEqual(['waits'])
})

test('drops the oldest events if the queue is full', () => {
  analytics.init({ batchSize: 1000 })
  trackMany(201)
  expect([analytics.eventQueue.length, analytics.droppedCount, queued()[0]]).toEqual([200, 1, 'event 1'])
})

test('reports failed requests without their query, and none for an expired session', async () => {
  analytics.init()
  const call = async (status: number, body: object) => {
    respond = () => new Response(JSON.stringify(body), { status })
    await http.httpRequest({ url: 'http://127.0.0.1/api/v1/assets/7?name=secret' })
  }
  await call(401, {})
  await call(200, {})
  await call(404, { detail: '资产不存在' })
  respond = () => Promise.reject(new Error('offline'))
  await http.httpRequest({ url: '/api/v1/tags?q=secret', method: 'post' }).catch(() => {})

  const errors = analytics.eventQueue.map((event) => event.properties)
  expect(errors).toMatchObject([
    {
      error_type: 'api_error',
      error_code: 404,
      error_msg: 'HTTP 404',
      response: '资产不存在',
      method: 'GET',
    },
    { error_type: 'api_error', error_code: 0, error_msg: 'request:fail offline', method: 'POST' },
  ])
  expect(JSON.stringify(errors)).not.toContain('secret')
})

test("doesn't report the contents of a refused form", async () => {
  analytics.init()
  const detail = [
    { loc: ['body', 'amount'], msg: '金额过大', input: 'secret' },
    '「secret」的余额不足，每月利息 4,321.05',
  ]
  respond = () => new Response(JSON.stringify({ detail }), { status: 422 })
  const refused = await http.httpRequest({ url: '/api/v1/transactions/', method: 'post' })
  analytics.trackBusinessError('save', refused)
  // The event that browsers fire for an unhandled rejection.
  window.dispatchEvent(Object.assign(new Event('unhandledrejection'), { reason: refused }))

  const errors = analytics.eventQueue.map((event) => event.properties)
  expect(errors).toMatchObject([
    { error_type: 'api_error', response: '金额过大；「…」的余额不足，每月利息 …' },
    { error_type: 'business_error', error_message: 'HTTP 422' },
    { error_type: 'promise_error', reason: 'HTTP 422' },
  ])
  expect(JSON.stringify(errors)).not.toContain('secret')
})

test('sends nothing if switched off, also no page timings', async () => {
  analytics.init({ enabled: false })
  analytics.trackPageView('/pages/home/index')
  analytics.track('tap')
  analytics.trackError('business_error')
  await analytics.sessionEnd(1000, 0)
  await vi.advanceTimersByTimeAsync(60_000)
  expect([sent, analytics.eventQueue]).toEqual([[], []])
  analytics.identify('7')
  expect(storage.get('analytics_user_id')).toBe('7')
})

test('the last flush waits for its response, for a limited time', async () => {
  analytics.init()
  await analytics.flushNow()
  respond = () => new Promise(() => {})
  analytics.track('last')
  let done = false
  void analytics.flushNow().then(() => (done = true))
  await vi.advanceTimersByTimeAsync(790)
  expect(done).toBe(false)
  await vi.advanceTimersByTimeAsync(20)
  expect(done).toBe(true)
})

test('names page events after their page', () => {
  analytics.init()
  const paths = ['/pages/home/index', '/subpages/portfolio/detail/detail', '/pages/my/', '']
  paths.forEach((path) => analytics.trackPageView(path, { from: 'tab' }))
  expect(queued()).toEqual(['index_view', 'detail_view', 'my_view', 'unknown_page'])
  expect(analytics.eventQueue[0]!.properties).toEqual({ from: 'tab', enter_time: Date.now() })
})
