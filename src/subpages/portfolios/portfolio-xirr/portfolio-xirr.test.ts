import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PortfolioXirrConfig } from '@/api/portfolios'
import { hideToast, openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { useUserStore } from '@/stores/user'
import { expectConsole } from '../../../../tests/expectConsole'
import { openPage, press } from '../../../../tests/openPage'
import PortfolioXirr from './portfolio-xirr.vue'

let page: VueWrapper
let config: Partial<PortfolioXirrConfig> | undefined
/** Delays all responses. */
let slow: Promise<void>
let go: () => void
/** Why the backend refuses to save; undefined if it doesn't. */
let refusal: string | undefined
let saved: boolean[]

beforeEach(async () => {
  expectConsole('[Write]', '[pnlColor]')
  hideToast()
  setActivePinia(createPinia())
  useUserStore().setAuth('token', { id: 'me' })
  config = { xirr_enabled: false }
  refusal = undefined
  saved = []
  slow = new Promise((resolve) => (go = resolve))
  setTransport(async (request) => {
    if (request.url.endsWith('/portfolios/p')) return Response.json({ id: 'p', name: '家底' })
    await slow
    if (request.method === 'GET') return Response.json(config ?? {}, { status: config ? 200 : 500 })
    if (refusal) return Response.json({ detail: refusal }, { status: 422 })
    const { enabled } = await request.json()
    saved.push(enabled)
    config = { ...config, xirr_enabled: enabled }
    return Response.json({})
  })
  page = await openPage('subpages/portfolio/portfolio-xirr/portfolio-xirr?portfolioId=p', PortfolioXirr)
  // With fake timers, toasts stay visible even if the machine is slow.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
})
afterEach(() => {
  vi.useRealTimers()
  page.unmount()
  useUserStore().logout()
  setTransport()
})

const settle = async () => {
  go()
  for (let round = 0; round < 10; round++) await flushPromises()
}
const switchState = () => {
  const { element } = page.get<HTMLButtonElement>('[role=switch]')
  if (element.disabled) return 'resting'
  return element.getAttribute('aria-checked') === 'true' ? 'on' : 'off'
}

test('shows no holdings and disables the switch before the settings are loaded', async () => {
  expect(page.text()).not.toContain('组合内暂无持仓系统资产')
  expect(switchState()).toBe('resting')
  config = { xirr_enabled: true }
  await settle()
  expect([switchState(), page.get('h2').text()]).toEqual(['on', '家底'])
  expect(page.text()).toContain('组合内暂无持仓系统资产')
})

test("doesn't show settings that couldn't be loaded as an empty portfolio, and retries", async () => {
  config = undefined
  await settle()
  expect(page.text()).toContain('加载失败')
  expect(page.text()).not.toContain('组合内暂无持仓系统资产')
  config = { holding_asset_count: 2 }
  await press('重新加载')
  await settle()
  expect(page.text()).toContain('组合内 2 个持仓系统资产已全部开启年化')
  expect(switchState()).toBe('off')
})

test('the switch shows the last choice, and undoes what the backend refuses', async () => {
  await settle()
  slow = new Promise((resolve) => (go = resolve))
  for (const seen of ['on', 'off', 'on']) {
    await press('计算组合年化')
    expect(switchState()).toBe(seen)
  }
  await settle()
  expect([switchState(), saved.at(-1), openLayers.toast?.title]).toEqual(['on', true, '组合年化已开启'])

  refusal = '今天不行'
  await press('计算组合年化')
  await settle()
  expect([switchState(), openLayers.toast?.title]).toEqual(['on', '今天不行'])
})

test('masks codes together with names', async () => {
  useUserStore().setHideAssets(true)
  useUserStore().setUserHideName(true)
  config = {
    unenabled_asset_count: 1,
    unenabled_assets: [{ asset_id: '1', name: '贵州茅台', code: '600519' }],
  }
  await settle()
  expect(page.text()).toContain('贵**台')
  expect(page.text()).not.toContain('600519')
})
