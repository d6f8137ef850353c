import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getSettings, saveSetting, saveSettings } from '@/api/account'
import { createAsset } from '@/api/assets'
import { createPortfolio } from '@/api/portfolios'
import { browserHost } from '@/platform/browserHost'
import { openLayers } from '@/platform/dialogs'
import { installPhoneHost } from '@/platform/host'
import { setTransport } from '@/platform/http'
import { navigateBack, navigateTo } from '@/platform/pages'
import { simulatedHost } from '@/platform/simulatedHost'
import { onLaunch } from '@/startup'
import { useUserStore } from '@/stores/user'
import { call } from '@/utils/call'
import { clearQueryCache, invalidateQueries } from '@/utils/queryCache'
import { storage } from '@/utils/storage'
import { expectConsole } from '../../../tests/expectConsole'
import { startLocalBackend, type LocalBackend } from '../../../tests/localBackend'
import { openPage, press, pullDown } from '../../../tests/openPage'
import HomePage from './home.vue'

// These tests only check texts.
vi.mock('@/components/charts/chart-view/chart-view.vue', () => ({ default: { render: () => null } }))

let backend: LocalBackend
let page: VueWrapper | undefined

beforeEach(() => {
  expectConsole('[pnlColor]')
  setActivePinia(createPinia())
  backend = startLocalBackend()
})
afterEach(() => {
  page?.unmount()
  backend.end()
  vi.useRealTimers()
})

async function signIn() {
  const { access_token: token, user } = await backend.signIn()
  useUserStore().setAuth(token, user)
}
const settle = async () => {
  for (let round = 0; round < 30; round++) await flushPromises()
}
async function open() {
  page = await openPage('pages/home/home', HomePage)
  // The cards below the total are rendered after the first frame.
  await vi.waitFor(() => page!.get('.arrange'))
  await settle()
  return page.element as HTMLElement
}

test('shows a demo to signed-out users without any requests', async () => {
  const requests: string[] = []
  setTransport((request) => {
    // The articles of the help site are requested for signed-out users, too.
    if (!request.url.includes('recommend.json')) requests.push(request.url)
    return new Response('null')
  })
  const home = await open()
  expect(home.textContent).toContain('当前为演示模式，点击创建组合开启真实分析')
  expect(home.textContent).toContain('¥582,300.00')
  expect(requests).toEqual([])
  await press('刷新行情')
  expect(openLayers.toast?.title).toBe('演示模式无需刷新')
})

test('ends the demo when the page is shown after the first holding was added, even if the figures are fresh', async () => {
  await signIn()
  const home = await open()
  expect(home.textContent).toContain('当前为演示模式')
  await press('记账')
  expect(openLayers.toast?.title).toBe('资产信息缺失')

  await navigateTo('subpages/portfolio/detail/detail', { id: 'new' })
  const { id } = await call(createPortfolio, { body: { name: '家庭账本' } })
  await call(createAsset, {
    body: { portfolio_id: id, is_custom: true, name: '活期', type: 'cash', original_amount: 1234.5 },
  })
  await navigateBack()
  await settle()
  expect(home.textContent).not.toContain('当前为演示模式')
  expect(home.textContent).toContain('¥1,234.50')
  expect(home.textContent).toMatch(/活期.*家庭账本/)

  // The sign-in page opens above, for the same user.
  useUserStore().expire()
  await settle()
  expect(home.textContent).toContain('¥1,234.50')
  expect(home.textContent).not.toContain('当前为演示模式')

  useUserStore().logout()
  await settle()
  expect(home.textContent).not.toContain('¥1,234.50')
  expect(home.textContent).toContain('当前为演示模式')
})

test('shows an error with a retry if there are no figures, and none otherwise', async () => {
  expectConsole('[Request] Server failure')
  await signIn()
  let total: number | undefined
  // The service is busy at first.
  const refreshes = [new Response('{}', { status: 503 }), Response.json({ success: true, total_updated: 1 })]
  setTransport((request) => {
    const isStats = request.url.endsWith('/assets/home-stats')
    if (isStats && total === undefined) return new Response('{}', { status: 500 })
    if (request.url.endsWith('/refresh-all')) return refreshes.shift()!
    if (request.url.endsWith('/settings/'))
      return Response.json({ settings: { home_module_visibility: { profit: true } } })
    return Response.json(isStats ? { totalAssets: total } : null)
  })
  const home = await open()
  expect(home.textContent).toContain('数据加载失败，点击重试')
  expect(home.textContent).toContain('收益分析')
  expect(home.textContent).not.toContain('暂无收益数据')
  total = 500
  await press('数据加载失败')
  await settle()
  expect(home.textContent).toContain('¥500.00')

  total = undefined
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  await press('刷新行情')
  await settle()
  vi.advanceTimersByTime(500)
  await settle()
  expect(openLayers.toast?.title).toBe('更新成功: 1个资产')
  expect(home.textContent).toContain('¥500.00')
  expect(home.textContent).not.toContain('数据加载失败')
})

/** Responds with the given data by path, which may be promises; other paths get no data. Returns the requests. */
function respondWith(responses: Record<string, unknown>) {
  const requests: string[] = []
  setTransport(async (request) => {
    const path = Object.keys(responses).find((known) => request.url.includes(known))
    if (path) requests.push(`${path} ${await request.text()}`.trim())
    return new Response(JSON.stringify((path && (await responses[path])) ?? null))
  })
  return requests
}

test.each([
  ['the demo', "a new user's figures", {}, '当前为演示模式'],
  ['the total', 'empty lists', { totalAssets: 500, currencySummaries: null }, '¥500.00'],
])('shows %s if the service leaves out %s', async (_, __, stats, shown) => {
  await signIn()
  respondWith({ '/assets/home-stats': stats })
  expect((await open()).textContent).toContain(shown)
})

const homeResponses = (total: number, more = {}) => ({
  '/assets/home-stats': { totalAssets: total, displayCurrency: 'CNY', ...more },
  '/assets/trend': {
    categories: ['2026-01-01', '2026-01-02', '2026-01-03'],
    series: [{ data: [10_000, 20_000, total] }],
  },
})

test('masks names and amounts in lists, legends and goals', async () => {
  await signIn()
  await call(saveSettings, { body: { settings: { asset_goal_amount: 2000, asset_goal_currency: 'CNY' } } })
  const { id } = await call(createPortfolio, { body: { name: '家庭账本' } })
  await call(createAsset, {
    body: { portfolio_id: id, is_custom: true, name: '零钱存款', type: 'cash', original_amount: 1234.5 },
  })
  useUserStore().setHideAssets(true)
  useUserStore().setUserHideName(true)
  const home = await open()
  expect(home.textContent).toContain('资产排行')
  expect(home.textContent).toMatch(/零\*\*款.*自定义.*家\*\*本/)
  await press('趋势图设置')
  const input = document.querySelector<HTMLInputElement>('[aria-label="目标金额"] input')!
  expect([input.value, input.placeholder]).toEqual(['', '****'])
  expect(document.body.textContent).not.toMatch(/家庭账本|零钱存款|1,234|2,?000/)

  // Closing the sheet without a change keeps the goal.
  await press('完成')
  await settle()
  expect((await call(getSettings)).settings.asset_goal_amount).toBe(2000)
})

test.each([
  ['CNY', '🎯 目标 ¥4.00万75%'],
  // After a change of the display currency, the trend arrives later.
  ['USD', undefined],
])('with totals in %s, compares the goal with a trend in CNY: %s', async (displayCurrency, shown) => {
  await signIn()
  respondWith({
    '/settings': { settings: { asset_goal_amount: 40_000, asset_goal_currency: 'CNY' } },
    ...homeResponses(30_000, { displayCurrency, displayAssetGoal: 560_000 }),
  })
  const { textContent: text } = await open()
  expect(text).toContain('3.0万')
  expect(text?.match(/🎯.*?%/)?.[0]).toBe(shown)
})

test('masks amounts, but neither rates nor the debt ratio', async () => {
  await signIn()
  const profits = { holdingPnl: 77, dailyPnlRate: 0.11, positionPnl: 770, positionPnlRate: 1.2 }
  respondWith({
    '/settings': { settings: { home_module_visibility: { profit: true } } },
    ...homeResponses(77_000, { net_worth: 7700, debt_ratio: 25.8, ...profits }),
  })
  useUserStore().setHideAssets(true)
  const { textContent: text } = await open()
  expect(text).not.toMatch(/77/)
  expect(text?.match(/[\d.]+%/g)).toEqual(['25.8%', '0.11%', '0.11%', '1.20%'])
})

test('updates total and trend together after a transaction on another device', async () => {
  await signIn()
  respondWith(homeResponses(30_000))
  const home = await open()
  expect(home.textContent).toMatch(/¥30,000\.00.*3\.0万/)

  await navigateTo('subpages/portfolio/detail/detail', { id: 'any' })
  invalidateQueries('/transactions/')
  respondWith({ 'time_range=1y': new Promise(() => {}), ...homeResponses(50_000) })
  await navigateBack()
  await settle()
  expect(home.textContent).toMatch(/¥50,000\.00.*5\.0万/)

  await press('近1年')
  expect(home.textContent).not.toContain('5.0万')
})

async function restart() {
  page?.unmount()
  clearQueryCache()
  setActivePinia(createPinia())
  return open()
}

test('after a restart shows the last figures at once, and then the current ones', async () => {
  await signIn()
  respondWith(homeResponses(30_000))
  await open()
  respondWith({ '/assets/': new Promise(() => {}) })
  expect((await restart()).textContent).toMatch(/¥30,000\.00.*3\.0万/)
  respondWith(homeResponses(50_000))
  expect((await restart()).textContent).toMatch(/¥50,000\.00.*5\.0万/)

  // Stored copies in another currency or time range aren't shown.
  respondWith({ '/assets/': new Promise(() => {}) })
  storage.set('home_trend_time_range', '1y')
  const other = await restart()
  expect(other.textContent).toContain('¥50,000.00')
  expect(other.textContent).not.toContain('5.0万')
  storage.set('display_main_currency', 'USD')
  expect((await restart()).textContent).not.toContain('50,000')
})

test('a new device gets the display currency from the backend, and then remembers it', async () => {
  await signIn()
  await call(saveSetting, { body: { key: 'display_main_currency', value: 'USD' } })
  const { id } = await call(createPortfolio, { body: { name: '家庭账本' } })
  await call(createAsset, {
    body: { portfolio_id: id, is_custom: true, name: '活期', type: 'cash', original_amount: 1234.5 },
  })
  const total = (home: HTMLElement) => home.querySelector('.hero-figure')?.textContent
  const known = total(await open())
  expect(known).toContain('$')
  setTransport(() => new Promise(() => {}))
  expect(total(await restart())).toBe(known)
})

test("amounts aren't hidden at each start because the device's former user chose so", async () => {
  expectConsole('[App]', '[Analytics]')
  const user = useUserStore()
  user.setHideByDefault(true)
  user.setHideAssets(false)
  await signIn()
  await open()
  onLaunch()
  expect(user.hideAssets).toBe(false)
})

test('new prices update all figures without a loading mask, at most once a minute', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  await signIn()
  respondWith(homeResponses(30_000, { holdingPnl: 1 }))
  const home = await open()
  let finish: (response: object) => void = () => {}
  const requests = respondWith({
    '/refresh-all': new Promise((resolve) => (finish = resolve)),
    ...homeResponses(50_000, { holdingPnl: 2 }),
  })
  await press('刷新行情')
  expect([openLayers.loading, home.querySelector('.turning') !== null]).toEqual([undefined, true])
  expect(home.querySelector('.flash')).toBeNull()
  expect(requests).toEqual(['/refresh-all {}'])
  finish({ success: true, total_updated: 3 })
  await settle()
  expect(openLayers.toast?.title).toBe('更新成功: 3个资产')
  expect(home.textContent).toMatch(/¥50,000\.00.*5\.0万/)
  expect([home.querySelector('.turning'), home.querySelector('.flash') !== null]).toEqual([null, true])

  vi.advanceTimersByTime(20_000)
  await press('刷新行情')
  expect(openLayers.toast?.title).toBe('刷新太频繁，请40秒后再试')
})

test('pull-to-refresh refetches total and trend', async () => {
  await signIn()
  respondWith(homeResponses(30_000))
  const home = await open()
  respondWith(homeResponses(50_000))
  await pullDown()
  const isRefreshing = () => home.querySelector('[aria-label="正在刷新"]') !== null
  expect(isRefreshing()).toBe(true)
  await settle()
  expect(home.textContent).toMatch(/¥50,000\.00.*5\.0万/)
  expect(isRefreshing()).toBe(false)
})

test.each([
  {
    shown: 'the card with the concentration of stocks',
    path: '/home-summary',
    response: { has_penetrated: true, industry_hhi: 8.4 },
    text: '集中度指数',
  },
  {
    shown: 'the cash account',
    path: '/cash/summary',
    response: { accounts: [{ enabled: true, balance: 50 }] },
    text: '¥50.00',
  },
])('removes $shown once there is none', async ({ path, response, text }) => {
  await signIn()
  respondWith({ [path]: response, ...homeResponses(1000) })
  const home = await open()
  await settle()
  expect(home.textContent).toContain(text)
  // The service may leave out empty lists and fields that are false.
  respondWith({ [path]: {}, ...homeResponses(1000) })
  await navigateTo('subpages/portfolio/detail/detail', { id: 'any' })
  invalidateQueries('/transactions/')
  await navigateBack()
  await settle()
  expect(home.textContent).not.toContain(text)
})

test('refreshes the trend at most once a second', async () => {
  await signIn()
  const requests = respondWith(homeResponses(30_000))
  await open()
  requests.length = 0
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  await press('刷新趋势图')
  await settle()
  await press('刷新趋势图')
  await settle()
  expect(requests).toEqual(['/assets/trend'])
})

test('lists each portfolio once after a change of their order, even if two have the same name', async () => {
  await signIn()
  const portfoliosWorth = (...values: number[]) =>
    homeResponses(1000, {
      distribution: values.map((value, index) => ({ name: index ? '储蓄' : '理财', value, percent: 0 })),
    })
  respondWith(portfoliosWorth(100, 300, 200))
  const home = await open()
  respondWith(portfoliosWorth(400, 300, 200))
  await pullDown()
  await settle()
  expect(home.querySelector('.legend')?.textContent).toMatch(/^理财¥400.*储蓄¥300.*储蓄¥200[^储理]*$/)
})

test("doesn't list a portfolio without value, also if the service omits the 0", async () => {
  await signIn()
  respondWith(
    homeResponses(100, { distribution: [{ name: '储蓄' }, { name: '理财', value: 100, percent: 1 }] }),
  )
  expect((await open()).querySelector('.legend')?.textContent).toMatch(/^理财¥100[^储]*$/)
})

test('removes a deleted chart, and says that it was deleted', async () => {
  await signIn()
  const settings = { home_pinned_charts: [{ chart_id: 'a' }] }
  respondWith({
    '/settings': { settings },
    '/charts/a/data': { success: true },
    '/analysis/charts': [{ id: 'a', name: '大类走势', scenario: 'trend', chart_type: 'line' }],
    ...homeResponses(30_000),
  })
  const home = await open()
  await vi.waitFor(() => expect(home.textContent).toContain('大类走势'))
  await press('更多操作')
  await press('删除图表')
  settings.home_pinned_charts = []
  openLayers.dialogs.at(-1)!.close({ confirm: true, content: '' })
  await settle()
  expect(home.textContent).not.toContain('大类走势')
  expect(openLayers.toast?.title).toBe('删除成功')
})

test('saves a goal completely, and shows it until it is removed', async () => {
  await signIn()
  await open()
  const field = () => document.querySelector<HTMLInputElement>('[aria-label="目标金额"] input')!
  const type = (text: string) => {
    field().value = text
    field().dispatchEvent(new Event('input'))
  }
  const stored = async () => (await call(getSettings)).settings
  await press('趋势图设置')
  for (const [typed, message] of [
    ['1万', '请输入正确的目标金额'],
    ['100000000000000', '目标金额过大'],
  ] as const) {
    type(typed)
    await press('完成')
    expect(openLayers.toast?.title).toBe(message)
  }
  type('20000')
  await press('完成')
  await settle()
  expect(await stored()).toMatchObject({ asset_goal_amount: 20_000, asset_goal_currency: 'CNY' })

  await press('趋势图设置')
  expect(field().value).toBe('20,000')
  await press('取消目标')
  await settle()
  expect(await stored()).toMatchObject({ asset_goal_amount: 0 })
  expect(field().value).toBe('')
})

test('asks for updates without a channel if the store is unknown', async () => {
  const phone = simulatedHost('android')
  installPhoneHost({ ...phone, systemInfo: () => ({ ...phone.systemInfo(), channel: undefined }) })
  await signIn()
  const checks: string[] = []
  setTransport(({ url }) => {
    if (!url.includes('/versions/check')) return new Response('null')
    checks.push(url)
    return Response.json({ has_update: false })
  })
  await open()
  installPhoneHost(browserHost)
  expect(checks).toEqual([expect.not.stringContaining('channel')])
})

test('opens a late notification when its page is shown again', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  await signIn()
  let respondWithNotices: (response: object) => void = () => {}
  const responses = { '/important-unread': new Promise((resolve) => (respondWithNotices = resolve)) }
  respondWith(responses)
  const home = await open()
  await navigateTo('subpages/portfolio/detail/detail', { id: 'any' })
  respondWithNotices({ has_unread: true, messages: [{ id: 9, title: '今晚停机', type: 'important' }] })
  await settle()
  await vi.advanceTimersByTimeAsync(5000)
  expect(home.textContent).not.toContain('今晚停机')

  await navigateBack()
  await settle()
  await vi.advanceTimersByTimeAsync(2000)
  expect(home.textContent).toContain('今晚停机')
})

test('opens important messages one after the other, each once', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  await signIn()
  const message = (id: number, title: string) => ({ id, title, content: '', type: 'important' })
  const responses = {
    '/important-unread': { has_unread: true, messages: [message(8, '今晚停机'), message(9, '明日休市')] },
    '/unread-count': { total_unread: 5, important_unread: 2 },
  }
  respondWith(responses)
  const home = await open()
  expect(home.querySelector('[aria-label="消息，2条重要未读"]')).not.toBeNull()
  await vi.advanceTimersByTimeAsync(2000)
  expect(home.textContent).toContain('今晚停机')

  // The backend is slow to mark the message as read.
  respondWith({ ...responses, '/8/read': new Promise(() => {}) })
  await press('我知道了')
  await vi.advanceTimersByTimeAsync(2000)
  expect(home.textContent).toContain('明日休市')
  expect(home.textContent).not.toContain('今晚停机')
})
