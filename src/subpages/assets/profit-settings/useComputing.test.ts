import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { useComputing } from './useComputing'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function open(thereAfter: number) {
  const state = { looks: 0, isChanging: false }
  const page = effectScope()
  const isComputed = async () => ++state.looks >= thereAfter
  const { isComputing, start } = page.run(() => useComputing(isComputed, () => state.isChanging))!
  void start()
  return { state, page, isComputing }
}

test('polls until the figure is calculated, at most fifteen times', async () => {
  const found = open(3)
  await vi.advanceTimersByTimeAsync(1600)
  expect([found.state.looks, found.isComputing.value]).toEqual([3, false])

  const missing = open(Infinity)
  await vi.advanceTimersByTimeAsync(14 * 800)
  expect([missing.state.looks, missing.isComputing.value]).toEqual([15, true])
  await vi.advanceTimersByTimeAsync(60_000)
  expect([missing.state.looks, missing.isComputing.value]).toEqual([15, false])
})

test('pauses during a change by the user, and stops when the page closes', async () => {
  const { state, page } = open(Infinity)
  await vi.advanceTimersByTimeAsync(800)
  state.isChanging = true
  await vi.advanceTimersByTimeAsync(8000)
  expect(state.looks).toBe(2)
  state.isChanging = false
  await vi.advanceTimersByTimeAsync(800)
  expect(state.looks).toBe(3)
  page.stop()
  await vi.advanceTimersByTimeAsync(8000)
  expect(state.looks).toBe(3)
})
