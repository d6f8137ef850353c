import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createAsset } from '@/api/assets'
import { createPriceAnchor, getPriceAnchorMonitor } from '@/api/market'
import { createPortfolio } from '@/api/portfolios'
import { openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { call } from '@/utils/call'
import { currentLocation, openPage, press } from '../../../../tests/openPage'
import { respond, closeApp, network, openApp, settle } from '../../../../tests/signedInApp'
import PriceAnchors from './price-anchors.vue'

let page: VueWrapper
let portfolio: string
const everything = { direction: 'all', status: 'all' } as const
const headings = () => page.findAll('h2').map((heading) => heading.text())
const open = async () => {
  page = await openPage('subpages/monitor/price-anchor/index', PriceAnchors)
  await settle(2000)
}

beforeEach(async () => {
  await openApp('2026-12-22')
  portfolio = (await call(createPortfolio, { body: { name: '股票账户' } })).id
  const fund = { system_asset_id: 'a-519801', name: '澜石大盘300ETF', code: '519801', type: 'etf' }
  const body = { ...fund, portfolio_id: portfolio, is_custom: false as const, quantity: 100 }
  const { id } = await call(createAsset, { body })
  await call(createPriceAnchor, { id, body: { direction: 'buy', anchor_price: 0.5 } })
  await call(createPriceAnchor, { id, body: { direction: 'sell', anchor_price: 900, notify_enabled: false } })
})
afterEach(() => {
  page.unmount()
  closeApp()
})

test('filters target prices by direction, links to their portfolio, and deletes them after confirmation', async () => {
  await open()
  expect(headings()).toEqual(['未触发 · 2'])
  expect(page.text()).toMatch(/买入锚点 ¥0\.5000.*卖出锚点 不提醒¥900\.00/)
  await press('买入')
  await settle(2000)
  expect(page.text()).not.toContain('¥900.00')

  await press('删除')
  await press('取消')
  expect(await call(getPriceAnchorMonitor, everything)).toHaveLength(2)
  await press('删除')
  await press('删除')
  await settle(2000)
  expect(page.text()).toContain('还没有价格锚点')
  expect(await call(getPriceAnchorMonitor, everything)).toMatchObject([{ direction: 'sell' }])

  await press('全部')
  await settle(2000)
  await press('股票账户')
  await settle()
  expect(currentLocation()).toEqual({ path: 'subpages/portfolio/detail/detail', query: { id: portfolio } })
})

test('confirms that the latest price was fetched also if it is unchanged', async () => {
  await open()
  await press('刷新最新价')
  await settle(500)
  expect(openLayers.toast?.title).toBe('已刷新')
})

test("lists reached ones first, which can be activated again, and doesn't show a failed request as empty", async () => {
  const sent: unknown[] = []
  setTransport(async (request) => {
    if (request.method === 'PUT') sent.push(await request.clone().json())
    const response = await respond(request)
    if (!request.url.includes('/monitor') || !response.ok || sent.length) return response
    const body = await response.json()
    const anchors = (body.data ?? body) as { direction: string }[]
    const [waiting, reached] = ['buy', 'sell'].map((side) =>
      anchors.find(({ direction }) => direction === side),
    )
    // More than fit on a screen.
    const many = Array.from({ length: 20 }, (_, id) => ({ ...waiting, id }))
    return Response.json([...many, { ...reached, status: 'triggered' }])
  })
  await open()
  expect(headings()).toEqual(['已触发 · 1', '未触发 · 20'])
  await press('重置')
  await press('确定')
  await settle(2000)
  expect(sent).toEqual([{ status: 'active' }])
  expect(headings()).toEqual(['未触发 · 2'])

  network.fault = () => 'refused'
  await press('卖出')
  await settle(10_000)
  expect(page.text()).toContain('重新加载')
  expect(page.text()).not.toContain('还没有价格锚点')
})
