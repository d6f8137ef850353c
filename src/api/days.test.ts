import { expect, test } from 'vitest'
import { daysBetween, isDate, shiftDays, shiftMonths, timeInChina, toDate, toDay, weekday } from './days'

test('reads the date of a text with any time', () => {
  expect([toDay('1970-01-01'), toDay('1970-02-01T23:59:59+08:00'), toDay('morgen')]).toEqual([0, 31, NaN])
  expect(toDate(toDay('2028-02-29'))).toBe('2028-02-29')
  expect(['2028-02-29', '2026-02-29', '2026-2-9', undefined].map(isDate)).toEqual([true, false, false, false])
  expect([weekday(toDay('2026-03-01')), weekday(toDay('1969-07-20'))]).toEqual([0, 0])
  expect(daysBetween('2026-02-28', '2026-03-02')).toBe(2)
})

test('adds and subtracts days and months', () => {
  expect([shiftDays('2026-12-31', 1), shiftDays('2028-03-01', -1)]).toEqual(['2027-01-01', '2028-02-29'])
  expect([shiftMonths('2026-01-31', 1), shiftMonths('2026-02-28', 1, 31)]).toEqual([
    '2026-02-28',
    '2026-03-31',
  ])
})

test("uses China's time, eight hours ahead of UTC", () => {
  expect(timeInChina('2026-12-31T16:00:01Z')).toBe('2027-01-01T00:00:01')
})
