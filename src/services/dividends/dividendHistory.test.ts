import { expect, test } from 'vitest'
import type { DividendHistory, DividendShare, PastDividend } from '@/api/dividends'
import { dividendSum, portfoliosOf, totalsOf, yearsOf } from './dividendHistory'

const share = (portfolio_name: string, earned: number, quantity: number) =>
  ({ portfolio_name, earned, display_earned: earned, quantity, ratio: 1 }) as DividendShare
const pastDividend = (ex_date: string, ...sub_holdings: DividendShare[]): PastDividend => ({
  ex_date,
  source: 'system',
  cash_div_tax: 1,
  original_currency: 'HKD',
  quantity: 1000,
  amount: 1000,
  display_amount: 1000,
  sub_holdings,
})

test('the history of one portfolio only includes its part', () => {
  const year = (number: number, record: PastDividend) => ({
    year: number,
    year_total: 1000,
    display_year_total: 1000,
    year_count: 1,
    records: [record],
  })
  const summary = { total_earned: 2000, total_count: 2 } as DividendHistory['summary']
  const history = {
    summary,
    yearly_groups: [
      year(2026, pastDividend('2026-06-01', share('甲', 600, 600), share('乙', 400, 400))),
      year(2025, pastDividend('2025-06-01', share('乙', 1000, 1000))),
    ],
  } as DividendHistory
  expect(portfoliosOf(history)).toEqual(['甲', '乙'])
  expect(yearsOf(history, '甲')).toMatchObject([
    { year: 2026, year_total: 600, records: [{ quantity: 600, sub_holdings: [{ ratio: 100 }] }] },
  ])
  expect(totalsOf(history, '乙', '2026')).toMatchObject({
    total_earned: 1400,
    this_year_earned: 400,
    total_count: 2,
  })
  expect(totalsOf(history, '', '2026')).toBe(summary)
})

test.each([
  [{}, { perUnit: 'HK$1.0000', amount: 'HK$1,000.00', worth: '¥913.00' }],
  // A backend that doesn't state the dividend's currency.
  [{ original_currency: undefined }, { perUnit: '1.0000', amount: '¥913.00', worth: '' }],
  // Recorded with only its total, e.g. before the first known purchase.
  [
    { cash_div_tax: 0, quantity: 0 },
    { perUnit: '--', quantity: '--', amount: '¥913.00', worth: '' },
  ],
])('shows how a dividend was calculated: %o', (change, texts) => {
  const dividend = { ...pastDividend('2026-06-01'), amount: 913, ...change }
  expect(dividendSum(dividend, { display_currency: 'CNY' })).toMatchObject(texts)
})
