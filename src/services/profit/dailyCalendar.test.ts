import { expect, test } from 'vitest'
import type { ProfitMonth } from '@/api/profit'
import { calendarFormat, calendarTotal, dayCells, groupCells } from './dailyCalendar'
import { calendarTexts } from './pnlCalendar'

test('shortens cells, but never shows a small gain as 0', () => {
  const plain = calendarTexts()
  const daily = calendarTexts(calendarFormat('USD'))
  const cases: [number | null | string, ...string[]][] = [
    // Value; text in a calendar, in that of all holdings, as a rate, as a total, as a total in USD.
    [0, '0', '0', '0.00%', '0.00', '$0.00'],
    [0.004, '0', '0', '+0.40%', '+0.00', '+$0.00'],
    [0.3, '+0.30', '+0.30', '+30.00%', '+0.30', '+$0.30'],
    [-0.3, '-0.30', '-0.30', '-30.00%', '-0.30', '-$0.30'],
    [1.5, '+2', '+2', '+150.00%', '+1.50', '+$1.50'],
    [-2.5, '-3', '-2', '-250.00%', '-2.50', '-$2.50'],
    [9999.6, '+10000', '+10000', '+999960.00%', '+9,999.60', '+$9,999.60'],
    [-100_000, '-10.00万', '-10.00万', '-10000000.00%', '-100,000.00', '-$100,000.00'],
    [null, '', '', '', '', ''],
    ['--', '', '', '', '', ''],
  ]
  for (const [value, ...texts] of cases) {
    const shown = [
      plain.value(value),
      daily.value(value),
      plain.rate(value),
      plain.total(value),
      daily.total(value),
    ]
    expect([value, ...shown]).toEqual([value, ...texts])
  }
})

const response: ProfitMonth = {
  year: 2024,
  month: 2,
  month_total: 645,
  display_month_total: -50,
  month_return_rate: -0.01,
  currency: 'CNY',
  display_currency: 'USD',
  days: [
    { date: '2024-02-05', pnl: 645, display_pnl: -50, return_rate: -0.01 },
    { date: '2024-02-06', pnl: null, display_pnl: null, return_rate: null },
  ],
}

test('lists all days of a month, each with the figure in the display currency', () => {
  const month = { year: 2024, month: 2 }
  const cells = dayCells(month, '2024-02-06', response)
  expect(cells).toHaveLength(29)
  expect(cells[4]).toMatchObject({
    dateStr: '2024-02-05',
    pnl: -50,
    rate: -0.01,
    hasData: true,
    isToday: false,
  })
  expect(cells[5]).toMatchObject({ hasData: false, hasValue: false, isToday: true, isFuture: false })
  expect(cells[6]).toMatchObject({ isFuture: true })
  expect(dayCells(month, '2024-02-06', { ...response, display_currency: 'CNY' })[4]).toMatchObject({
    pnl: 645,
  })
  expect(calendarTotal('day', { day: response })).toEqual({ label: '本月合计', pnl: -50, rate: -0.01 })
  expect(calendarTotal('day', {})).toBeUndefined()
})

test("names longer periods, and doesn't open those without a figure", () => {
  const part = { pnl: 1, display_pnl: 2, return_rate: 0.1 }
  const whole = {
    year: 2023,
    year_total: 7,
    display_year_total: 1,
    year_return_rate: 0.2,
    display_currency: 'CNY',
  }
  const none = { pnl: null, display_pnl: null, return_rate: null }
  const quarters = {
    ...whole,
    quarters: [
      { quarter: 1, ...part },
      { quarter: 2, ...none },
    ],
  }
  expect(groupCells('quarter', { quarter: quarters })).toMatchObject([
    { key: 'q-1', label: 'Q1', quarter: 1, pnl: 1, rate: 0.1, hasData: true },
    { label: 'Q2', hasData: false },
  ])
  expect(calendarTotal('quarter', { quarter: quarters })).toEqual({
    label: '2023年收益合计',
    pnl: 7,
    rate: 0.2,
  })
  const years = { total: 9, display_total: 8, display_currency: 'HKD', years: [{ year: 2022, ...part }] }
  expect(groupCells('year', { year: years })).toMatchObject([{ key: 'y-2022', label: '2022年', pnl: 2 }])
  expect(calendarTotal('year', { year: years })).toEqual({ label: '历年每日收益合计', pnl: 8 })
})
