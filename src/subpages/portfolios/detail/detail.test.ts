import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createAsset, updateAsset } from '@/api/assets'
import {
  createPortfolio,
  getPortfolio,
  getPortfolioDisplay,
  updatePortfolio,
  updatePortfolioDisplay,
  type PortfolioDisplaySettings,
} from '@/api/portfolios'
import { createTagType } from '@/api/tags'
import { hideToast, openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { topPage } from '@/platform/pages'
import { useUserStore } from '@/stores/user'
import { call } from '@/utils/call'
import { clearQueryCache } from '@/utils/queryCache'
import { request } from '@/utils/request'
import { expectConsole } from '../../../../tests/expectConsole'
import { startLocalBackend, type LocalBackend } from '../../../../tests/localBackend'
import { openPage, press } from '../../../../tests/openPage'
import Detail from './detail.vue'

let backend: LocalBackend
let page: VueWrapper | undefined
let id: string
let car: string
/** Whether a request fails before it reaches the backend. */
let fails: (request: Request) => boolean
/** Delays all responses. */
let slow: Promise<void>

const isWrite = ({ method }: Request) => method !== 'GET'
const down = () => true

beforeEach(async () => {
  expectConsole('Fetch user info failed', '[Write]', '[pnlColor]')
  hideToast()
  setActivePinia(createPinia())
  backend = startLocalBackend()
  const { access_token: token, user } = await backend.signIn()
  useUserStore().setAuth(token, user)
  id = (await call(createPortfolio, { body: { name: '家底' } })).id
  const add = (name: string, amount: number) =>
    call(createAsset, {
      body: { name, portfolio_id: id, is_custom: true, original_amount: amount, amount },
    })
  await add('三年存款', 100)
  car = (await add('旧车', 50)).id
  fails = () => false
  slow = Promise.resolve()
  setTransport(async (request) => {
    const wait = slow
    if (fails(request)) return Response.json({}, { status: 500 })
    const response = await backend.respond(request)
    await wait
    return response
  })
})
afterEach(() => {
  page?.unmount()
  useUserStore().logout()
  backend.end()
})

const settle = async () => {
  for (let round = 0; round < 20; round++) await flushPromises()
}
async function open(query = '', portfolio = id) {
  page = await openPage(`subpages/portfolio/detail/detail?id=${portfolio}${query}`, Detail)
  await settle()
  return page.element
}
const reopen = async () => {
  topPage.value?.lifecycle.hide()
  topPage.value?.lifecycle.show()
  await settle()
}
/** Delays all responses until the returned function is called. */
function delayResponses() {
  let release = () => {}
  slow = new Promise((resolve) => (release = resolve))
  return async () => {
    release()
    await settle()
  }
}
const display = (body: Partial<PortfolioDisplaySettings>) => call(updatePortfolioDisplay, { id, body })

test('keeps the figures if a refetch fails, and says so once', async () => {
  const element = await open()
  expect(element.textContent).toMatch(/家底.*共 2 项资产.*¥150\.00.*三年存款.*旧车.*共 2 项活跃资产/)
  fails = down
  await reopen()
  expect(element.textContent).toMatch(/三年存款.*旧车/)
  expect(element.textContent).toContain('手动刷新')
  expect(openLayers.toast?.title).toBe('刷新失败，可下拉重试')
  hideToast()
  await reopen()
  expect(openLayers.toast?.title).not.toBe('刷新失败，可下拉重试')

  fails = () => false
  await press('手动刷新')
  await settle()
  expect(element.textContent).not.toContain('手动刷新')
})

test("a holding that is deleted while the list is in flight doesn't reappear", async () => {
  const element = await open()
  const respond = delayResponses()
  await reopen()
  await press('更多')
  slow = Promise.resolve()
  await press('删除资产')
  await press('删除')
  await settle()
  await respond()
  expect(element.textContent).toContain('共 1 项资产')
})

test("removes a deleted holding even if the list can't be refetched", async () => {
  const element = await open()
  let isDeleted = false
  fails = (request) => isDeleted || !(isDeleted = request.method === 'DELETE')
  await press('更多')
  await press('删除资产')
  await press('删除')
  await settle()
  expect(isDeleted).toBe(true)
  expect(element.textContent).toContain('共 1 项资产')
  expect(element.querySelectorAll('.asset-card')).toHaveLength(1)
})

test("saving a goal during a refetch isn't reported as a failed refetch", async () => {
  const element = await open()
  const respond = delayResponses()
  await reopen()
  slow = Promise.resolve()
  await press('管理')
  await press('组合目标设置')
  const amount = document.querySelector<HTMLInputElement>('[placeholder="请输入目标金额"]')!
  amount.value = '1000'
  amount.dispatchEvent(new Event('input'))
  await press('保存')
  await settle()
  expect(openLayers.toast?.title).toBe('已保存')
  await respond()
  expect(openLayers.toast?.title).toBe('已保存')
  expect(element.textContent).not.toContain('手动刷新')
})

test("keeps another device's goal unless the user changes it", async () => {
  const setGoal = (goal_amount: number, goal_currency: string) =>
    call(updatePortfolio, { id, body: { goal_amount, goal_currency } })
  await setGoal(1000, 'CNY')
  await open()
  for (const [typed, expected] of [
    ['', { goal_amount: 3000, goal_currency: 'USD' }],
    ['5000', { goal_amount: 5000, goal_currency: 'CNY' }],
  ] as const) {
    await setGoal(1000, 'CNY')
    await settle()
    await press('修改目标')
    const amount = document.querySelector<HTMLInputElement>('[placeholder="请输入目标金额"]')!
    if (typed) {
      amount.value = typed
      amount.dispatchEvent(new Event('input'))
    }
    await setGoal(3000, 'USD')
    await press('保存')
    await settle()
    expect(await call(getPortfolio, { id })).toMatchObject(expected)
  }
})

test("keeps the chosen order if it can't be refetched", async () => {
  await display({ asset_sort: 'amount_asc' })
  const element = await open()
  expect(element.textContent).toMatch(/金额升序.*旧车.*三年存款/)
  fails = down
  await reopen()
  expect(element.textContent).toMatch(/金额升序.*旧车.*三年存款/)
})

const shownDisplay = (element: Element) => [
  /排序：\S{4,5}/.exec(element.textContent)?.[0],
  element.querySelector('[aria-label="卡片样式"] [aria-checked="true"]')?.textContent?.trim(),
]

test('shows a choice while it is being saved, and stores the last one', async () => {
  const element = await open()
  const respond = delayResponses()
  await press('排序：自定义')
  await press('金额升序')
  await press('排序：金额升序')
  await press('名称排序')
  await press('紧凑')
  slow = Promise.resolve()
  await reopen()
  expect(shownDisplay(element)).toEqual(['排序：名称排序', '紧凑'])
  await respond()
  expect(shownDisplay(element)).toEqual(['排序：名称排序', '紧凑'])
  expect(await call(getPortfolioDisplay, { id })).toMatchObject({
    asset_sort: 'name_asc',
    asset_card_view: 'compact',
  })
})

test('shows the stored value if a choice is refused', async () => {
  await display({ asset_sort: 'amount_asc' })
  const element = await open()
  setTransport((request) =>
    isWrite(request)
      ? Promise.resolve(Response.json({ detail: '今天不行' }, { status: 422 }))
      : backend.respond(request),
  )
  await press('排序：金额升序')
  await press('名称排序')
  await press('紧凑')
  await settle()
  expect(shownDisplay(element)).toEqual(['排序：金额升序', '标准'])
  expect(openLayers.toast?.title).toBe('今天不行')
})

test("retries tags that couldn't be loaded, and never shows them as empty", async () => {
  await call(createTagType, { body: { name: '用途' } })
  fails = ({ url }) => url.includes('/tags/types')
  await open()
  await press('更多')
  await press('设置标签')
  await settle()
  expect(document.body.textContent).toContain('加载标签失败')
  expect(document.body.textContent).not.toContain('还没有用户标签')
  fails = () => false
  await press('重新加载')
  await settle()
  expect(document.body.textContent).toContain('用途')
})

test("never shows a previous user's data", async () => {
  const element = await open()
  useUserStore().logout()
  await settle()
  expect(element.textContent).not.toMatch(/家底|150|三年存款/)
})

test('opens the form for a custom asset if the URL asks for it, also if loading failed', async () => {
  fails = down
  const element = await open('&action=addCustomAsset')
  expect(element.textContent).toContain('加载失败')
  expect(document.body.textContent).toContain('添加自定义资产')
})

test('shows the attributes of a custom asset also if the form no longer offers them', async () => {
  const attributes = {
    custom_asset_category: '另类投资',
    custom_invest_market: '新兴市场',
    custom_risk_level: 'R3',
  }
  await call(updateAsset, { id: car, body: attributes })
  await open()
  await press('更多')
  await press('编辑资产')
  await press('资产属性')
  expect(document.querySelector('[role="dialog"]')?.textContent).toMatch(/另类投资.*新兴市场.*R3/)
})

test.each([
  ['the tags', 'editTags', '设置资产标签', '取消'],
  ['the particulars', 'showAsset', '资产信息', '关闭'],
])('opens %s of a holding once if the URL asks for it', async (_, action, title, leave) => {
  await open(`&action=${action}&assetId=${car}`)
  const sheet = () => document.querySelector('[role="dialog"]')?.textContent ?? ''
  expect(sheet()).toMatch(title)
  expect(sheet()).toContain('旧车')
  await press(leave)
  await reopen()
  expect(document.body.textContent).not.toContain(title)
})

test("doesn't show holdings that couldn't be loaded as empty", async () => {
  fails = ({ url }) => url.includes('/assets/')
  const element = await open()
  expect(element.textContent).toMatch(/家底.*资产加载失败，请下拉刷新重试/)
  expect(element.textContent).not.toMatch(/0 项|暂无资产|手动刷新/)
  expect(openLayers.toast).toBeUndefined()
  fails = () => false
  await press('重新加载')
  await settle()
  expect(element.textContent).toContain('共 2 项资产')
})

test("says that a portfolio doesn't exist", async () => {
  const element = await open('', 'gone')
  expect(element.textContent).toContain('组合不存在或已删除')
  expect(element.textContent).not.toMatch(/0 项|暂无资产/)
})

test('shows the stored copy at once if the display currency is the same', async () => {
  await open()
  page?.unmount()
  // Deleted by another device, because the app removes its stored copies after its own writes.
  await request({ url: `/assets/${car}`, method: 'DELETE' })
  clearQueryCache()
  const respond = delayResponses()
  expect((await open()).textContent).toMatch(/家底.*共 2 项资产.*¥150\.00.*旧车/)
  await respond()
  expect(page?.element.textContent).toMatch(/共 1 项资产.*¥100\.00/)

  page?.unmount()
  clearQueryCache()
  useUserStore().setMainCurrency('USD')
  delayResponses()
  expect((await open()).textContent).not.toMatch(/家底|三年存款/)
})
