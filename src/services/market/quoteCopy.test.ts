// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { MarketStatus } from '@/records/market'
import { useUserStore } from '@/stores/user'
import { writeSwrCache } from '@/utils/swrCache'
import { quoteCopy } from './quoteCopy'

const now = Date.parse('2026-12-22T20:00:00+08:00')
const [minute, hour] = [60_000, 3_600_000]

beforeEach(() => {
  vi.useFakeTimers({ now })
  setActivePinia(createPinia())
  useUserStore().setAuth('token', { id: 'me' })
})
afterEach(() => vi.useRealTimers())

test.each<[MarketStatus | '', string, age: number, isGood: boolean]>([
  ['closed', '2026-12-20', 23 * hour, true],
  ['closed', '2026-12-20', 25 * hour, false],
  ['post_market', '2026-12-22', hour, true],
  ['post_market', '2026-12-21', hour, false],
  ['intraday', '2026-12-22', 10 * minute, true],
  ['intraday', '2026-12-22', 11 * minute, false],
  ['', '', 11 * minute, false],
  ['closed', '2026-12-22', -hour, false],
])('quotes "%s" of %s, kept %i ms ago', (market_status, ref_date, age, isGood) => {
  vi.setSystemTime(now - age)
  quoteCopy.keep({}, { estimate_enabled: true, market_status, ref_date })
  vi.setSystemTime(now)
  expect(quoteCopy.read()?.data.ref_date).toBe(isGood ? ref_date : undefined)
})

test('another form is no copy, and none is left once quotes are switched off', () => {
  for (const other of [
    { v: 1, payload: {} },
    { v: 2, payload: 'text' },
    { v: 2, payload: null },
  ]) {
    writeSwrCache('daily_quote_cache', 'me', other)
    expect(quoteCopy.read()).toBeUndefined()
  }
  quoteCopy.keep({}, { estimate_enabled: true })
  expect(quoteCopy.read()).toBeDefined()
  quoteCopy.keep({}, { estimate_enabled: false })
  expect(quoteCopy.read()).toBeUndefined()
})
