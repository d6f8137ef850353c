import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { useCountdown } from './useCountdown'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('counts down by the clock, also after the phone slept, and ends with its page', () => {
  const scope = effectScope()
  const { countdown, start } = scope.run(() => useCountdown())!
  start()
  expect(countdown.value).toBe(60)
  vi.advanceTimersByTime(1000)
  expect(countdown.value).toBe(59)
  vi.setSystemTime(Date.now() + 40_000)
  vi.advanceTimersByTime(1000)
  expect(countdown.value).toBe(18)
  vi.advanceTimersByTime(18_000)
  expect([countdown.value, vi.getTimerCount()]).toEqual([0, 0])
  start(5)
  scope.stop()
  expect([countdown.value, vi.getTimerCount()]).toEqual([0, 0])
})
