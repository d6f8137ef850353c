import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { filterByRange, getCalendarRangeStart, getDayRangeStart, sliceSeriesByRange } from './chartRange'

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-03T10:00:00+08:00') }))
afterEach(() => void vi.useRealTimers())

test.each([
  ['1m', '2023-03-31', '2023-02-28'],
  ['1m', '2024-03-31', '2024-02-29'],
  ['6m', '2024-08-31', '2024-02-29'],
  ['1m', '2024-01-15', '2023-12-15'],
  ['1y', '2024-02-29', '2023-02-28'],
  ['ytd', '2024-05-31', '2024-01-01'],
  ['7d', '2024-05-31', undefined],
  ['all', '2024-05-31', undefined],
  ['1m', '', undefined],
] as const)('by the calendar, %s up to %s begins on %s', (range, end, start) =>
  expect(getCalendarRangeStart(range, end)).toBe(start),
)

test.each([
  ['7d', '2024-03-01', '2024-02-23'],
  ['1m', '2024-03-31', '2024-03-01'],
  ['1y', '2024-03-01', '2023-03-02'],
  ['ytd', undefined, '2026-01-01'],
  ['7d', '2024/03/01', '2026-02-24'],
  ['7d', '2024-13-01', '2026-02-24'],
] as const)('by days, %s back from %s begins on %s', (range, base, start) =>
  expect(getDayRangeStart(range, base)).toBe(start),
)

test('a price chart begins at or before the start of its range, others within it', () => {
  const days = (...dates: string[]) => dates.map((date) => ({ date }))
  const rows = days('2024-01-02', '2024-01-05', '2024-02-06')
  expect(sliceSeriesByRange(rows, '1m', '2024-02-03')).toEqual(rows)
  expect(sliceSeriesByRange(rows, '1m', '2024-02-05')).toEqual(rows.slice(1))
  expect(sliceSeriesByRange(rows, '1m', '2025-02-05')).toEqual([])
  expect(filterByRange(rows, '1m', '2024-02-04')).toEqual(rows.slice(1, 2))
  expect(filterByRange(rows, 'all')).toEqual(rows)
  expect(filterByRange(rows, 'all', '2024-01-05')).toEqual(rows.slice(0, 2))
})
