import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import type { Portfolio } from '@/records/portfolio'
import { createPortfolio } from '@/services/portfolios'
import { useUserStore } from '@/stores/user'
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

test('a second portfolio ends the display without a list, for the server too', async () => {
  await createPortfolio({ name: '一' })
  await createPortfolio({ name: '二' })
  useUserStore().setSinglePortfolioMode(true)
  const { element } = await open()
  expect(openLayers.toast?.title).toBe('组合超过1个，已切换为列表')
  expect([useUserStore().singlePortfolioMode, element.querySelectorAll('article').length]).toEqual([false, 2])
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
