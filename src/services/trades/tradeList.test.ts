import { expect, test } from 'vitest'
import type { Transaction } from '@/api/trades'
import { daysByMonth, densityOf, totalText, tradesByDay, tradesByYear, tradeTotals } from './tradeList'

const trade = (date: string, change: Partial<Transaction> = {}): Transaction => ({
  id: date,
  asset_id: 'a',
  portfolio_id: 'p',
  type: 'buy',
  amount: 100,
  original_amount: 100,
  date: `${date}T00:00:00`,
  ...change,
})

test('keeps the order of rows, and merges those of one day that arrive separately', () => {
  const entries = [
    trade('2026-03-02', { id: 'one' }),
    trade('2025-12-31'),
    trade('2026-03-01', { is_pending: true }),
    trade('2026-03-02', { id: 'two', type: 'dividend' }),
    trade('nonsense'),
  ]
  const years = tradesByYear(entries)
  expect(years.map(({ year, count }) => [year, count])).toEqual([
    ['2026', 3],
    ['2025', 1],
  ])
  const [march] = years[0]!.months
  expect([march!.title, march!.parts]).toEqual(['2026年3月', ['买 1', '现金分红 1', '待补全 1']])
  expect(march!.days.map(({ label, rows }) => [label, rows.map(({ id }) => id)])).toEqual([
    ['2026年3月2日 周一', ['one', 'two']],
    ['2026年3月1日 周日', ['2026-03-01']],
  ])
  expect(years[1]!.months[0]!.parts).toEqual([])
  const days = tradesByDay(entries)
  expect(days.map(({ rows }) => rows.length)).toEqual([2, 1, 1, 1])
  expect(daysByMonth(days).map(({ title, days }) => [title, days.length])).toEqual([
    ['2026年3月', 2],
    ['2025年12月', 1],
    ['', 1],
  ])
})

test('totals include saved transactions in one currency', () => {
  const dollars = { original_currency: 'USD', exchange_rate: 7 }
  const totals = tradeTotals(
    [
      trade('2026-03-02', { ...dollars, amount: 700 }),
      trade('2026-03-02', { ...dollars, amount: 70, original_amount: 0 }),
      trade('2026-03-02', { ...dollars, is_pending: true }),
      trade('2026-03-02', { ...dollars, type: 'dividend', sub_type: 'other' }),
      trade('2026-03-02', { ...dollars, type: 'dividend', sub_type: 'cash' }),
    ],
    'USD',
  )
  expect(totals.map(({ amount, count }) => [amount, count])).toEqual([
    [110, '2 笔'],
    [0, '0 笔'],
    [100, '1 次'],
    [0, '0 次'],
  ])
  expect([9999.99, 10_000].map((amount) => totalText(amount, '¥'))).toEqual(['¥9999.99', '¥1.00万'])
})

test('groups by year and month from twenty rows', () => {
  expect([densityOf('auto', [19, 19]), densityOf('auto', [3, 20])]).toEqual(['compact', 'standard'])
  expect(densityOf('compact', [200])).toBe('compact')
})
