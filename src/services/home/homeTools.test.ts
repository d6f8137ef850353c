import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type * as HomeTools from './homeTools'
import { featureCatalogue } from './toolCatalogue'

const user = { id: 'first' }
const day = 86_400_000

let tools: typeof HomeTools
let asked: number
let answer: unknown

/** What the backend hides is remembered as long as the app runs: each test starts it anew. */
beforeEach(async () => {
  vi.useFakeTimers({ now: Date.UTC(2026, 11, 1) })
  vi.resetModules()
  for (const kind of ['warn', 'error', 'log'] as const) vi.spyOn(console, kind).mockImplementation(() => {})
  const { setActivePinia, createPinia } = await import('pinia')
  setActivePinia(createPinia())
  const http = await import('@/platform/http')
  asked = 0
  http.setTransport(() => {
    asked++
    return new Response(JSON.stringify(answer))
  })
  tools = await import('./homeTools')
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const keys = () => tools.getVisibleHomeTools(null, user).map((tool) => tool.key)

test('the backend hides a tool, and that outlives a restart', async () => {
  answer = { visible: false }
  expect(await tools.refreshFeatureVisibility(null)).toBeNull()
  expect(await tools.refreshFeatureVisibility(user)).toEqual(['daily_quote'])
  expect(keys()).toHaveLength(10)
  expect(await tools.refreshFeatureVisibility(user)).toBeNull()
  expect(asked).toBe(1)

  answer = { visible: 'yes' }
  expect(await tools.refreshFeatureVisibility(user, { force: true })).toBeNull()
  expect(keys()).not.toContain('daily_quote')

  vi.resetModules()
  tools = await import('./homeTools')
  expect(keys()).toContain('daily_quote')
  expect([
    tools.loadFeatureVisibilityCache({ id: 'second' }),
    tools.loadFeatureVisibilityCache(user),
  ]).toEqual([false, true])
  expect(keys()).not.toContain('daily_quote')
})

test('a tool is new for thirty days, or until its user opened it', async () => {
  const isNew = (at: number, who = user) => {
    vi.setSystemTime(at)
    return tools.markNewTools(featureCatalogue, who)[0]!.isNew
  }
  const last = Date.UTC(2026, 10, 8) + 30 * day
  expect([isNew(Date.UTC(2026, 9, 1)), isNew(last), isNew(last + 1)]).toEqual([true, true, false])

  const { useUserStore } = await import('@/stores/user')
  const quote = featureCatalogue[0]!
  tools.openHomeTool(quote)
  expect(isNew(last)).toBe(true)
  useUserStore().setAuth('token', user)
  tools.openHomeTool(quote)
  expect([isNew(last), isNew(last, { id: 'second' })]).toEqual([false, true])
})

test('an arrangement is kept on the device even when the server refuses it', async () => {
  answer = {}
  expect(await tools.saveHomeToolsVisible(['recurring'], null, user)).toBe(true)
  expect(tools.readHomeToolsConfig(user)).toEqual({ visible: ['recurring'], order: ['recurring'] })

  const http = await import('@/platform/http')
  http.setTransport(() => new Response('{}', { status: 500 }))
  expect(await tools.saveHomeToolsRows(2, tools.readHomeToolsConfig(user), user)).toBe(false)
  expect(tools.readHomeToolsConfig(user)).toEqual({
    visible: ['recurring'],
    order: ['recurring'],
    rowsPerPage: 2,
  })
  expect(tools.readHomeToolsConfig({ id: 'second' })).toBeNull()
})
