import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ProfitStatus } from '@/api/assets'
import { usePriceRefresh } from '@/components/assets/asset-card/usePriceRefresh'
import { hideToast, openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { useUserStore } from '@/stores/user'
import { expectConsole } from '../../../../tests/expectConsole'
import { onPage } from '../../../../tests/onPage'
import { usePortfolioDetail } from './usePortfolioDetail'

let page: ReturnType<typeof open>
/** The number of requests for the holdings and for the portfolio. */
let loads: number
let records: number
let status: ProfitStatus
let price: number
/** Seconds until a response arrives. */
let delay: number
/** Additional seconds for the response with the portfolio. */
let recordDelay: number

const open = () =>
  onPage(() => {
    const detail = usePortfolioDetail('a/b')
    return { ...detail, ...usePriceRefresh(() => detail.holdings.data.value![0]!) }
  })
const waitSeconds = async (seconds: number) => {
  await vi.advanceTimersByTimeAsync(seconds * 1000)
  await flushPromises()
}
const holding = () => page.result.holdings.data.value?.[0]

beforeEach(async () => {
  vi.useFakeTimers()
  hideToast()
  setActivePinia(createPinia())
  useUserStore().setAuth('token', { id: 'me' })
  loads = records = delay = recordDelay = 0
  status = 'running'
  price = 1
  setTransport(async (request) => {
    const { pathname, search } = new URL(request.url)
    if (pathname.endsWith('/refresh-price')) {
      price = 2
      return Response.json({ success: true, updated: true, price, amount: 200 })
    }
    if (pathname.endsWith('/portfolios/a%2Fb')) {
      records += 1
      const response = { id: 'a/b', name: '家底', total_amount: records }
      if (recordDelay) await new Promise((resolve) => setTimeout(resolve, recordDelay * 1000))
      return Response.json(response)
    }
    if (!pathname.endsWith('/assets/')) return Response.json({})
    expect(search).toBe('?portfolio_id=a%2Fb')
    loads += 1
    const asset = { id: '1', name: '基金', code: '110011', quantity: loads, cost_price_status: status }
    const response = [{ ...asset, price, amount: price * 100, original_amount: price * 100 }]
    if (delay) await new Promise((resolve) => setTimeout(resolve, delay * 1000))
    return Response.json(response)
  })
  page = open()
  await waitSeconds(0)
})
afterEach(() => {
  page.leave()
  useUserStore().logout()
  setTransport()
  vi.useRealTimers()
})

test('polls during a recalculation, and stops when it has ended', async () => {
  await waitSeconds(1)
  await page.result.portfolio.reload()
  await waitSeconds(5.5)
  expect([loads, records, holding()?.quantity]).toEqual([4, 4, 4])
  status = 'estimated'
  await waitSeconds(20)
  expect([loads, holding()?.cost_price_status]).toEqual([5, 'estimated'])
  // The fifth response was sent before the recalculation had ended, so there is a sixth.
  expect([records, page.result.portfolio.data.value?.total_amount]).toEqual([6, 6])
})

test('refetches a total from before the end of the recalculation, however late it arrives', async () => {
  recordDelay = 2.5
  await waitSeconds(3)
  // The second response is in flight, and arrives after the recalculation has ended.
  recordDelay = 0
  status = 'estimated'
  await waitSeconds(20)
  expect([records, page.result.portfolio.data.value?.total_amount]).toEqual([3, 3])
})

test('gives up after three minutes and says so', async () => {
  await waitSeconds(181)
  expect(openLayers.toast?.title).toBe('收益仍在计算中，稍后下拉刷新')
  const requestCount = loads
  expect(requestCount).toBeGreaterThanOrEqual(90)
  await waitSeconds(20)
  expect(loads).toBe(requestCount)
})

test("a late response doesn't restart polling, but pull-to-refresh does", async () => {
  delay = 3
  await waitSeconds(180.5)
  expect(openLayers.toast?.title).toBe('收益仍在计算中，稍后下拉刷新')
  const requestCount = loads
  await waitSeconds(20)
  expect(loads).toBe(requestCount)
  void page.result.reload()
  await waitSeconds(10)
  expect(loads).toBeGreaterThan(requestCount + 1)
})

test('a refreshed price overrides an earlier request for the list', async () => {
  delay = 1
  const older = page.result.holdings.reload()
  await page.result.refresh()
  expect(openLayers.toast?.title).toBe('已刷新')
  // Price and amount always belong to the same response.
  expect(holding()).toMatchObject({ price: 1, amount: 100, original_amount: 100 })
  await waitSeconds(1)
  await older
  expect(holding()).toMatchObject({ price: 2, amount: 200, original_amount: 200 })
})

test("reports a price that can't be refreshed, without further requests", async () => {
  expectConsole('[Price]', '[Request]')
  setTransport(async () => {
    throw new TypeError('connection lost')
  })
  await page.result.refresh()
  expect([openLayers.toast?.title, openLayers.dialogs, page.result.isRefreshing.value]).toEqual([
    '刷新失败',
    [],
    false,
  ])
})

test('stops while another page is in front', async () => {
  page.hide()
  await waitSeconds(20)
  expect([loads, records]).toEqual([1, 1])
})

test('signing out clears the page and ignores responses in flight', async () => {
  delay = 1
  void page.result.reload()
  useUserStore().logout()
  await waitSeconds(2)
  const { portfolio, holdings } = page.result
  expect([portfolio.data.value, holdings.data.value]).toEqual([undefined, undefined])
  expect(openLayers.toast?.title ?? '').not.toContain('失败')
})
