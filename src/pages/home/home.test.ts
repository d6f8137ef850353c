import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { navigateBack, navigateTo } from '@/platform/pages'
import { createAsset } from '@/records/assets'
import { createPortfolio } from '@/records/portfolios'
import { useUserStore } from '@/stores/user'
import { announceWrite } from '@/utils/answers'
import { call } from '@/utils/call'
import { storage } from '@/utils/storage'
import { startLocalBackend, type LocalBackend } from '../../../tests/localBackend'
import { openPage, press } from '../../../tests/openPage'
import HomePage from './home.vue'

// Pictures are no matter of this page's words.
vi.mock('@/components/charts/chart-view/chart-view.vue', () => ({ default: { render: () => null } }))

let backend: LocalBackend
let page: VueWrapper | undefined

beforeEach(() => {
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
  for (let turn = 0; turn < 30; turn++) await flushPromises()
}
async function open() {
  page = await openPage('pages/home/home', HomePage)
  await settle()
  return page.element as HTMLElement
}

test('a visitor sees a demo that asks for nothing', async () => {
  const asked: string[] = []
  setTransport((request) => {
    asked.push(request.url)
    return new Response('null')
  })
  const home = await open()
  expect(home.textContent).toContain('当前为演示模式，点击创建组合开启真实分析')
  expect(home.textContent).toContain('¥582,300.00')
  expect(asked).toEqual([])
  await press('刷新行情')
  expect(openLayers.toast?.title).toBe('演示模式无需刷新')
})

test('the first holding ends the demo on the next show, however young the figures are', async () => {
  await signIn()
  const home = await open()
  expect(home.textContent).toContain('当前为演示模式')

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

  useUserStore().logout()
  await settle()
  expect(home.textContent).not.toContain('¥1,234.50')
  expect(home.textContent).toContain('当前为演示模式')
})

test('without figures a failure is told with a retry; with figures it changes nothing', async () => {
  await signIn()
  let total: number | undefined
  setTransport((request) => {
    const isStats = request.url.endsWith('/assets/home-stats')
    if (isStats && total === undefined) return new Response('{}', { status: 500 })
    const refreshed = request.url.endsWith('/refresh-all') && { success: true, total_updated: 1 }
    return new Response(JSON.stringify(isStats ? { totalAssets: total } : refreshed || null))
  })
  const home = await open()
  expect(home.textContent).toContain('数据加载失败，点击重试')
  total = 500
  await press('数据加载失败')
  await settle()
  expect(home.textContent).toContain('¥500.00')

  total = undefined
  await press('刷新行情')
  await settle()
  expect(home.textContent).toContain('¥500.00')
  expect(home.textContent).not.toContain('数据加载失败')
})

/** Answers each path with what stands here, be it a promise; everything else with nothing. */
function answerWith(answers: Record<string, unknown>) {
  setTransport(async ({ url }) => {
    const path = Object.keys(answers).find((known) => url.includes(known))
    return new Response(JSON.stringify((path && (await answers[path])) ?? null))
  })
}

test('a trade recorded elsewhere moves total and trend together', async () => {
  await signIn()
  const worth = (total: number) => ({
    '/assets/home-stats': { totalAssets: total },
    '/assets/trend': {
      categories: ['2026-01-01', '2026-01-02', '2026-01-03'],
      series: [{ data: [10_000, 20_000, total] }],
    },
  })
  answerWith(worth(30_000))
  const home = await open()
  expect(home.textContent).toMatch(/¥30,000\.00.*3\.0万/)

  await navigateTo('subpages/portfolio/detail/detail', { id: 'any' })
  announceWrite('/transactions/')
  answerWith({ 'time_range=1y': new Promise(() => {}), ...worth(50_000) })
  await navigateBack()
  await settle()
  expect(home.textContent).toMatch(/¥50,000\.00.*5\.0万/)

  // Figures that come while a new range is on its way are kept beside the range on screen.
  await press('近1年')
  await navigateTo('subpages/portfolio/detail/detail', { id: 'any' })
  announceWrite('/transactions/')
  await navigateBack()
  await settle()
  const { userInfo } = useUserStore()
  expect(storage.get('home_stats_cache', userInfo)).toMatchObject({ trendTimeRange: '1m' })
})

test('a notice that comes late waits until its page is back', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  await signIn()
  let tell: (answer: object) => void = () => {}
  const answers = { '/important-unread': new Promise((resolve) => (tell = resolve)) }
  answerWith(answers)
  const home = await open()
  await navigateTo('subpages/portfolio/detail/detail', { id: 'any' })
  tell({ has_unread: true, messages: [{ id: 9, title: '今晚停机', type: 'important' }] })
  await settle()
  await vi.advanceTimersByTimeAsync(5000)
  expect(home.textContent).not.toContain('今晚停机')

  await navigateBack()
  await settle()
  await vi.advanceTimersByTimeAsync(2000)
  expect(home.textContent).toContain('今晚停机')
})
