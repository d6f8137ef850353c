import { afterEach, expect, test, vi } from 'vitest'
import { dayInChina, timeInChina } from '../../src/api/days'
import { createClock } from './clock'

afterEach(() => void vi.useRealTimers())

test('a simulated day stays the same after midnight, until the next one begins', () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-24T23:59:00+08:00') })
  const clock = createClock('2026-03-02')
  const free = createClock()
  expect(timeInChina(clock.now())).toBe('2026-03-02T23:59:00')
  vi.setSystemTime(new Date('2026-12-25T00:01:00+08:00'))
  expect([timeInChina(clock.now()), clock.today()]).toEqual(['2026-03-02T00:01:00', '2026-03-02'])
  expect([dayInChina(free.now()), free.today()]).toEqual(['2026-12-25', '2026-12-25'])
  clock.moveOn!()
  expect([timeInChina(clock.now()), clock.today()]).toEqual(['2026-03-03T00:01:00', '2026-03-03'])
})
