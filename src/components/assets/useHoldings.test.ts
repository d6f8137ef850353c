import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import { openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { topPage } from '@/platform/pages'
import type { ProfitStatus } from '@/records/assets'
import { useUserStore } from '@/stores/user'
import { openPage } from '../../../tests/openPage'
import { useHoldings } from './useHoldings'

let page: VueWrapper
let list: ReturnType<typeof useHoldings>
let loads: number
let status: ProfitStatus
/** Seconds that each answer takes. */
let delay: number

const host = defineComponent({
  setup() {
    list = useHoldings({ portfolioId: () => 'a/b', sort: () => 'custom' })
    return () => null
  },
})
const pass = async (seconds: number) => {
  await vi.advanceTimersByTimeAsync(seconds * 1000)
  await flushPromises()
}

beforeEach(async () => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  useUserStore().setAuth('token', { id: 'me' })
  loads = 0
  status = 'running'
  delay = 0
  setTransport(async (request) => {
    const { pathname, search } = new URL(request.url)
    if (pathname.endsWith('/refresh-price'))
      return new Response('{"success":true,"updated":true,"amount":999}')
    if (pathname.endsWith('/assets/1')) return new Response('{"id":"1","amount":999}')
    if (!pathname.endsWith('/assets/')) return new Response('null')
    expect(search).toBe('?portfolio_id=a%2Fb')
    loads += 1
    if (delay) await new Promise((resolve) => setTimeout(resolve, delay * 1000))
    return new Response(JSON.stringify([{ id: '1', name: '基金', amount: loads, cost_price_status: status }]))
  })
  page = await openPage('subpages/portfolio/detail/detail', host)
  await list.load()
})
afterEach(() => {
  page.unmount()
  setTransport()
  vi.useRealTimers()
})

test('it looks again while the backend computes, and not once longer', async () => {
  await pass(6)
  expect([loads, list.active.value[0]?.amount]).toEqual([4, 4])
  status = 'estimated'
  await pass(20)
  expect(loads).toBe(5)
})

test('it gives up after three minutes and says so', async () => {
  await pass(181)
  expect([loads, openLayers.toast?.title]).toEqual([91, '收益仍在计算中，稍后下拉刷新'])
  await pass(20)
  expect(loads).toBe(91)
})

test('an answer that comes after it gave up starts nothing anew', async () => {
  delay = 3
  await pass(180.5)
  expect(openLayers.toast?.title).toBe('收益仍在计算中，稍后下拉刷新')
  const asked = loads
  await pass(20)
  expect(loads).toBe(asked)
  void list.load()
  await pass(10)
  expect(loads).toBeGreaterThan(asked + 1)
})

test('a fresh price outlives a list that was asked for before it', async () => {
  delay = 1
  const older = list.load()
  const item = { ...list.holdings.value[0]!, code: '110011' }
  await list.refreshItemPrice({ item, done: () => {} })
  await pass(1)
  await older
  expect(list.active.value[0]).toMatchObject({ amount: 999, valueStr: '999.00' })
})

test('it never goes on behind another page', async () => {
  topPage.value?.life.hide()
  await pass(20)
  await list.load()
  await pass(20)
  expect(loads).toBe(2)
})

test('a sign-out empties the list, and the answer on its way stays out', async () => {
  const answer = list.load()
  useUserStore().logout()
  expect(await answer).not.toBe('done')
  expect(list.holdings.value).toEqual([])
  expect(openLayers.toast?.title ?? '').not.toContain('失败')
})
