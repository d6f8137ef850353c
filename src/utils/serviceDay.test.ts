import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { computed } from 'vue'
import { checkForNewDay, getTodayString, syncServerClock } from './serviceDay'

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-31T15:00:00Z') }))
afterEach(() => {
  syncServerClock(new Date().toUTCString())
  vi.useRealTimers()
})

test.each([
  ['a clock that is right', 'Thu, 31 Dec 2026 15:00:30 GMT', '2026-12-31'],
  ['a clock that is an hour slow', 'Thu, 31 Dec 2026 16:00:00 GMT', '2027-01-01'],
  ['a clock that is a year ahead', 'Wed, 31 Dec 2025 15:00:00 GMT', '2025-12-31'],
  ['a service that tells no time', undefined, '2026-12-31'],
])("uses the backend's day with %s", (_, time, day) => {
  syncServerClock(time)
  expect(getTodayString()).toBe(day)
})

test('updates everything that depends on the day when the app returns after midnight', () => {
  const year = computed(() => getTodayString().slice(0, 4))
  expect(year.value).toBe('2026')
  vi.setSystemTime(new Date('2026-12-31T23:00:00Z'))
  checkForNewDay()
  expect(year.value).toBe('2027')
})
