import { expect, test } from 'vitest'
import type { HistoryDay } from '@/api/assetHistory'
import {
  calendarDays,
  calendarGroups,
  calendarSummary,
  cellAmount,
  firstColumn,
  linkedReturn,
  stepPeriod,
} from './assetCalendar'
import type { Trade } from './assetTrades'

const day = (date: string, daily_pnl_original: number, daily_return: number): HistoryDay => ({
  date,
  daily_pnl_original,
  daily_return,
  daily_pnl: daily_pnl_original * 0.9,
})
const trade = (type: string, date: string, sub_type?: string) =>
  ({ id: type + date, type, sub_type, date: `${date}T00:00:00` }) as Trade
const source = {
  series: [
    day('2025-12-31', 10, 1),
    day('2026-01-05', 100, 10),
    day('2026-01-06', -20, -10),
    day('2026-01-10', 5, 0),
    day('2026-04-01', 7, 1),
  ],
  trades: [
    trade('buy', '2026-01-05'),
    trade('sell', '2026-01-05'),
    trade('dividend', '2026-01-06', 'reinvest'),
    trade('calibration', '2026-01-07'),
  ],
  isConnect: false,
  today: '2026-01-08',
}
const january = { year: 2026, month: 1 }

test('lists the days of a month with marks for transactions', () => {
  const days = calendarDays(source, january)
  expect([days.length, firstColumn(january)]).toEqual([31, 5])
  expect(days[4]).toMatchObject({ pnl: 100, rate: 10, hasValue: true, hasBuy: true, hasSell: true })
  expect(days[5]).toMatchObject({ pnl: -20, hasBuy: true, hasSell: false })
  expect(days[6]).toMatchObject({ hasData: false, hasBuy: false })
  // A Saturday with a record can be opened, but shows no figure.
  expect(days[9]).toMatchObject({ hasData: true, hasValue: false, isFuture: true })
  expect(calendarDays({ ...source, isConnect: true }, january)[4]!.pnl).toBe(90)
})

test('links returns, so that money added later is no gain', () => {
  expect(linkedReturn(source.series.slice(1, 3))).toBe(-1)
  expect(linkedReturn([{ date: '2026-01-05' }])).toBeUndefined()
  const quarters = calendarGroups(source, 'quarter', 2026)
  expect(quarters.map(({ label, pnl }) => [label, pnl])).toEqual([
    ...[
      ['Q1', 85],
      ['Q2', 7],
      ['Q3', undefined],
      ['Q4', undefined],
    ],
  ])
  expect(calendarGroups(source, 'year', 2026).map(({ label }) => label)).toEqual(['2025年', '2026年'])
  expect(calendarSummary(source, 'day', january)).toEqual({ label: '本月每日收益合计', pnl: 85, rate: -1 })
  expect(calendarSummary(source, 'month', january)).toMatchObject({ label: '2026年收益合计', pnl: 92 })
  expect(calendarSummary(source, 'day', { year: 2026, month: 2 })).toBeUndefined()
})

test('moves across the end of the year, and shortens cells', () => {
  expect(stepPeriod('day', january, -1)).toEqual({ year: 2025, month: 12 })
  expect(stepPeriod('month', january, 1)).toEqual({ year: 2027, month: 1 })
  expect([0.004, -0.3, 1.5, 12_345].map(cellAmount)).toEqual(['0', '-0.30', '+2', '+1.2万'])
})
