import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { saveSetting } from '@/api/account'
import { deletePortfolio } from '@/api/portfolios'
import { getProfitCalendar, getProfitOverview } from '@/api/profit'
import { hideToast } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { navigateBack, navigateTo } from '@/platform/pages'
import { useUserStore } from '@/stores/user'
import { call } from '@/utils/call'
import { formatSignedMoney } from '@/utils/format'
import { clearQueryCache, markQueriesStale } from '@/utils/queryCache'
import { storage } from '@/utils/storage'
import { startLocalBackend, type LocalBackend } from '../../../tests/localBackend'
import { currentLocation, openPage, press, pullDown } from '../../../tests/openPage'
import AnalysisPage from './index.vue'
import DailyDetail from './profit/pages/daily-detail.vue'
import HoldingRank from './profit/pages/holding-rank.vue'

vi.mock('@/components/charts/chart-view/chart-view.vue', () => ({ default: { render: () => null } }))

let backend: LocalBackend
let page: VueWrapper | undefined

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-22T18:00:00+08:00') })
  setActivePinia(createPinia())
  hideToast()
  clearQueryCache()
  backend = startLocalBackend({ today: '2026-12-22', sampleAccount: true })
  const { access_token: token, user } = await backend.signIn('13800138000')
  useUserStore().setAuth(token, user)
})
afterEach(() => {
  page?.unmount()
  page = undefined
  backend.end()
  vi.useRealTimers()
})

const settle = async () => {
  for (let round = 0; round < 30; round++) await flushPromises()
}
async function open() {
  page = await openPage('pages/analysis/index', AnalysisPage)
  await settle()
  return (page.element as HTMLElement).querySelector<HTMLElement>('.analysis')!
}
const selectedTab = (home: HTMLElement) =>
  home.querySelector('[role="tab"][aria-selected="true"]')?.textContent
async function choosePortfolio(analysis: HTMLElement, name: string) {
  analysis.querySelector<HTMLElement>('.filter button')!.click()
  await flushPromises()
  const options = [...document.querySelectorAll<HTMLElement>('[role="option"]')]
  options.find(({ textContent }) => textContent === name)!.click()
  await flushPromises()
}

test('after quick changes shows the last choice, in whatever order the responses arrive', async () => {
  const { portfolios } = await call(getProfitOverview, {})
  const [, first, last] = portfolios
  const analysis = await open()
  const held: (() => void)[] = []
  setTransport(async (request) => {
    const response = await backend.respond(request)
    if (request.url.includes('/analysis/profit/')) await new Promise<void>((resolve) => held.push(resolve))
    return response
  })
  const choose = ({ name }: { name: string }) => choosePortfolio(analysis, name)
  await choose(first!)
  await press('上个月')
  await press('近3月')
  await choose(last!)
  await press('上个月')
  await press('近1年')
  // Answers the newest request first, then those that it causes.
  for (let round = 0; round < 20; round++) {
    held
      .splice(0)
      .reverse()
      .forEach((resolve) => resolve())
    await flushPromises()
  }
  setTransport(backend.respond)
  const portfolio_id = last!.id
  const overview = await call(getProfitOverview, { portfolio_id })
  const month = await call(getProfitCalendar, { portfolio_id, year: 2026, month: 10 })
  expect(analysis.textContent).toContain(formatSignedMoney(overview.total_pnl))
  expect(analysis.textContent).toContain(`本月合计${formatSignedMoney(month.month_total)}`)
  expect(analysis.querySelector('.time-range-picker [aria-selected="true"]')?.textContent).toBe('近1年')
  expect(storage.get('time_range_memory')).toEqual({ profit_trend: '1y' })
})

test("shows a new user's profits if the service leaves out what is empty", async () => {
  const empty = /profit\/(overview|trend|calendar\/yearly)/
  setTransport((request) => (empty.test(request.url) ? Response.json({}) : backend.respond(request)))
  const analysis = await open()
  const yearly = [...analysis.querySelectorAll('button')].find(({ textContent }) => textContent === '年')
  yearly!.click()
  await settle()
  expect(analysis.textContent).toContain('暂无趋势数据')
  expect(analysis.textContent).not.toContain('失败')
})

test("shows a day's profits if the service sends null in place of empty lists", async () => {
  setTransport(async (request) => {
    const response = await backend.respond(request)
    return new Response((await response.text()).replaceAll('[]', 'null'), response)
  })
  page = await openPage('pages/analysis/profit/pages/daily-detail?date=2026-12-18', DailyDetail)
  await settle()
  expect(page.text()).toContain('盈利榜')
})

test('after a pull, also refetches the ranges that the user chooses again, but no other view', async () => {
  const analysis = await open()
  const choose = async (button: string) => {
    analysis.querySelector<HTMLElement>(button)!.click()
    await settle()
  }
  await choose('#tab-industry')
  await choose('#tab-profit')
  for (const range of ['近3月', '近1年']) {
    await press(range)
    await settle()
  }
  await pullDown()
  await settle()
  const requests: string[] = []
  setTransport((request) => {
    requests.push(request.url)
    return backend.respond(request)
  })
  await press('近3月')
  await settle()
  await choose('#tab-industry')
  expect(requests.map((url) => url.split('?')[1])).toEqual([
    'range=3m&metric=holding',
    'range=3m&metric=cumulative',
  ])
})

test.each([
  { name: 'a complete ranking', path: 'holding-rank', component: HoldingRank, request: 'limit=999' },
  { name: 'a day', path: 'daily-detail?date=2026-12-18', component: DailyDetail, request: 'daily-detail' },
])('refetches $name on each visit', async ({ path, component, request }) => {
  const requests: string[] = []
  setTransport((sent) => {
    requests.push(sent.url)
    return backend.respond(sent)
  })
  for (const visit of [1, 2]) {
    page?.unmount()
    page = await openPage(`pages/analysis/profit/pages/${path}`, component)
    await settle()
    expect(requests.filter((url) => url.includes(request))).toHaveLength(visit)
  }
})

test('opens the last view, or once the one that another page requests', async () => {
  storage.set('analysis_active_tab', 'dividend')
  storage.set('analysis_tab_order', ['dividend', 'profit', 'gone'])
  const requests: string[] = []
  setTransport((request) => {
    requests.push(request.url)
    return backend.respond(request)
  })
  const analysis = await open()
  const tabs = [...analysis.querySelectorAll('nav [role="tab"]')].map(({ textContent }) => textContent)
  expect([selectedTab(analysis), tabs]).toEqual(['分红', ['分红', '收益', '配置', '自定义']])
  expect(requests.filter((url) => url.includes('/analysis/profit/'))).toEqual([])
  const returnToView = async (view: string) => {
    await navigateTo('subpages/common/feature-center/feature-center')
    storage.set('analysis_pending_tab', view)
    await navigateBack()
    await settle()
    return [selectedTab(analysis), storage.get('analysis_pending_tab'), storage.get('analysis_active_tab')]
  }
  expect(await returnToView('industry')).toEqual(['配置', undefined, 'dividend'])
  expect(await returnToView('unheard of')).toEqual(['配置', undefined, 'dividend'])
  markQueriesStale()
  requests.length = 0
  expect(await returnToView('profit')).toEqual(['收益', undefined, 'dividend'])
  expect(requests.filter((url) => url.includes('/analysis/configuration/'))).toEqual([])
  expect(analysis.textContent).toContain('+¥')

  page!.unmount()
  clearQueryCache()
  requests.length = 0
  storage.set('analysis_pending_tab', 'industry')
  expect(selectedTab(await open())).toBe('配置')
  expect(requests.filter((url) => url.includes('/analysis/dividends/'))).toEqual([])
})

test('keeps a new order of the views on this device although it could not be saved', async () => {
  const analysis = await open()
  const order = ['custom', 'dividend', 'industry', 'profit']
  await call(saveSetting, { body: { key: 'analysis_tab_order', value: order.toReversed() } })
  await settle()
  storage.set('analysis_tab_order', order)
  await navigateTo('subpages/common/feature-center/feature-center')
  markQueriesStale()
  await navigateBack()
  await settle()
  const tabs = [...analysis.querySelectorAll('nav [role="tab"]')].map(({ textContent }) => textContent)
  expect(tabs).toEqual(['自定义', '分红', '配置', '收益'])
})

test('each view keeps its own scroll position, also if another page requests one', async () => {
  await open()
  const scroller = page!.get('[data-page="pages/analysis/index"] .page-scroller').element
  scroller.scrollTop = 500
  scroller.dispatchEvent(new Event('scroll'))
  await navigateTo('subpages/common/feature-center/feature-center')
  // Browsers do this when an element is hidden.
  scroller.scrollTop = 0
  storage.set('analysis_pending_tab', 'industry')
  await navigateBack()
  await settle()
  expect(scroller.scrollTop).toBe(0)
  document.getElementById('tab-profit')!.click()
  await settle()
  expect(scroller.scrollTop).toBe(500)
})

test.each([
  { when: "on New Year's Day", missing: 'range=ytd', all: /收益趋势持仓累计(?!暂无趋势数据)/ },
  { when: 'on the day of the first asset', missing: 'range=', all: /有了新的价格后，收益走势会显示在这里/ },
])('offers the whole trend if the chosen period has no prices yet, e.g. $when', async ({ missing, all }) => {
  setTransport((request) =>
    request.url.includes(missing)
      ? Response.json({ latest_date: '', categories: [], series: [], display_series: [] })
      : backend.respond(request),
  )
  const analysis = await open()
  await press('今年')
  await settle()
  expect(analysis.textContent).toContain('这段时间还没有新的价格')
  await press('看全部区间')
  await settle()
  expect(analysis.textContent).toMatch(all)
  expect(analysis.querySelector('.time-range-picker [aria-selected="true"]')?.textContent).toBe('全部')
})

test("offers a retry if loading fails, and shows this portfolio's last figures", async () => {
  let fails = true
  setTransport((request) =>
    fails && request.url.includes('/analysis/profit/')
      ? new Response('{"detail":"暂时不可用"}', { status: 500 })
      : backend.respond(request),
  )
  const analysis = await open()
  expect(analysis.textContent).toContain('数据加载失败')
  expect(analysis.textContent).toContain('覆盖率 --')
  expect(analysis.textContent).not.toContain('100%')
  fails = false
  await press('数据加载失败')
  await settle()
  const total = formatSignedMoney((await call(getProfitOverview, {})).total_pnl)
  expect(analysis.textContent).toContain(total)

  page!.unmount()
  clearQueryCache()
  fails = true
  const again = await open()
  expect(again.textContent).toContain(total)
})

test('shows all portfolios if the chosen one was deleted', async () => {
  const { portfolios } = await call(getProfitOverview, {})
  const { id, name } = portfolios.at(-1)!
  const analysis = await open()
  await choosePortfolio(analysis, name)
  await settle()
  expect(analysis.querySelector('.filter')?.textContent).toContain(name)
  await navigateTo('subpages/common/feature-center/feature-center')
  await call(deletePortfolio, { id })
  await navigateBack()
  await settle()
  expect(analysis.querySelector('.filter')?.textContent).toContain('全部组合')
  expect(analysis.textContent).toContain(formatSignedMoney((await call(getProfitOverview, {})).total_pnl))
})

test('after a change of the display currency, an amount in the old one keeps its symbol', async () => {
  const analysis = await open()
  await press('分红')
  await settle()
  const before = analysis.textContent.match(/¥[\d,]+\.\d\d/g)!
  setTransport(async (request) => {
    const arrivesLater = /dividends\/(brief|calendar|forecast)/.test(request.url)
    return arrivesLater ? new Promise(() => {}) : backend.respond(request)
  })
  await call(saveSetting, { body: { key: 'display_main_currency', value: 'USD' } })
  await settle()
  expect(analysis.textContent).toMatch(/\$[\d,]+\.\d\d/)
  expect(before.filter((amount) => analysis.textContent.includes(amount.replace('¥', '$')))).toEqual([])
})

test("keeps a custom chart on screen if the service can't calculate it again", async () => {
  const analysis = await open()
  const choose = async (view: 'profit' | 'custom') => {
    analysis.querySelector<HTMLElement>(`#tab-${view}`)!.click()
    await settle()
    return analysis.querySelector('.allocation-tree')?.textContent
  }
  const before = await choose('custom')
  expect(before).toContain('股票类')
  setTransport(async (request) =>
    request.url.includes('/data') ? Response.json({ success: false }) : backend.respond(request),
  )
  markQueriesStale()
  await choose('profit')
  expect(await choose('custom')).toBe(before)
})

test.each([
  { service: 'the local backend', omitsZeros: false },
  { service: 'a service that omits totals of 0', omitsZeros: true },
])(
  'without listed holdings, a user can add the dividends of custom assets: $service',
  async ({ omitsZeros }) => {
    const { access_token: token, user } = await backend.signIn()
    useUserStore().setAuth(token, user)
    setTransport(async (request) =>
      omitsZeros && request.url.includes('/dividends/') ? Response.json({}) : backend.respond(request),
    )
    await open()
    await press('分红')
    await settle()
    await press('手动补录')
    await settle()
    expect(currentLocation().path).toBe('subpages/analysis/dividend-record/record')
  },
)

test('classifies industries as this user chose last, not as another one did', async () => {
  storage.set('analysis_active_tab', 'industry')
  const user = useUserStore()
  const first = { access_token: user.token, user: user.userInfo! }
  const requests: string[] = []
  const openAs = async ({ access_token: token, user: profile }: typeof first) => {
    page?.unmount()
    user.logout()
    user.setAuth(token, profile)
    requests.length = 0
    await open()
    return requests.find((url) => url.includes('/analysis/configuration/'))?.split('?')[1]
  }
  const second = await backend.signIn()
  setTransport((request) => {
    requests.push(request.url)
    return backend.respond(request)
  })
  await openAs(first)
  await press('GICS一级')
  await settle()
  expect(await openAs(second)).toBe('industry_standard=sw')
  expect(await openAs(first)).toBe('industry_standard=gics')
})
