import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { UserProfile } from '@/api/account'
import { saveSetting } from '@/api/account'
import { deleteAsset } from '@/api/assets'
import type { PendingTransaction } from '@/api/trades'
import { onEvent } from '@/platform/events'
import { setTransport } from '@/platform/http'
import { readItem, storageKeys, writeItem } from '@/platform/storage'
import { analytics } from '@/utils/analytics'
import { call } from '@/utils/call'
import { clearQueryCache } from '@/utils/queryCache'
import { settingsApi } from '@/utils/settings'
import { readSwrCache, writeSwrCache } from '@/utils/swrCache'
import { expectConsole } from '../../tests/expectConsole'
import { useChartCacheStore } from './chartCache'
import { usePendingTxStore } from './pendingTx'
import { usePnlColorStore } from './pnlColor'
import { useThemeStore } from './theme'
import { useUserStore } from './user'

const ann: UserProfile = { id: 'ann' }
const bob: UserProfile = { id: 'bob' }

/** The backend's responses by path; an array contains successive responses. */
let responses: Record<string, unknown>
let calls: string[]

beforeEach(() => {
  setActivePinia(createPinia())
  clearQueryCache()
  expectConsole('[Pages]', '[Settings]', '[pnlColor]', '[theme]')
  responses = {}
  calls = []
  setTransport(async (request) => {
    const path = new URL(request.url).pathname.replace('/api/v1', '')
    calls.push(`${request.method} ${path}`)
    const response = responses[path]
    return response === undefined ? new Response('{}', { status: 500 }) : Response.json(await response)
  })
})
afterEach(() => setTransport())

test("removes the previous user's data before a new user sees anything", () => {
  const user = useUserStore()
  const cache = useChartCacheStore()
  const events: (string | undefined)[] = []
  const stops = [
    onEvent('auth:user-switch', () => events.push(`switch from ${user.userInfo?.id}`)),
    onEvent('auth:logout', () => events.push(`logout ${user.isLoggedIn}`)),
  ]
  user.setAuth('t1', ann)
  cache.setHomeStats({ totalAssets: 1 })
  const copies = ['home_stats_cache', 'dividend_tab_cache', 'asset_history_pnl_cache_a1']
  copies.forEach((key) => writeSwrCache(key, ann, { totalAssets: 1 }))
  writeSwrCache('home_stats_cache', bob, { totalAssets: 2 })
  analytics.track('of ann')
  user.setAuth('t2', bob)
  expect(cache.homeData.stats).toBeNull()
  expect(analytics.eventQueue).toEqual([])
  user.logout()
  user.setAuth('t3', ann)
  user.authPromptShown = true
  user.setAuth('t4', ann)
  expect(events).toEqual(['switch from ann', 'logout false'])
  expect(user.authPromptShown).toBe(false)
  user.logout()
  expect(copies.map((key) => readSwrCache(key, ann))).toEqual([null, null, null])
  expect(storageKeys().filter((key) => /auth_token|user_info/.test(key))).toEqual([])
  stops.forEach((stop) => stop())
})

test("doesn't sign in if the device has no storage left", () => {
  const user = useUserStore()
  const full = vi.spyOn(localStorage, 'setItem').mockImplementation(() => {
    throw new Error('QuotaExceededError')
  })
  expect(() => user.setAuth('t1', ann)).toThrow('手机存储空间不足')
  full.mockRestore()
  expect([user.isLoggedIn, user.userInfo]).toEqual([false, null])

  // There was room for the profile, but not for the token. The app is opened again.
  writeItem('user_info', ann)
  setActivePinia(createPinia())
  expect(useUserStore().ledgerOwner).toBe('')
})

test('uses the user who signs in in another window', () => {
  const user = useUserStore()
  const signInElsewhere = (token: string, profile: UserProfile) => {
    writeItem('user_info', profile)
    writeItem('auth_token', token)
    window.dispatchEvent(Object.assign(new Event('storage'), { key: 'auth_token' }))
  }
  user.setAuth('t1', ann)
  useChartCacheStore().setHomeStats({ totalAssets: 1 })
  signInElsewhere('t2', ann)
  expect(useChartCacheStore().homeData.stats).toEqual({ totalAssets: 1 })
  signInElsewhere('t3', bob)
  expect([user.userInfo?.id, user.token, useChartCacheStore().homeData.stats]).toEqual(['bob', 't3', null])
})

test('stores preferences on the device, and ignores invalid values', () => {
  writeItem('show_xirr_unavailable', false)
  writeItem('display_fx_pnl', '')
  const user = useUserStore()
  expect([user.showXirrUnavailable, user.displayFxPnl, user.singlePortfolioMode]).toEqual([
    false,
    true,
    false,
  ])
  user.setMainCurrency('usd')
  expect(user.mainCurrency).toBe('USD')
  user.setMainCurrency('XYZ')
  user.setDisplayFxPnl('false')
  user.setUserHideName(true)
  expect([user.mainCurrency, user.displayFxPnl, user.desensitizeLevel]).toEqual(['CNY', false, 'none'])
  user.logout()
  expect(readItem('user_hide_name')).toBe(true)
})

test('masks amounts in all windows when one does', () => {
  const user = useUserStore()
  writeItem('hide_assets', true)
  window.dispatchEvent(Object.assign(new Event('storage'), { key: 'hide_assets' }))
  expect(user.desensitizeLevel).toBe('user_amount')
  user.setHideAssets(false)
})

test('requests a setting once, and returns the default if there is none', async () => {
  responses = { '/settings/a': { value: false }, '/settings/b': { value: null }, '/settings/': {} }
  expect([
    await settingsApi.get('a', 5),
    await settingsApi.get('b', 5),
    await settingsApi.get('b', 6),
  ]).toEqual([false, 5, 6])
  expect(calls).toHaveLength(2)
  expect(await settingsApi.set('a', 'x')).toBe(true)
  responses['/settings/a'] = { value: 'x' }
  expect(await settingsApi.get('a')).toBe('x')
  let respondLate = (_: unknown) => {}
  responses['/settings/d'] = new Promise((resolve) => (respondLate = resolve))
  const pending = settingsApi.get('d')
  await settingsApi.set('d', 'new')
  responses['/settings/d'] = { value: 'new' }
  respondLate({ value: 'old' })
  await pending
  expect(await settingsApi.get('d')).toBe('new')
  expect(await settingsApi.get('c', 7)).toBe(7)
  expect(await settingsApi.get('c', 8)).toBe(8)
})

test('ignores a late response for the previous user', async () => {
  const user = useUserStore()
  user.setAuth('t1', ann)
  let respond = (_: unknown) => {}
  responses = { '/settings/goal': new Promise((resolve) => (respond = resolve)) }
  const pending = settingsApi.get('goal', 0)
  user.setAuth('t2', bob)
  respond({ value: 100 })
  expect(await pending).toBe(0)
  responses = { '/settings/goal': { value: 7 } }
  expect(await settingsApi.get('goal', 0)).toBe(7)
})

const entry = (id: string, change: Partial<PendingTransaction> = {}): PendingTransaction => ({
  id,
  asset_id: 'a',
  portfolio_id: 'p',
  direction: 'buy',
  nav_date: '2026-03-02',
  nav_ready: false,
  ...change,
})

test('pending transactions: a local change overrides an earlier response', async () => {
  useUserStore().setAuth('t1', ann)
  const store = usePendingTxStore()
  responses = {
    '/pending-transactions/': [
      entry('late', { nav_date: '2026-03-01' }),
      entry('ready', { nav_ready: true }),
      {},
    ],
  }
  const [first, joined] = await Promise.all([store.refreshIfStale(), store.refreshIfStale({ force: true })])
  expect(first).toEqual(joined)
  expect(store.items.map((item) => item.id)).toEqual(['ready', 'late'])
  expect(await store.refreshIfStale()).toEqual({ ok: true, fetched: false })
  expect(calls).toHaveLength(1)

  const refresh = store.refresh()
  expect(store.loading).toBe(true)
  store.add(entry('new'))
  store.patch('new', { fee: undefined })
  expect(await refresh).toMatchObject({ ok: true })
  expect(store.items.map((item) => item.id)).toEqual(['ready', 'new', 'late'])
  store.remove('late')

  useUserStore().setAuth('t2', bob)
  store.hydrate()
  expect(store.items).toEqual([])
  useUserStore().setAuth('t3', ann)
  store.hydrate()
  expect(store.items.map((item) => item.id)).toEqual(['ready', 'new'])
})

test('pending transactions: refetches after a write that may have changed them, also during a request', async () => {
  useUserStore().setAuth('t1', ann)
  const store = usePendingTxStore()
  responses = { '/pending-transactions/': [entry('first')], '/assets/a1': {}, '/settings/': {} }
  await store.refreshIfStale()
  await call(saveSetting, { body: { key: 'home_module_order', value: [] } })
  expect(await store.refreshIfStale()).toMatchObject({ fetched: false })
  await call(deleteAsset, { id: 'a1' })
  expect(await store.refreshIfStale()).toMatchObject({ fetched: true })

  let respondLate = (_: unknown) => {}
  responses['/pending-transactions/'] = new Promise((resolve) => (respondLate = resolve))
  const refresh = store.refresh()
  await call(deleteAsset, { id: 'a1' })
  responses['/pending-transactions/'] = []
  respondLate([entry('first')])
  expect(await refresh).toEqual({ ok: true, fetched: true })
  expect(store.items).toEqual([])
})

test('changes the colours of gains and losses at once, and undoes it if the backend refuses', async () => {
  useUserStore().setAuth('t1', ann)
  const store = usePnlColorStore()
  responses = { '/settings/pnl_color_scheme': { value: 'green-up' } }
  await store.ensureSynced('ann')
  await store.ensureSynced('ann')
  expect([store.isGreenUp, calls.length]).toEqual([true, 1])
  const saving = store.setScheme('red-up')
  expect(store.isGreenUp).toBe(false)
  expect(await saving).toBe(false)
  expect(store.isGreenUp).toBe(true)
  useUserStore().logout()
  expect(store.isGreenUp).toBe(false)
  expect(storageKeys().filter((key) => key.startsWith('app_pnl'))).toEqual([])
})

test('retries to load the colours when the next page is shown', async () => {
  useUserStore().setAuth('t1', ann)
  const store = usePnlColorStore()
  await store.ensureSynced('ann')
  expect(store.isGreenUp).toBe(false)
  responses = { '/settings/pnl_color_scheme': { value: 'green-up' } }
  await store.ensureSynced('ann')
  expect(store.isGreenUp).toBe(true)
})

test('the theme follows the phone only if the user has chosen that', () => {
  const theme = useThemeStore()
  expect(theme.dataTheme).toBe('light')
  theme.setSystemTheme('dark')
  expect(theme.dataTheme).toBe('light')
  theme.preference = 'system'
  expect(theme.dataTheme).toBe('dark')
  theme.setSystemTheme('')
  expect(theme.dataTheme).toBe('dark')
  theme.setPreference('blue')
  expect([theme.dataTheme, readItem('app_theme')]).toEqual(['light', 'light'])
})

test('keeps showing figures that have expired', () => {
  vi.useFakeTimers({ now: new Date('2026-12-22T10:00:00+08:00') })
  const cache = useChartCacheStore()
  cache.setTrendData({ categories: [] }, '1y')
  cache.setHomeStats({ totalAssets: 1 })
  vi.advanceTimersByTime(299_999)
  expect([cache.isHomeDataExpired, cache.isTrendRangeDataExpired('1y')]).toEqual([false, false])
  vi.advanceTimersByTime(1)
  expect([cache.isHomeDataExpired, cache.isTrendRangeDataExpired('6m')]).toEqual([true, true])
  expect([cache.getHomeStats, cache.getTrendData, cache.getTrendDataByRange('1y')]).toEqual([
    { totalAssets: 1 },
    { categories: [] },
    { categories: [] },
  ])
  expect(cache.getAnalysisCharts).toEqual([])
  vi.useRealTimers()
})
