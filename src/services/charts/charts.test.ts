// @vitest-environment happy-dom
import { describe, expect, test } from 'vitest'
import { readRememberedTimeRange, rememberTimeRange } from '@/services/charts/timeRange'
import { escapeHtml } from '@/utils/escapeHtml'
import {
  formatAxisValue,
  getLineSmooth,
  markAmount,
  normalizeDateKey,
  normalizeDateKeys,
  shortName,
} from './charts'

test.each([
  [123456, 100000, 150000, '12.3万'],
  [123456, 120000, 124000, '12.35万'],
  [150000000, 100000000, 200000000, '1.5亿'],
  [150000000, 140000000, 180000000, '1.50亿'],
  [3.14159, 3, 3.5, '3.14'],
  [3.14159, 3, 3.09, '3.142'],
  [0.5, 0, 1, '0.5'],
  [1234, 1000, 1300, '1234'],
  [250, 0, 0, '250.00'],
  [52000, 52000, 52000, '5.2万'],
  [-52000, -60000, 100, '-5.2万'],
  [0, 0, 1_200_000, '0'],
  [null, 0, 10, ''],
  ['none', 0, 10, ''],
])('the axis from %2$s to %3$s labels %1$s as "%4$s"', (value, min, max, label) => {
  expect(formatAxisValue(value, min, max)).toBe(label)
})

test('writes small values in full, and keeps the end of a long name', () => {
  expect([300, 0, -0.2, 12_340, -25_000].map(markAmount)).toEqual(['300', '0', '0', '1.2万', '-2.5万'])
  const names = ['澜石中证红利低波动指数联接A', '澜石中证红利低波动指数联接C', '债券']
  expect(names.map((name) => shortName(name, 9))).toEqual([
    '澜石中证红利…联接A',
    '澜石中证红利…联接C',
    '债券',
  ])
})

test('smooths lines of up to 300 points', () => {
  expect([0, 1, 300, 301].map(getLineSmooth)).toEqual([false, 0.3, 0.3, false])
})

test('omits the time from dates, and keeps other texts', () => {
  expect(normalizeDateKeys(['2024-03-15T08:00:00', { date: '2024-03-16 09:00' }, {}, null, '3月'])).toEqual([
    '2024-03-15',
    '2024-03-16',
    '',
    '',
    '3月',
  ])
  expect(normalizeDateKeys(undefined)).toEqual([])
  expect(normalizeDateKey('2024-03-15T08:00:00')).toBe('2024-03-15')
  expect(normalizeDateKey(undefined)).toBe('')
})

test('escapes names in tooltips', () => {
  expect(escapeHtml(`<img src=x onerror="a('b')"> & co`)).toBe(
    '&lt;img src=x onerror=&quot;a(&#39;b&#39;)&quot;&gt; &amp; co',
  )
})

describe('# the last time range of a chart', () => {
  test('is restored for that chart only, if the page offers it', () => {
    expect(readRememberedTimeRange('profit_trend', ['1m', '1y'], '1m')).toBe('1m')
    rememberTimeRange('profit_trend', '1y')
    rememberTimeRange('index_cost', '5y')
    expect(readRememberedTimeRange('profit_trend', ['1m', '1y'], '1m')).toBe('1y')
    expect(readRememberedTimeRange('profit_trend', ['1m', '3m'], '3m')).toBe('3m')
    expect(readRememberedTimeRange('asset_pnl', ['1m', '1y'], '1m')).toBe('1m')
  })

  test('is ignored if the stored value is invalid', () => {
    localStorage.setItem('time_range_memory', '"broken"')
    expect(readRememberedTimeRange('asset_quote', ['1m'], '1m')).toBe('1m')
    rememberTimeRange('asset_quote', '1m')
    expect(localStorage.getItem('time_range_memory')).toBe('{"asset_quote":"1m"}')
  })
})
