import { expect, test } from 'vitest'
import type { CashEntry, CashEntryYear } from '@/api/cash'
import {
  candidateGroups,
  deletionText,
  entryRow,
  flowsText,
  sumFlows,
  timeText,
  yearsWithin,
} from './cashEntries'

const plain = (text: string) => text
const entry = (of: Partial<CashEntry>): CashEntry => ({
  id: 'e',
  currency: 'CNY',
  direction: 'in',
  amount: 100,
  entry_date: '2024-05-03',
  ...of,
})

test.each([
  [{ transaction_type: 'buy', asset_name: '红利', direction: 'out' }, '买 红利 05-03 · 买入扣款 −100'],
  [{ transaction_type: 'sell', asset_name: '红利' }, '卖 红利 05-03 · 卖出到账 +100'],
  [{ transaction_type: 'dividend', asset_name: '红利' }, '红 红利 05-03 · 现金分红 +100'],
  [{ entry_type: 'deposit', remark: '工资' }, '存 存入 05-03 · 存入 · 工资 +100'],
  [{ entry_type: 'withdraw', direction: 'out', amount: 99.5 }, '取 取出 05-03 · 取出 −99.50'],
  [{ entry_type: 'adjust', amount: 1234 }, '调 余额调整 05-03 · 余额调整 +1,234'],
  [
    { transaction_type: 'sell', entry_date: '2024-05-04' },
    '卖 资金流入 05-04 · 卖出到账 · 尚未计入余额 +100',
  ],
  [{ direction: 'out' }, '出 资金流出 05-03 · 资金流出 −100'],
] as const)('shows a row for %o', (of, message) => {
  const { glyph, title, notes, amount } = entryRow(entry(of), plain, '2024-05-03')
  expect([glyph, title, notes.join(' · '), amount].join(' ')).toBe(message)
})

test.each([
  [99.5, 150_000, '进99.50 · 出15万'],
  [12_345, 0, '进1.23万 · 出0.00'],
  [230_000_000, -10_000, '进2.3亿 · 出1万'],
])('shows flows of %d and %d', (received, spent, message) => {
  expect(flowsText(received, spent, plain)).toBe(message)
})

test('says before a deletion what remains', () => {
  const account = { currency: 'USD', balance: 50 }
  expect(deletionText(entry({ entry_type: 'deposit' }), account)).toBe(
    '删除这笔存入 $100.00？\n\n删除后该账户余额将变为 $-50.00。\n此操作不可恢复。\n（余额会变成负数）',
  )
  const withdrawal = entry({ direction: 'out', entry_type: 'withdraw' })
  expect(deletionText(withdrawal, { ...account, balance: -100 })).toContain('变为 $0.00。')
})

test('filters months and their totals by time', () => {
  const month = (name: string, in_total: number) => ({ month: name, in_total, out_total: 1, count: 1 })
  const year = (name: string, months: CashEntryYear['months']) => ({
    year: name,
    in_total: 0,
    out_total: 0,
    count: 0,
    months,
  })
  const years = [
    year('2025', [month('2025-01', 0.1)]),
    year('2024', [month('2024-06', 0.1), month('2024-05', 0.2)]),
  ]
  const within = (time: string) => sumFlows(yearsWithin(years, time))
  expect(['', '2024', '2024-05', '2023'].map((time) => [timeText(time), within(time)])).toEqual([
    ['全部时间', { in_total: 0.4, out_total: 3, count: 3 }],
    ['2024年', { in_total: 0.3, out_total: 2, count: 2 }],
    ['2024年5月', { in_total: 0.2, out_total: 1, count: 1 }],
    ['2023年', { in_total: 0, out_total: 0, count: 0 }],
  ])
})

test('lists holdings by portfolio, those without one last', () => {
  const one = (name: string, portfolio_name: string, code = '') => ({
    id: name,
    name,
    code,
    currency: 'CNY',
    portfolio_name,
    is_cash_like: false,
  })
  const all = [one('现金', ''), one('红利', '养老', '980101'), one('LKSP', '海外')]
  const found = (search: string) =>
    candidateGroups(all, search).map(({ name, items }) => `${name} ${items.length}`)
  expect(found('')).toEqual(['海外 1', '养老 1', '未分组 1'])
  expect([found(' lk '), found('9801'), found('没有')]).toEqual([['海外 1'], ['养老 1'], []])
})
