import { expect, test, vi } from 'vitest'
import { onPage } from '../../tests/onPage'
import { useLeaveLater } from './useLeaveLater'

test('leaves the page, but no other one if the user has already left', () => {
  vi.useFakeTimers()
  const go = vi.fn()
  const { result: leaveLater, show, leave } = onPage(() => useLeaveLater(500))
  show()
  leaveLater(go)
  vi.advanceTimersByTime(500)
  expect(go).toHaveBeenCalledTimes(1)
  leave()
  leaveLater(go)
  vi.advanceTimersByTime(500)
  expect(go).toHaveBeenCalledTimes(1)
  vi.useRealTimers()
})
