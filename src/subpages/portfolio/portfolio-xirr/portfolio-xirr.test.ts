import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { setTransport } from '@/platform/http'
import { useUserStore } from '@/stores/user'
import { openPage } from '../../../../tests/openPage'
import PortfolioXirr from './portfolio-xirr.vue'

let page: VueWrapper
let answer: (config?: object) => void

beforeEach(async () => {
  setActivePinia(createPinia())
  useUserStore().setAuth('token', { id: 'me' })
  const config = new Promise<object | undefined>((resolve) => (answer = resolve))
  setTransport(async (request) => {
    if (!request.url.endsWith('/xirr-config')) return new Response('{}')
    const body = await config
    return new Response(JSON.stringify(body ?? {}), { status: body ? 200 : 500 })
  })
  page = await openPage('subpages/portfolio/portfolio-xirr/portfolio-xirr?portfolioId=p', PortfolioXirr)
})
afterEach(() => {
  page.unmount()
  setTransport()
})

const settle = async () => {
  for (let turn = 0; turn < 10; turn++) await flushPromises()
}
const theSwitch = () => page.get<HTMLButtonElement>('[role=switch]').element

test('nothing is said of the holdings, and nothing switched, before the settings are known', async () => {
  expect(page.text()).not.toContain('组合内暂无持仓系统资产')
  expect(theSwitch().disabled).toBe(true)
  answer({ xirr_enabled: true })
  await settle()
  expect([theSwitch().disabled, theSwitch().getAttribute('aria-checked')]).toEqual([false, 'true'])
  expect(page.text()).toContain('组合内暂无持仓系统资产')
})

test('settings that cannot be read are no empty portfolio', async () => {
  answer()
  await settle()
  expect(page.text()).not.toContain('组合内暂无持仓系统资产')
  expect(theSwitch().disabled).toBe(false)
})

test('codes are hidden with the names', async () => {
  useUserStore().setHideAssets(true)
  useUserStore().setUserHideName(true)
  answer({
    unenabled_asset_count: 1,
    unenabled_assets: [{ asset_id: '1', name: '贵州茅台', code: '600519' }],
  })
  await settle()
  expect(page.text()).toContain('贵**台')
  expect(page.text()).not.toContain('600519')
})
