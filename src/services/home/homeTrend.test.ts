import { expect, test } from 'vitest'
import type { HomeTrendData } from '@/api/home'
import { toTrendData } from './homeFigures'
import {
  defaultTrendLines,
  extremeRows,
  findExtremes,
  goalDistance,
  goalProgress,
  trendChartData,
  trendLines,
  type DrawOptions,
} from './homeTrend'

const plain: HomeTrendData = {
  categories: ['2026-01-01', '2026-01-02', '2026-01-03'],
  series: [{ name: '总资产', data: [1_000_000, 1_234_567, 1_200_000] }],
  displayCurrency: 'CNY',
}
const withDebts: HomeTrendData = {
  ...plain,
  hasLiability: true,
  netWorthSeries: { data: [700_000, null, 900_000] },
  liabilitySeries: { data: [300_000, 300_000, 300_000] },
}
const inDollars: HomeTrendData = {
  ...plain,
  displayCurrency: 'USD',
  displaySeries: [{ data: [140_000, 175_000, 170_000] }],
}

test('recognises a trend without data, with too little, and with a line', () => {
  expect(toTrendData({ empty: true })).toEqual({ empty: true })
  const two = { categories: ['2026-01-01', '2026-01-02'], series: [{ data: [1, 2] }] }
  expect(toTrendData(two)).toEqual({ accumulating: true, recordedDays: 2, remainingDays: 1 })
  expect(toTrendData({ categories: ['a', 'b', 'c'], series: [{ data: [1, 2, 3] }] })).toMatchObject({
    series: [{ name: '总资产', data: [1, 2, 3] }],
    displayCurrency: 'CNY',
  })
})

test('only users with debts choose between lines', () => {
  const all = { ...defaultTrendLines, showNetWorth: true, showLiability: true }
  const names = (trend: HomeTrendData, config = all) => trendLines(trend, config).map(({ name }) => name)
  expect(names(plain, { ...all, showAsset: false })).toEqual(['总资产'])
  expect(names(withDebts)).toEqual(['总资产', '净资产', '总负债'])
  expect(names(withDebts, defaultTrendLines)).toEqual(['总资产'])
})

test('marks the first of equal extremes, and ignores gaps', () => {
  expect(findExtremes([null, 5, 5, 3, 3])).toEqual({
    highest: { value: 5, index: 1 },
    lowest: { value: 3, index: 3 },
  })
  expect(findExtremes([null])).toBeUndefined()
  const [row] = extremeRows(plain, defaultTrendLines)
  expect(row).toMatchObject({
    highest: { date: '2026-01-02', value: '123.5万' },
    lowest: { date: '2026-01-01', value: '100.0万' },
  })
  expect(extremeRows(inDollars, defaultTrendLines)[0]?.highest.value).toBe('$17.5万')
  const calm = { ...plain, series: [{ name: '总资产', data: [10_031, 9680, 9899] }] }
  expect(extremeRows(calm, defaultTrendLines)[0]).toMatchObject({
    highest: { value: '1.00万' },
    lowest: { value: '0.97万' },
  })
  expect(extremeRows(withDebts, { ...defaultTrendLines, showLiability: true })).toHaveLength(1)
})

test("masks the chart's marks if amounts are masked", () => {
  const options: DrawOptions = {
    config: { ...defaultTrendLines, showExtremeCards: false },
    dark: false,
    areaGradient: {},
    mask: () => '****',
  }
  expect(JSON.stringify(trendChartData(plain, options).series[0]?.markPoint)).toContain('"formatter":"****"')
  expect(trendChartData({ empty: true }, options).series).toEqual([])
})

test.each([
  [plain, 1_500_000, 'total', '🎯 目标 ¥150.00万', 80, false, '距离目标: 300,000'],
  [plain, 1_200_000, 'total', '🎯 目标 ¥120.00万', 100, true, '🎉 已达成目标!'],
  [withDebts, 1_000_000, 'net', '🎯 目标 ¥100.00万（净资产）', 90, false, '距离目标: 100,000'],
  [inDollars, 200_000, 'total', '🎯 目标 $20.00万', 85, false, '距离目标: $30,000'],
] as const)('shows the progress towards the goal', (trend, goal, type, text, percent, achieved, distance) => {
  expect(goalProgress(trend, goal, type)).toEqual({ text, percent, achieved })
  expect(goalDistance(trend, goal, type, 2)).toBe(distance)
})

test("doesn't compare a goal in dollars with amounts in CNY", () => {
  expect(goalProgress({ ...inDollars, displaySeries: null }, 200_000, 'total')).toBeUndefined()
})

test("the tooltip's distance to the goal is rounded, and missing on days without a value", () => {
  const trend = { ...plain, series: [{ data: [null, 999.6] }] }
  expect([0, 1].map((day) => goalDistance(trend, 1000, 'total', day))).toEqual(['', '🎉 已达成目标!'])
})
