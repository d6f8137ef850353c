import { expect, test } from 'vitest'
import type { DividendPeriod } from '@/api/dividends'
import { calendarCells, compactMoney, earliestYear, periodRecords } from './dividendCalendar'

test('shortens amounts from 10,000 with 万, and adds the symbol of foreign currencies', () => {
  const cell = (total: number, display_total = total) => ({ total, display_total }) as DividendPeriod
  expect(compactMoney(cell(9999.5), 'CNY')).toBe('9999.50')
  expect(compactMoney(cell(10_000), 'CNY')).toBe('1.0万')
  expect(compactMoney(cell(71_200, 10_000), 'USD')).toBe('$1.0万')
  expect(compactMoney({ total: 7 } as DividendPeriod, 'USD')).toBe('¥7.00')
  expect(compactMoney({ has_dividend: true } as DividendPeriod, 'CNY')).toBe('--')
  expect([earliestYear('2018-06-01'), earliestYear(''), earliestYear('some day')]).toEqual([2018, 2020, 2020])
  expect(calendarCells({ months: [] }, 'quarter')).toBeUndefined()
  const [first] = calendarCells({ quarters: [{ ...cell(1), quarter: 2 } as DividendPeriod] }, 'quarter')!
  expect([first!.label, first!.note]).toEqual(['Q2', '4-6月'])
})

test('lists the dividends of a month by date, and their portfolios by amount', () => {
  const records = [
    { ex_date: '20260521', sub_holdings: [{ earned: 40 }, { earned: 60 }] },
    // The service may omit the portfolios.
    { ex_date: '20260506' },
  ]
  const earned = periodRecords({ records } as DividendPeriod).map(({ sub_holdings }) =>
    sub_holdings.map((share) => share.earned),
  )
  expect(earned).toEqual([[], [60, 40]])
})
