import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { setTransport } from '@/platform/http'
import { useUserStore } from '@/stores/user'
import { onPage } from '../../../tests/onPage'
import { usePortfolioList } from './usePortfolioList'

let isDone: boolean
let requestCount: number

beforeEach(() => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  useUserStore().setAuth('token', { id: 'me' })
  isDone = false
  requestCount = 0
  setTransport(async ({ url }) => {
    if (url.includes('/assets/')) {
      return Response.json([{ id: '1', cost_price_status: isDone ? 'estimated' : 'running' }])
    }
    requestCount += 1
    return Response.json([{ id: 'p', name: '家底', position_pnl: isDone ? 200 : 100 }])
  })
})
afterEach(() => {
  useUserStore().setSinglePortfolioMode(false)
  useUserStore().logout()
  setTransport()
  vi.useRealTimers()
})

test.each([
  ['stands alone with its holdings', true, 200],
  ['is one of a list', false, 100],
])('polls profits during a recalculation when the portfolio %s', async (_, isSingle, profit) => {
  useUserStore().setSinglePortfolioMode(isSingle)
  const page = onPage(usePortfolioList)
  const waitSeconds = async (seconds: number) => {
    await vi.advanceTimersByTimeAsync(seconds * 1000)
    await flushPromises()
  }
  await waitSeconds(3)
  isDone = true
  await waitSeconds(10)
  expect(page.result.portfolios.value[0]?.position_pnl).toBe(profit)
  const before = requestCount
  await waitSeconds(20)
  expect(requestCount).toBe(before)
  page.leave()
})
