import { expect, test } from 'vitest'
import type { HistoryDay } from '@/api/assetHistory'
import {
  calendarDays,
  calendarGroups,
  calendarSummary,
  cellAmount,
  firstColumn,
  stepPeriod,
} from './assetCalendar'
import type { Trade } from './assetTrades'

const day = (date: string, daily_pnl_original: number, daily_return: number, value: number): HistoryDay => ({
  date,
  quantity: 10,
  price: value / 10,
  daily_pnl_original,
  daily_return,
  daily_pnl: daily_pnl_original * 0.9,
})
const trade = (type: string, date: string, sub_type?: string) =>
  ({ id: type + date, type, sub_type, date: `${date}T00:00:00` }) as Trade
const source = {
  series: [
    day('2025-12-31', 10, 1, 1000),
    day('2026-01-05', 200, 20, 1200),
    // 10,800 were bought.
    day('2026-01-06', -600, -5, 11_400),
    day('2026-01-10', 5, 0, 11_405),
    day('2026-04-01', 7, 1, 11_412),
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
  expect(days[4]).toMatchObject({ pnl: 200, rate: 20, hasValue: true, hasBuy: true, hasSell: true })
  expect(days[5]).toMatchObject({ pnl: -600, hasBuy: true, hasSell: false })
  expect(days[6]).toMatchObject({ hasData: false, hasBuy: false })
  // A Saturday with a record can be opened, but shows no figure.
  expect(days[9]).toMatchObject({ hasData: true, hasValue: false, isFuture: true })
  expect(calendarDays({ ...source, isConnect: true }, january)[4]!.pnl).toBe(180)
})

test('adds up periods: money added later is no gain, and a loss on it no positive return', () => {
  const quarters = calendarGroups(source, 'quarter', 2026)
  expect(quarters.map(({ label, pnl }) => [label, pnl])).toEqual([
    ...[
      ['Q1', -395],
      ['Q2', 7],
      ['Q3', undefined],
      ['Q4', undefined],
    ],
  ])
  expect(calendarGroups(source, 'year', 2026).map(({ label }) => label)).toEqual(['2025年', '2026年'])
  const month = { label: '本月每日收益合计', pnl: -395, rate: -4.82 }
  expect(calendarSummary(source, 'day', january)).toEqual(month)
  expect(calendarSummary(source, 'month', january)).toMatchObject({ label: '2026年收益合计', pnl: -388 })
  expect(calendarSummary(source, 'day', { year: 2026, month: 2 })).toBeUndefined()
})

test.each([0, 50])('counts units that were sold on the day of their purchase, beside %s held', (held) => {
  const series = [day('2025-12-31', 0, 0, held), day('2026-01-05', 200, 4, held)]
  expect(calendarSummary({ ...source, series }, 'day', january)).toMatchObject({ pnl: 200, rate: 4 })
})

test('moves across the end of the year, and shortens cells', () => {
  expect(stepPeriod('day', january, -1)).toEqual({ year: 2025, month: 12 })
  expect(stepPeriod('month', january, 1)).toEqual({ year: 2027, month: 1 })
  expect([0.004, -0.3, 1.5, 12_345].map(cellAmount)).toEqual(['0', '-0.30', '+2', '+1.2万'])
})
