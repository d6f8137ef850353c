import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createAsset } from '@/api/assets'
import { createPortfolio } from '@/api/portfolios'
import { setTransport } from '@/platform/http'
import { call } from '@/utils/call'
import { expectConsole } from '../../../../tests/expectConsole'
import { openPage, press } from '../../../../tests/openPage'
import { respond, closeApp, network, openApp, settle } from '../../../../tests/signedInApp'
import DailyQuote from './daily-quote.vue'

let page: VueWrapper
const open = async () => {
  page = await openPage('subpages/daily-quote/index', DailyQuote)
  await settle(100)
}
const countRequests = () => network.requests.filter((path) => path === '/daily-quote/portfolio').length

beforeEach(async () => {
  expectConsole('[pnlColor]')
  await openApp('2026-12-22')
  const portfolio_id = (await call(createPortfolio, { body: { name: '家' } })).id
  for (const system_asset_id of ['a-980101-otc', 'a-609118', 'a-980201-otc']) {
    const body = { name: '', code: '', type: '', is_custom: false as const, quantity: 100 }
    await call(createAsset, { body: { ...body, portfolio_id, system_asset_id } })
  }
})
afterEach(() => {
  page.unmount()
  closeApp()
})

test("groups holdings by what they track, and doesn't refetch within a minute", async () => {
  await open()
  expect(page.text()).toMatch(/大盘300指数.*栖梧酒业.*暂无法观察实时行情/)
  expect(page.text()).not.toContain('知微均衡成长混合')
  await press('展开')
  await press('大盘300指数')
  expect(page.text()).toMatch(/澜石大盘300指数联接A.*占该指数 100.0%.*知微均衡成长混合/)
  page.unmount()
  await open()
  expect(countRequests()).toBe(1)
  await press('刷新')
  await settle()
  expect(countRequests()).toBe(2)
})

test('keeps the quotes after a failure, but not if they are switched off', async () => {
  network.fault = () => 'refused'
  await open()
  await settle(10_000)
  expect(page.text()).toContain('重新加载')
  network.fault = () => undefined
  await press('重新加载')
  await settle()
  network.fault = () => 'refused'
  await press('刷新')
  await settle(10_000)
  expect(page.text()).toContain('栖梧酒业')

  const forbidden = () => new Response('{}', { status: 403 })
  setTransport(async (request) =>
    request.url.includes('/daily-quote/portfolio') ? forbidden() : respond(request),
  )
  await press('刷新')
  await settle(1000)
  expect(page.text()).toContain('功能维护中')
  expect(page.text()).not.toContain('栖梧酒业')
})

test('explains the page to users without holdings, also if the service sends no list of them', async () => {
  const quotes = { estimate_enabled: true, holdings: null }
  setTransport((request) =>
    request.url.includes('/daily-quote/portfolio') ? Response.json(quotes) : respond(request),
  )
  await open()
  expect(page.text()).toContain('记一笔资产后，这里会显示')
})
