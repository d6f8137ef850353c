import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { topPage } from '@/platform/pages'
import { createAsset } from '@/records/assets'
import type { Portfolio } from '@/records/portfolios'
import { updatePortfolioDisplaySettings } from '@/services/assets/holdings'
import { createPortfolio } from '@/services/portfolios/portfolios'
import { useUserStore } from '@/stores/user'
import { call } from '@/utils/call'
import { startLocalBackend, type LocalBackend } from '../../../tests/localBackend'
import { openPage, press, whereWeAre } from '../../../tests/openPage'
import PortfolioPage from './portfolio.vue'

let backend: LocalBackend
let page: VueWrapper | undefined

beforeEach(async () => {
  setActivePinia(createPinia())
  backend = startLocalBackend()
  const { access_token: token, user } = await backend.signIn()
  useUserStore().setAuth(token, user)
})
afterEach(() => {
  page?.unmount()
  backend.end()
})

const settle = async () => {
  for (let turn = 0; turn < 20; turn++) await flushPromises()
}
async function open() {
  page = await openPage('pages/portfolio/portfolio', PortfolioPage)
  await settle()
  return page
}

test('a new portfolio is listed, and its page opens', async () => {
  const { element } = await open()
  expect(element.textContent).toContain('暂无活跃组合')
  await press('新建组合')
  await press('保存')
  expect(openLayers.toast?.title).toBe('请输入名称')

  const name = document.querySelector<HTMLInputElement>('[placeholder="请输入组合名称"]')!
  name.value = '养老'
  name.dispatchEvent(new Event('input'))
  await press('保存')
  await settle()
  expect(whereWeAre()).toMatchObject({ path: 'subpages/portfolio/detail/detail' })
  expect(element.querySelector('article')?.textContent).toMatch(/养老.*占比 0\.0%.*¥0\.00/)
})

test('a portfolio whose creation got no answer is not created again unasked', async () => {
  const stored: object[] = []
  setTransport(async (request) => {
    if (!request.url.endsWith('/portfolios/')) return new Response('null')
    if (request.method === 'GET') return new Response(JSON.stringify(stored))
    stored.push({ ...(await request.json()), id: `${stored.length}` })
    throw new TypeError('connection lost')
  })
  await open()
  await press('新建组合')
  const name = document.querySelector<HTMLInputElement>('[placeholder="请输入组合名称"]')!
  name.value = '养老'
  name.dispatchEvent(new Event('input'))
  await press('保存')
  await settle()
  await press('保存')
  await settle()
  await press('返回检查')
  expect(stored).toHaveLength(1)
})

test('a second portfolio ends the display without a list, for the server too', async () => {
  await createPortfolio({ name: '一' })
  await createPortfolio({ name: '二' })
  useUserStore().setSinglePortfolioMode(true)
  const { element } = await open()
  expect(openLayers.toast?.title).toBe('组合超过1个，已切换为列表')
  expect([useUserStore().singlePortfolioMode, element.querySelectorAll('article').length]).toEqual([false, 2])
})

test('what the holdings look like follows a change made on another page', async () => {
  const { id } = await createPortfolio({ name: '家底' })
  const body = { name: '旧车', portfolio_id: id, is_custom: true, amount: 5, original_amount: 5 } as const
  await call(createAsset, { body })
  useUserStore().setSinglePortfolioMode(true)
  const { element } = await open()
  expect(element.textContent).toContain('排序：自定义')
  await updatePortfolioDisplaySettings(id, { asset_sort: 'amount_desc', asset_card_view: 'compact' })
  topPage.value?.life.hide()
  topPage.value?.life.show()
  await settle()
  expect(element.textContent).toContain('排序：金额降序')
  const views = [...element.querySelectorAll('[aria-label="卡片样式"] [aria-checked="true"]')]
  expect(views.map((view) => view.textContent?.trim())).toEqual(['紧凑'])
})

test('a failure never looks like an empty list, and nothing of a former user stays', async () => {
  let answer: () => Portfolio[] | undefined = () => undefined
  setTransport((request) => {
    if (!request.url.endsWith('/portfolios/')) return new Response('null')
    const portfolios = answer()
    return new Response(JSON.stringify(portfolios ?? {}), { status: portfolios ? 200 : 500 })
  })
  const { element } = await open()
  expect(element.textContent).toContain('加载失败')
  expect(element.textContent).not.toContain('暂无活跃组合')

  answer = () => [{ id: '1', name: '甲的组合' }]
  await press('重新加载')
  await settle()
  expect(element.textContent).toContain('甲的组合')
  useUserStore().logout()
  await settle()
  expect(element.textContent).not.toContain('甲的组合')
})

test('tags that could not be read are asked for again, and never look like none', async () => {
  let types: object[] | null = null
  setTransport((request) => {
    if (request.url.endsWith('/portfolios/')) return new Response('[{"id":"1","name":"家底"}]')
    if (!request.url.includes('/tags/types')) return new Response('null')
    return new Response(JSON.stringify(types ?? {}), { status: types ? 200 : 500 })
  })
  await open()
  await press('管理组合 家底')
  await press('设置标签')
  await settle()
  expect(openLayers.toast?.title).toBe('加载标签失败')
  expect(document.body.textContent).not.toContain('还没有用户标签')
  types = [{ id: '1', name: '用途', values: [] }]
  await press('管理组合 家底')
  await press('设置标签')
  await settle()
  expect(document.body.textContent).toContain('用途')
})

test('a deleted portfolio is gone, also when the list cannot be read again', async () => {
  let isDown = false
  setTransport((request) => {
    if (isDown) return new Response('{}', { status: 500 })
    isDown = request.method === 'DELETE'
    return new Response(request.url.endsWith('/portfolios/') ? '[{"id":"1","name":"家底"}]' : 'null')
  })
  const { element } = await open()
  await press('管理组合 家底')
  await press('删除组合')
  await press('删除')
  await settle()
  expect(element.textContent).not.toContain('家底')
})
