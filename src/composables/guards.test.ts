import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { useCountdown } from './useCountdown'
import { useSubmitGuard } from './useSubmitGuard'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('a save runs once at a time, and its failure reaches the caller', async () => {
  const { isSubmitting, run } = useSubmitGuard()
  let finish = (_: string) => {}
  const first = run(() => new Promise<string>((resolve) => (finish = resolve)))
  const second = vi.fn()
  expect([await run(second), isSubmitting.value]).toEqual([undefined, true])
  finish('saved')
  expect([await first, isSubmitting.value]).toEqual(['saved', false])
  expect(second).not.toHaveBeenCalled()
  await expect(run(() => Promise.reject(new Error('refused')))).rejects.toThrow('refused')
  expect(isSubmitting.value).toBe(false)
})

it('the countdown follows the clock, also after the phone slept, and ends with its page', () => {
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
