import { expect, test } from 'vitest'
import type { BalanceSheet, Liability, LiabilityTransaction, NetWorthPoint } from '@/api/liabilities'
import { balanceFigures, spreadPoints, structureRows } from './balanceSheet'
import { convertedDebt, debtTotals, dueRepaymentDate, pickLastRepayment } from './liabilities'
import { emptyLiability, formOf, repaymentProblem, toChanges, toNewLiability } from './liabilityForms'

const debt = (more: Partial<Liability> = {}): Liability => ({
  id: 'l',
  name: '房贷',
  liability_type: 'mortgage',
  status: 'active',
  principal: 1000,
  outstanding_amount: 500,
  original_currency: 'CNY',
  cny_amount: 500,
  display_currency: 'CNY',
  display_outstanding_amount: 500,
  start_date: '2025-01-01',
  advance_days: 1,
  portfolio_id: 'p',
  ...more,
})
const repayment = (txn_date: string, create_time = '', amount = 10): LiabilityTransaction => ({
  id: txn_date + create_time,
  txn_type: 'repayment',
  amount,
  original_currency: 'CNY',
  outstanding_after: 0,
  txn_date,
  create_time,
  linked_counterpart: null,
})

test.each([
  // Due day, last payment, today, suggested date
  [15, '2026-02-15', '2026-03-14', '2026-03-14'],
  [15, '2026-02-15', '2026-03-15', '2026-03-15'],
  [15, '2026-02-15', '2026-03-20', '2026-03-15'],
  [15, '2026-03-13', '2026-03-20', '2026-03-20'],
  [31, '2026-01-31', '2026-02-28', '2026-02-28'],
  [31, '2025-11-30', '2026-01-10', '2025-12-31'],
  [null, '2026-01-31', '2026-03-05', '2026-02-28'],
  [null, undefined, '2026-03-05', '2026-03-05'],
])('due on the %s., last paid on %s: on %s suggests %s', (repayment_day, paid, today, proposed) => {
  const last = pickLastRepayment(paid ? [repayment(paid)] : [])
  expect(dueRepaymentDate({ repayment_day }, last, today)).toBe(proposed)
})

test('of several payments on a day, the last recorded one is the latest', () => {
  const list = [
    repayment('2026-01-02', 'a', 1),
    repayment('2026-01-02', 'b', 2),
    repayment('2026-01-01', 'c', 3),
  ]
  expect(pickLastRepayment(list)).toMatchObject({ amount: 2 })
})

test('converts debts in several currencies before adding them', () => {
  const dollars = debt({
    original_currency: 'USD',
    principal: 1000,
    outstanding_amount: 1000,
    cny_amount: 7000,
  })
  const settled = debt({ status: 'closed', outstanding_amount: 0, cny_amount: 0 })
  expect(debtTotals([debt(), dollars, settled])).toEqual({
    currency: 'CNY',
    total: 7500,
    cny: 7500,
    repaidPercent: '6.3',
  })
  expect(convertedDebt(dollars)).toEqual({ amount: 7000, currency: 'CNY' })
  expect(convertedDebt(debt())).toBeUndefined()
})

test('sends cleared fields of an existing debt, and omits them for a new one', () => {
  const before = debt({ annual_rate: 0.0385, end_date: '2040-01-01', description: '旧' })
  const form = { ...formOf(before), rate: '', end: '', remark: ' ' }
  expect(formOf(before).rate).toBe('3.85')
  expect(toChanges(form)).toMatchObject({ annual_rate: null, end_date: null, description: '' })
  const added = {
    ...emptyLiability('2026-03-01'),
    name: ' 车贷 ',
    principal: '1000',
    owed: '1000.00',
    rate: '4.9',
  }
  expect(toNewLiability(added)).toEqual({
    name: '车贷',
    liability_type: 'mortgage',
    repayment_day: null,
    advance_days: 1,
    principal: '1000',
    start_date: '2026-03-01',
    original_currency: 'CNY',
    exchange_rate: 1,
    annual_rate: '0.049',
  })
})

test.each([
  ['1,200', '', '请输入有效还款金额'],
  ['100', '5万', '请输入有效的利息'],
  ['100', '101', '利息不能大于还款金额'],
  ['501', '', '归还的本金超过剩余应还'],
  ['501', '1', undefined],
])('a payment of %s with %s of interest: %s', (amount, interest, text) => {
  const form = { amount, interest, date: '2026-03-01', remark: '', assetId: '' }
  expect(repaymentProblem(form, 500)?.text).toBe(text)
})

const sheet: BalanceSheet = {
  total_assets: 100,
  total_liability: 150,
  net_worth: -50,
  debt_ratio: null,
  trends: {},
  display_currency: 'CNY',
  liability_display_currency: 'USD',
  liability_structure: [
    { type: 'other', cny_amount: 75, original_currency: 'USD', original_amount: 10, display_amount: null },
  ],
}

test('shows each amount of the balance sheet in its own currency', () => {
  expect(balanceFigures(sheet)).toMatchObject({ net: { text: '-¥50.00', isNegative: true }, ratio: '--' })
  expect(structureRows(sheet)).toEqual([{ type: 'other', amount: '$10.00', share: '50.0' }])
  const inDollars = { ...sheet, display_currency: 'USD', display_total_assets: 14 }
  expect(balanceFigures(inDollars).assets.text).toBe('$14.00')
})

test('lists ten rows of the trend across the whole range, newest first', () => {
  const points = Array.from({ length: 60 }, (_, day) => ({ date: String(day) }) as NetWorthPoint)
  const dates = spreadPoints(points).map(({ date }) => Number(date))
  expect(dates).toHaveLength(10)
  expect([dates[0], dates[9]]).toEqual([59, 0])
  expect(spreadPoints(points.slice(0, 2)).map(({ date }) => date)).toEqual(['1', '0'])
})
