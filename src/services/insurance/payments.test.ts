import { expect, test } from 'vitest'
import type { InsurancePolicy, PolicyCashFlow, PremiumFrequency } from '@/api/insurance'
import {
  appendBackfillRow,
  areComplete,
  cashFlowProblem,
  emptyCashFlow,
  newCashFlowRow,
  findSamePayments,
  periodsNotice,
  repeatedDate,
  toCashFlow,
  toPremiums,
} from './payments'

test.each([
  ['yearly', '2024-02-29', '2023-02-28'],
  ['quarterly', '2024-01-15', '2023-10-15'],
  ['semi_yearly', '2024-03-31', '2023-09-30'],
  ['monthly', '2024-03-31', '2024-02-29'],
  ['monthly', '2024-02-29', '2024-01-29'],
  ['monthly', '2024-01-29', '2023-12-29'],
  ['single', '2024-01-15', '2023-01-15'],
] as [PremiumFrequency, string, string][])(
  'the %s premium before that of %s was due on %s',
  (premium_frequency, flow_date, expected) => {
    const rows = [{ flow_date, amount: '900.00' }]
    const longer = appendBackfillRow(rows, { premium_frequency, premium_amount: 1000 })
    expect(longer).toEqual([...rows, { flow_date: expected, amount: '900.00' }])
    expect(rows).toHaveLength(1)
  },
)

test("a new row contains the premium, and today's date until the last row has one", () => {
  const policy = { premium_amount: 1000 }
  const first = newCashFlowRow(policy)
  expect(first).toEqual({ flow_date: '', amount: '1000.00' })
  expect(appendBackfillRow([{ ...first, amount: '' }], policy, '2026-12-23')[1]).toEqual({
    flow_date: '2026-12-23',
    amount: '1000.00',
  })
  expect(appendBackfillRow([], { premium_amount: 0 })).toEqual([{ flow_date: '', amount: '' }])
})

test('past premiums must be complete, with one per day unless confirmed', () => {
  const on = (...dates: string[]) => dates.map((flow_date) => ({ flow_date, amount: '1,000' }))
  expect(areComplete(on('a', 'b'))).toBe(true)
  expect([areComplete([]), areComplete(on('a', '')), areComplete([{ flow_date: 'a', amount: '0' }])]).toEqual(
    [false, false, false],
  )
  expect([repeatedDate(on('A', 'B')), repeatedDate(on('A', 'B', 'B', 'A'))]).toEqual([undefined, 'B'])
  expect(toPremiums(on('A'))).toEqual([{ flow_date: 'A', amount: '1000.00' }])
})

test.each([
  ['is near one on record', '2026-12-23', 'yearly', '2027-12-30', ['2026-12-20']],
  ['is that of another year', '2025-12-23', 'yearly', '2027-12-30', []],
  ['pays one that is still due', '2026-12-23', 'yearly', '2026-12-30', []],
  ['is on record on that day', '2026-12-20', 'yearly', '2026-12-30', ['2026-12-20']],
  ['is that of another month', '2026-11-20', 'monthly', '2027-01-20', []],
  ['comes after the last one', '2026-12-23', 'monthly', null, ['2026-12-20']],
] as const)('detects whether a premium %s', (_, day, premium_frequency, next_payment_date, expected) => {
  const out = { direction: 'out', flow_type: 'premium' }
  const known = [
    ...['2026-12-20', '2024-12-20'].map((flow_date) => ({ ...out, flow_date })),
    { flow_date: '2026-12-23', direction: 'in', flow_type: 'dividend' },
  ]
  const policy = { premium_frequency, next_payment_date } as InsurancePolicy
  expect(findSamePayments([day], policy, known as PolicyCashFlow[])).toEqual(expected)
})

test("a payment starts with today's premium, and omits an empty remark", () => {
  const form = emptyCashFlow({ premium_amount: 0 }, '2026-12-23')
  expect(form).toMatchObject({ amount: '0.00', direction: 'out', type: 'premium' })
  expect([cashFlowProblem(form)?.text, cashFlowProblem({ ...form, date: '' })?.text]).toEqual([
    ...['请输入有效的金额', '请选择日期'],
  ])
  expect(toCashFlow({ ...form, amount: '1,234.5', remark: ' ' })).toEqual({
    flow_date: '2026-12-23',
    flow_type: 'premium',
    direction: 'out',
    amount: 1234.5,
  })
})

test('says that recorded premiums replace a typed number', () => {
  const policy = (premium_flow_count: number, paid_periods: number) =>
    ({ premium_flow_count, paid_periods }) as InsurancePolicy
  expect(periodsNotice(policy(0, 8), policy(1, 1))).toMatch(/手填的是 8 期.*当前 1 期/)
  expect(periodsNotice(policy(2, 2), policy(3, 3))).toBeUndefined()
  expect(periodsNotice(policy(0, 8), policy(0, 8))).toBeUndefined()
})
