import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import { openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { topPage } from '@/platform/pages'
import type { ProfitStatus } from '@/records/asset'
import { useUserStore } from '@/stores/user'
import { openPage } from '../../tests/openPage'
import { useHoldings } from './useHoldings'

let page: VueWrapper
let list: ReturnType<typeof useHoldings>
let loads: number
let status: ProfitStatus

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
  setTransport((request) => {
    const { pathname, search } = new URL(request.url)
    if (!pathname.endsWith('/assets/')) return new Response('null')
    expect(search).toBe('?portfolio_id=a%2Fb')
    loads += 1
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
