import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { getSetting } from '@/api/account'
import { createAsset } from '@/api/assets'
import {
  createPortfolio,
  getPortfolio,
  getPortfolios,
  setPortfolioTags,
  updatePortfolio,
  updatePortfolioDisplay,
} from '@/api/portfolios'
import { createTagType, getTagTypes, saveTagValues } from '@/api/tags'
import { hideToast, openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { topPage } from '@/platform/pages'
import { useUserStore } from '@/stores/user'
import { call } from '@/utils/call'
import { clearQueryCache } from '@/utils/queryCache'
import { request } from '@/utils/request'
import { expectConsole } from '../../../tests/expectConsole'
import { startLocalBackend, type LocalBackend } from '../../../tests/localBackend'
import { currentLocation, openPage, press } from '../../../tests/openPage'
import PortfolioPage from './portfolio.vue'

let backend: LocalBackend
let page: VueWrapper | undefined
/** Whether a request fails before it reaches the backend. */
let fails: (request: Request) => boolean
/** The backend stores the write, but its response is lost. */
let losesResponses: boolean
/** Delays all responses. */
let slow: Promise<void>

const down = () => true

beforeEach(async () => {
  expectConsole('[Request]', '[Write]', '[pnlColor]')
  hideToast()
  setActivePinia(createPinia())
  backend = startLocalBackend()
  const { access_token: token, user } = await backend.signIn()
  useUserStore().setAuth(token, user)
  fails = () => false
  losesResponses = false
  slow = Promise.resolve()
  setTransport(async (request) => {
    const wait = slow
    if (fails(request)) return Response.json({}, { status: 500 })
    const { status, body } = await backend.respond(request)
    await wait
    if (losesResponses && request.method !== 'GET') throw new TypeError('connection lost')
    // Without the header that announces support for idempotency keys, so that the app must prevent duplicates.
    return new Response(body, { status })
  })
})
afterEach(() => {
  page?.unmount()
  useUserStore().logout()
  useUserStore().setSinglePortfolioMode(false)
  backend.end()
})

const settle = async () => {
  for (let round = 0; round < 20; round++) await flushPromises()
}
async function open() {
  page = await openPage('pages/portfolio/portfolio', PortfolioPage)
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
    slow = Promise.resolve()
    release()
    await settle()
  }
}
const add = async (name: string) => (await call(createPortfolio, { body: { name } })).id
const names = async () => (await call(getPortfolios)).map(({ name }) => name)
const cards = (element: Element) =>
  [...element.querySelectorAll('article h2')].map((name) => name.textContent)
const type = (text: string, placeholder = '请输入组合名称') => {
  const field = document.querySelector<HTMLInputElement>(`[placeholder="${placeholder}"]`)!
  field.value = text
  field.dispatchEvent(new Event('input'))
}
async function createNamed(name: string) {
  await press('新建组合')
  type(name)
  await press('保存')
  await settle()
}

test('lists a new portfolio and opens its page', async () => {
  const element = await open()
  expect(element.textContent).toContain('暂无活跃组合')
  await press('新建组合')
  await press('保存')
  expect(openLayers.toast?.title).toBe('请输入名称')

  type('养老')
  await press('保存')
  await settle()
  expect(currentLocation()).toMatchObject({ path: 'subpages/portfolio/detail/detail' })
  expect(element.querySelector('article')?.textContent).toMatch(/养老.*占组合合计 0\.0%.*¥0\.00/)
})

test('finds a portfolio whose response was lost among the new ones', async () => {
  const element = await open()
  losesResponses = true
  await createNamed('养老')
  expect([openLayers.toast?.title, cards(element), await names()]).toEqual(['保存成功', ['养老'], ['养老']])
})

test("doesn't create a portfolio again without asking if there was no response", async () => {
  await open()
  losesResponses = true
  fails = ({ method }) => method === 'GET'
  await createNamed('养老')
  await press('稍后再说')
  losesResponses = false
  fails = () => false
  await press('保存')
  await settle()
  await press('返回检查')
  expect(await names()).toEqual(['养老'])
  await press('保存')
  await settle()
  await press('仍然创建')
  await settle()
  expect(await names()).toEqual(['养老', '养老'])
})

test('merges an edited portfolio with its current data', async () => {
  await add('养老')
  const element = await open()
  await press('管理组合 养老')
  await press('编辑组合')
  type('旅行')
  await press('保存')
  await settle()
  expect([openLayers.toast?.title, cards(element), await names()]).toEqual(['保存成功', ['旅行'], ['旅行']])
})

test('an avatar has up to four characters, and a combined emoji is one', async () => {
  const family = '👨🏻‍👩🏻‍👧🏻‍👦🏻'
  const id = await add('家底')
  await open()
  await press('管理组合 家底')
  await press('编辑组合')
  await press('文字')
  type(`${family}${family}🇨🇳养老`, '输入1-4个字符')
  await press('保存')
  await settle()
  expect((await call(getPortfolio, { id })).avatar_text).toBe(`${family}${family}🇨🇳养`)
  const body = { avatar_text: '一二三四五' }
  const response = call(updatePortfolio, { id, body }, { errorDisplay: 'silent' })
  await expect(response).rejects.toMatchObject({ data: { detail: '头像文字不能超过4个字' } })
})

test('a second portfolio ends single mode, also in the backend', async () => {
  await add('一')
  await add('二')
  await open()
  page?.unmount()
  clearQueryCache()
  useUserStore().setSinglePortfolioMode(true)
  const respond = delayResponses()
  const element = await open()
  // A stored copy doesn't end single mode, as the second portfolio may be deleted.
  expect([cards(element), useUserStore().singlePortfolioMode, openLayers.toast]).toEqual([
    ['一', '二'],
    true,
    undefined,
  ])
  await respond()
  expect(openLayers.toast?.title).toBe('组合超过1个，已切换为列表')
  expect([cards(element), useUserStore().singlePortfolioMode]).toEqual([['一', '二'], false])
  expect((await call(getSetting, { key: 'single_portfolio_mode' })).value).toBe(false)
})

test('updates the display of holdings after a change on another page', async () => {
  const id = await add('家底')
  const body = { name: '旧车', portfolio_id: id, is_custom: true, amount: 5, original_amount: 5 } as const
  await call(createAsset, { body })
  useUserStore().setSinglePortfolioMode(true)
  const element = await open()
  expect(element.textContent).toMatch(/共 1 项资产.*排序：自定义/)
  topPage.value?.lifecycle.hide()
  await call(updatePortfolioDisplay, { id, body: { asset_sort: 'amount_desc', asset_card_view: 'compact' } })
  await reopen()
  expect(element.textContent).toContain('排序：金额降序')
  const views = [...element.querySelectorAll('[aria-label="卡片样式"] [aria-checked="true"]')]
  expect(views.map((view) => view.textContent?.trim())).toEqual(['紧凑'])
})

test('prefetches the pages of the first cards, and again only after a write', async () => {
  const id = await add('家底')
  for (const name of ['养老', '备用', '旧账']) await add(name)
  let requests: string[] = []
  fails = ({ url }) => {
    const owner = /\/assets\/\?portfolio_id=(.+)/.exec(url)?.[1]
    if (owner) requests.push(owner)
    return false
  }
  await open()
  await reopen()
  expect([requests.length, requests.includes(id)]).toEqual([3, true])
  requests = []
  const body = { name: '旧车', portfolio_id: id, is_custom: true, amount: 5, original_amount: 5 } as const
  await call(createAsset, { body })
  await reopen()
  expect(requests).toHaveLength(3)
})

test("never shows a failure as an empty list, nor another user's portfolios", async () => {
  await add('甲的组合')
  fails = down
  const element = await open()
  expect(element.textContent).toContain('加载失败')
  expect(element.textContent).not.toContain('暂无活跃组合')

  fails = () => false
  await press('重新加载')
  await settle()
  expect(cards(element)).toEqual(['甲的组合'])
  fails = down
  await reopen()
  expect(cards(element)).toEqual(['甲的组合'])
  useUserStore().logout()
  await settle()
  expect(element.textContent).not.toContain('甲的组合')
})

test('shows the stored list at once if the display currency is the same', async () => {
  const id = await add('家底')
  await open()
  const visitAgain = () => {
    page?.unmount()
    clearQueryCache()
    return open()
  }
  // Deleted by another device, because the app removes its stored copies after its own writes.
  await request({ url: `/portfolios/${id}`, method: 'DELETE' })
  const respond = delayResponses()
  expect(cards(await visitAgain())).toEqual(['家底'])
  useUserStore().setMainCurrency('USD')
  expect(cards(await visitAgain())).toEqual([])
  useUserStore().setMainCurrency('CNY')
  await respond()
  expect(page?.element.textContent).toContain('暂无活跃组合')
})

test("offers the stored tags, and doesn't show them as empty if loading failed", async () => {
  const id = await add('家底')
  await call(createTagType, { body: { name: '用途' } })
  const [use] = await call(getTagTypes, {})
  await call(saveTagValues, { id: use!.id, body: { values: [{ value: '备用' }, { value: '养老' }] } })
  const [{ values } = use!] = await call(getTagTypes, {})
  fails = ({ url }) => url.includes('/tags/types')
  const element = await open()
  // Another device has changed the tags meanwhile.
  const tagData = [{ tagTypeId: use!.id, tagValueId: values[0]!.id }]
  await call(setPortfolioTags, { id, body: { tagData } })

  await press('管理组合 家底')
  await press('设置标签')
  await settle()
  expect(document.body.textContent).toContain('加载标签失败')
  expect(document.body.textContent).not.toContain('还没有用户标签')
  fails = () => false
  await press('重新加载')
  await settle()
  expect(document.querySelector('[aria-label="移除 备用"]')).not.toBeNull()
  await press('养老')
  await press('确定')
  await settle()
  expect((await call(getPortfolio, { id })).tags_detail).toMatchObject([{ value: '养老' }])
  expect(element.querySelector('article')?.textContent).toContain('养老')
})

test("removes a deleted portfolio even if the list can't be refetched", async () => {
  await add('家底')
  const element = await open()
  let isDeleted = false
  fails = (request) => isDeleted || !(isDeleted = request.method === 'DELETE')
  await press('管理组合 家底')
  await press('删除组合')
  await press('删除')
  await settle()
  expect(isDeleted).toBe(true)
  expect(element.textContent).not.toContain('家底')
})
