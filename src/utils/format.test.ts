import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import * as format from './format'

type Case = [name: keyof typeof format, input: unknown[], expected: string]

const cases: Case[] = [
  ['formatAmount', [1234.5], '1,234.50'],
  ['formatAmount', ['1,234.5'], '1,234.50'],
  ['formatAmount', [1.005], '1.00'],
  ['formatAmount', [0.125], '0.13'],
  ['formatAmount', [-2.5, 0], '-3'],
  ['formatAmount', [-0.001], '-0.00'],
  ['formatAmount', ['12abc'], '12.00'],
  ['formatAmount', ['abc'], '0.00'],
  ['formatAmount', [null], '0.00'],
  ['formatAmount', [-1234567.891, 3], '-1,234,567.891'],
  ['formatAmount', [1e21], '1e+21'],
  ['formatShare', [16.048], '16.0'],
  ['formatShare', [66.05], '66.1'],
  ['formatMoney', [-12, 'CNY'], '¥-12.00'],
  ['formatMoney', [5, 'XAU'], 'XAU5.00'],
  ['formatConverted', ['USD', 10, 71], '$10.00'],
  ['formatConverted', ['USD', undefined, 71], '¥71.00'],
  ['formatConverted', ['USD', undefined, 0], '$0.00'],
  ['formatConverted', ['CNY', undefined, 71], '¥71.00'],
  ['formatSignedMoney', [12.5], '+¥12.50'],
  ['formatSignedMoney', [-50], '-¥50.00'],
  ['formatSignedMoney', [0], '¥0.00'],
  ['formatSignedMoney', ['1,234'], '+¥1,234.00'],
  ['formatSignedMoney', [''], '--'],
  ['formatTrimmedNumber', [-0.00001], '0.00'],
  ['formatTrimmedNumber', [-0.001], '-0.001'],
  ['formatPrice', ['1.50000'], '1.50'],
  ['formatPrice', [1.23456], '1.23456'],
  ['formatPrice', [3], '3.00'],
  ['formatPrice', [' '], '0.00'],
  ['formatGroupedPrice', [1234.5], '1,234.50'],
  ['formatGroupedPrice', [-0.00001], '-0.00'],
  ['toRoundedString', [2.675, 2], '2.67'],
  ['toRoundedString', [-0.00001], '0'],
  ['toRoundedString', [''], ''],
  ['formatWan', [9999.6], '10000'],
  ['formatWan', [10000], '1.0万'],
  ['formatWan', [-25000], '-2.5万'],
  ['formatWan', [-0.3], '0'],
  ['formatDate', ['2026-03-02'], '2026-03-02'],
  ['formatDate', [''], '--'],
  ['formatDateTime', ['2026-03-02T09:05:00'], '2026-03-02 09:05'],
  ['monthDayOf', ['2026-03-05 15:00:00'], '03-05'],
  ['monthDayOf', ['03-05'], '03-05'],
  ['monthDayOf', ['20260305'], '20260305'],
  ['monthDayOf', [null], ''],
  ['formatShortDate', ['2026-03-02T09:05'], '03-02'],
  ['formatShortDate', ['2025-03-02'], '2025-03-02'],
  ['formatShortDate', ['2026/03/02'], '2026/03/02'],
  ['formatDateTag', ['2026-03-02'], '(03-02)'],
  ['formatDateTag', ['昨日'], '(昨日)'],
  ['formatRelativeTime', ['2026-03-02T09:05:00'], '今天 09:05'],
  ['formatRelativeTime', ['2026-03-01T23:10:00'], '昨天 23:10'],
  ['formatRelativeTime', ['2026-02-01T23:10:00'], '02-01 23:10'],
  ['formatRelativeTime', ['2025-12-31T23:10:00'], '2025-12-31 23:10'],
  ['formatHoldingDays', [364], '364 天'],
  ['formatHoldingDays', ['400'], '1 年 1 个月'],
  ['formatHoldingDays', [729], '1 年 11 个月'],
  ['formatHoldingDays', [730], '2 年'],
  ['formatHoldingDays', [-1], ''],
  ['formatDuration', [999], '999毫秒'],
  ['formatDuration', [59_999], '59.9秒'],
  ['formatDuration', [61_000], '1分01秒'],
  ['formatDuration', [86_399_000], '23小时59分'],
  ['formatDuration', [90_061_000], '1天01小时'],
  ['formatDuration', ['x'], ''],
  ['formatYearlyRate', [0.0275], '2.75%'],
  ['formatYearlyRate', [0.01755], '1.755%'],
]

beforeEach(() => {
  vi.useFakeTimers()
  vi.setSystemTime(new Date('2026-03-02T12:00:00'))
})
afterEach(() => void vi.useRealTimers())

test.each(cases)('%s(%j) is "%s"', (name, input, expected) => {
  expect((format[name] as (...values: unknown[]) => string)(...input)).toBe(expected)
})

test("reads a time from the backend without a zone as China's time", () => {
  expect(format.parseServerDate('2026-03-15T10:00:00')).toEqual(new Date('2026-03-15T02:00:00Z'))
  expect(format.parseServerDate('2026-03-15T10:00:00Z')).toEqual(new Date('2026-03-15T10:00:00Z'))
  expect(format.parseServerDate('2026-03-15 10:00:00.5')).toEqual(new Date('2026-03-15T02:00:00.500Z'))
  expect(format.parseServerDate('2026-03-15T10:00:00-05:00')).toEqual(new Date('2026-03-15T15:00:00Z'))
  expect(format.formatDate(format.parseServerDate('2026-03-15'))).toBe('2026-03-15')
  expect(format.parseServerDate('')).toBeNull()
})

test.each([
  ['2026-03-02T15:59:59Z', '2026-03-02'],
  ['2026-03-02T16:00:00Z', '2026-03-03'],
])("at %s the ledger's day is %s", (now, day) => {
  vi.setSystemTime(new Date(now))
  expect(format.getTodayString()).toBe(day)
})
