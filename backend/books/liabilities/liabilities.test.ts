import { beforeEach, expect, test } from 'vitest'
import type { Account } from '../../accounts/account'
import { openTestAccount } from '../../accounts/testAccount'
import type { Body } from '../../input/body'
import { alignHolding } from '../assets/alignment'
import { createHolding } from '../assets/creation'
import { defaultDisplay } from '../display'
import { bookDueEntries } from '../dueEntries'
import { homeStats } from '../home/homeStats'
import { homeTrend } from '../home/homeTrend'
import { addPlan } from '../plans/plans'
import { changeEntry } from '../trades/editing'
import { transactionDetail } from '../trades/transactionRecord'
import {
  addLiability,
  changeLiability,
  changeMovement,
  correctDebt,
  debtOf,
  liabilityRecord,
  movementRecords,
  readRepayment,
  removeLiability,
  removeMovement,
  repay,
  settleDebt,
} from './liabilities'
import { balanceSheet, liabilitySummary } from './netWorth'
import { planOf, savePlan } from './repaymentPlans'

let today = '2026-01-10'
let account: Account

beforeEach(() => {
  today = '2026-01-10'
  account = openTestAccount(() => today)
})

const borrow = (more: Body = {}) =>
  addLiability(account, {
    name: '房贷',
    liability_type: 'mortgage',
    principal: '1000000',
    start_date: today,
    original_currency: 'CNY',
    repayment_day: null,
    advance_days: 1,
    ...more,
  })
const repayDebt = (id: string, more: Body) =>
  account.transaction(() => repay(account, id, readRepayment(account, { txn_date: today, ...more })))
const continueOn = (day: string) => {
  today = day
  bookDueEntries(account)
}
const addSavingsAccount = () => {
  const portfolio = {
    id: 'p',
    name: '家',
    description: '',
    color: '',
    avatar_icon: '',
    avatar_text: '',
  }
  account.put('portfolios', 'p', {
    ...portfolio,
    goal_amount: null,
    goal_currency: 'CNY',
    create_time: '',
    tags: [],
    xirr_enabled: false,
    settings: defaultDisplay,
  })
  return createHolding(account, {
    portfolio_id: 'p',
    is_custom: true,
    name: '活期',
    original_amount: 100_000,
  })
}

test("each instalment first pays the month's interest, and is taken from the payment account", () => {
  const payer = addSavingsAccount()
  const { id } = borrow({ annual_rate: '0.049' })
  const plan = { plan_mode: 'fixed', day_of_month: 10, monthly_amount: 5307.27, linked_asset_id: payer.id }
  savePlan(account, id, plan)
  continueOn('2026-02-09')
  expect(debtOf(account, id).owed).toBe(1_000_000)
  continueOn('2027-01-10')
  continueOn('2027-01-10')
  expect(Math.round(debtOf(account, id).owed)).toBe(984_978)
  expect(movementRecords(account, id)).toHaveLength(13)
  expect(movementRecords(account, id)[0]).toMatchObject({
    txn_date: '2027-01-10',
    linked_counterpart: { asset_id: payer.id, asset_name: '活期' },
  })
  expect(account.book.valuation(payer).value.own).toBeCloseTo(100_000 - 12 * 5307.27, 2)

  // Half a year later the payment account is empty: the payment is recorded with a note, but without a transfer.
  continueOn('2027-09-10')
  const [last] = movementRecords(account, id)
  expect(last).toMatchObject({ linked_counterpart: null, remark: '未能从关联资产扣款，请核对' })
  expect(account.book.valuation(payer).value.own).toBeGreaterThanOrEqual(0)
})

test("an instalment's interest is based on the debt at that time, also after a wrong correction was deleted", () => {
  const { id } = borrow({ annual_rate: '0.049' })
  savePlan(account, id, { plan_mode: 'fixed', day_of_month: 10, monthly_amount: 5307.27 })
  const wrong = correctDebt(account, id, { new_outstanding: 100_000 })!
  continueOn('2026-02-10')
  expect(movementRecords(account, id)[0]).toMatchObject({ interest_amount: 408.33 })
  removeMovement(account, wrong.id)
  expect(movementRecords(account, id)[0]).toMatchObject({
    interest_amount: 4083.33,
    outstanding_after: 998_776.06,
  })
})

test('the payment of an asset remains after its debt was deleted, and can then be corrected', () => {
  const payer = addSavingsAccount()
  const { id } = borrow()
  repayDebt(id, { amount: 5000, linked_asset_id: payer.id })
  const paid = account.book.entries(payer.id).find(({ type }) => type === 'sell')!
  expect(() => changeEntry(account, paid.id, { original_amount: 4000 })).toThrow('请在负债详情里修改')
  // The payment keeps its transaction.
  const [repaid] = movementRecords(account, id)
  changeMovement(account, repaid!.id, { amount: 6000, txn_date: today })
  expect(account.book.entry(paid.id)).toMatchObject({ original_amount: 6000 })
  changeMovement(account, repaid!.id, { amount: 5000, txn_date: today })
  changeLiability(account, id, { name: '老房贷', liability_type: 'mortgage' })
  removeLiability(account, id)
  expect(transactionDetail(account, account.book.entry(paid.id)!)).toMatchObject({
    remark: '老房贷还款',
    original_amount: 5000,
    linked_role: null,
    linked_counterpart: null,
  })
  changeEntry(account, paid.id, { original_amount: 4000 })
  expect(account.book.valuation(payer).value.own).toBe(96_000)
})

test('a repayment stays before a later calibration of its payment account when its remark is changed', () => {
  let hour = 9
  account.clock.now = () => new Date(`${today}T${String(hour).padStart(2, '0')}:00:00+08:00`)
  addSavingsAccount()
  const fund = { portfolio_id: 'p', system_asset_id: 'a-980501-otc', quantity: 10_000 }
  const payer = createHolding(account, fund)
  const { id } = borrow()
  hour = 10
  repayDebt(id, { amount: 1000, linked_asset_id: payer.id })
  hour = 11
  alignHolding(account, account.book.holding(payer.id)!, { quantity: 9500 })
  hour = 12
  changeMovement(account, movementRecords(account, id)[0]!.id, {
    amount: 1000,
    txn_date: today,
    remark: '一月',
  })
  expect(account.book.valuation(payer).quantity).toBe(9500)
})

test('if several plans use one payment account, the earliest due one is paid first', () => {
  const payer = addSavingsAccount()
  const { id } = borrow()
  const monthly = { linked_asset_id: payer.id, frequency: 'monthly' }
  savePlan(account, id, { ...monthly, plan_mode: 'fixed', day_of_month: 10, monthly_amount: 30_000 })
  const other = createHolding(account, {
    portfolio_id: 'p',
    is_custom: true,
    name: '定期',
    original_amount: 1,
  })
  addPlan(account, other.id, {
    ...monthly,
    type: 'deposit',
    amount: 30_000,
    start_date: today,
    day_of_month: 20,
  })
  continueOn('2026-12-31')
  const paid = movementRecords(account, id).filter(({ linked_counterpart }) => linked_counterpart)
  expect(paid.map(({ txn_date }) => txn_date)).toEqual(['2026-02-10'])
  expect(account.book.valuation(other).value.own).toBe(60_001)
})

test.each([
  ['1000', '0', [200, 400, 400, 1000]],
  ['4', '0.049', [4.02, 4]],
])('the last instalment of %s at a rate of %s pays the rest and ends the plan', (principal, rate, paid) => {
  const { id } = borrow({ principal, annual_rate: rate })
  savePlan(account, id, { plan_mode: 'fixed', day_of_month: 1, monthly_amount: 400 })
  continueOn('2026-12-31')
  expect(movementRecords(account, id).map(({ amount }) => amount)).toEqual(paid)
  expect(planOf(account, id)).toMatchObject({ status: 'completed' })
  expect(debtOf(account, id)).toMatchObject({ owed: 0, settled: true })
})

test('a plan whose due day is moved later in a paid month continues next month', () => {
  const { id } = borrow()
  const plan = { plan_mode: 'fixed', monthly_amount: 100 }
  savePlan(account, id, { ...plan, day_of_month: 15 })
  savePlan(account, id, { ...plan, day_of_month: 12 }, planOf(account, id))
  expect(planOf(account, id)).toMatchObject({ next_date: '2026-01-12' })
  continueOn('2026-01-13')
  savePlan(account, id, { ...plan, day_of_month: 20 }, planOf(account, id))
  expect(planOf(account, id)).toMatchObject({ next_date: '2026-02-20' })
})

test('a reopened debt continues its plan on the next due date, however it was settled', () => {
  const { id } = borrow({ principal: '1000' })
  savePlan(account, id, { plan_mode: 'fixed', day_of_month: 15, monthly_amount: 400 })
  continueOn('2026-03-15')
  expect([debtOf(account, id).settled, planOf(account, id)!.status]).toEqual([true, 'completed'])
  const settlements = [() => repayDebt(id, { amount: 200 }), () => settleDebt(account, id)]
  for (const [month, settleAgain] of [...settlements, undefined].entries()) {
    // Nothing was due in the half year in between.
    continueOn(`202${7 + month}-01-20`)
    removeMovement(account, movementRecords(account, id)[0]!.id)
    expect(debtOf(account, id)).toMatchObject({ owed: 200, settled: false })
    expect(planOf(account, id)).toMatchObject({ status: 'active', next_date: `202${7 + month}-02-15` })
    settleAgain?.()
    if (settleAgain)
      expect([debtOf(account, id).settled, planOf(account, id)!.status]).toEqual([true, 'completed'])
  }
  continueOn('2029-02-15')
  expect(movementRecords(account, id)[0]).toMatchObject({ txn_date: '2029-02-15', amount: 200 })
})

test('a plan must pay more than the interest, and unpaid interest after a higher rate is added to the debt', () => {
  const { id } = borrow({ principal: '120000', annual_rate: '0.06' })
  const plan = { plan_mode: 'fixed', day_of_month: 15, monthly_amount: 600 }
  expect(() => savePlan(account, id, plan)).toThrow('月还款金额须大于每月利息 600.00')
  const sufficient = { ...plan, monthly_amount: 700 }
  for (const day_of_month of [null, 29])
    expect(() => savePlan(account, id, { ...sufficient, day_of_month })).toThrow('还款日')
  savePlan(account, id, sufficient)
  account.put('liabilities', id, { ...account.get('liabilities', id)!, annual_rate: 0.12 })
  continueOn('2026-01-15')
  expect(debtOf(account, id).owed).toBe(120_500)
  const [paid] = movementRecords(account, id)
  changeMovement(account, paid!.id, { amount: 700, txn_date: today, remark: '利率上调' })
  expect(movementRecords(account, id)).toMatchObject([{ ...paid, remark: '利率上调' }, {}])
})

test('refuses to repay more than is owed, and reopens a settled debt if something is owed again', () => {
  const { id } = borrow({ principal: '1000', outstanding_amount: '500' })
  expect(() => repayDebt(id, { amount: 501 })).toThrow('归还的本金超过剩余应还')
  expect(() => repayDebt(id, { amount: 100, interest_amount: 101 })).toThrow('利息不能大于还款金额')
  repayDebt(id, { amount: 501, interest_amount: 1, txn_date: '2026-01-10' })
  expect(debtOf(account, id).owed).toBe(0)
  correctDebt(account, id, { new_outstanding: 300 })
  correctDebt(account, id, { new_outstanding: 200 })
  const [lowered] = movementRecords(account, id)
  changeMovement(account, lowered!.id, { amount: 50, txn_date: today })
  expect(debtOf(account, id).owed).toBe(250)
  correctDebt(account, id, { new_outstanding: 250, new_principal: 1200, remark: '银行对账' })
  expect(movementRecords(account, id)[0]).toMatchObject({ amount: 0, remark: '银行对账' })
  settleDebt(account, id)
  expect(liabilityRecord(account, account.get('liabilities', id)!)).toMatchObject({
    status: 'closed',
    outstanding_amount: 0,
  })
  expect(() => repayDebt(id, { amount: 1 })).toThrow('该负债已结清')
  removeMovement(account, movementRecords(account, id)[0]!.id)
  expect(liabilityRecord(account, account.get('liabilities', id)!)).toMatchObject({ status: 'active' })
})

test('deleting a correction also restores the principal', () => {
  const { id } = borrow({ principal: '1000' })
  const principal = () => account.get('liabilities', id)!.principal
  const first = correctDebt(account, id, { new_outstanding: 900, new_principal: 1100 })!
  const second = correctDebt(account, id, { new_outstanding: 950, new_principal: 1200 })!
  removeMovement(account, first.id)
  expect(principal()).toBe(1200)
  removeMovement(account, second.id)
  expect([principal(), debtOf(account, id).owed]).toEqual([1000, 1000])
})

test('a correction of only the principal is in the history and can be deleted, but not an empty one', () => {
  const { id } = borrow({ principal: '1000', outstanding_amount: '900' })
  const state = () => [
    liabilityRecord(account, account.get('liabilities', id)!),
    movementRecords(account, id),
  ]
  const before = state()
  expect(correctDebt(account, id, { new_outstanding: 900, new_principal: 1000 })).toBeUndefined()
  expect(state()).toEqual(before)
  const correction = correctDebt(account, id, { new_outstanding: 900, new_principal: 1200 })!
  const [entry] = movementRecords(account, id)
  expect(entry).toMatchObject({ amount: 0, outstanding_after: 900, principal: { from: 1000, to: 1200 } })
  changeMovement(account, correction.id, { amount: 0, txn_date: today, remark: '合同' })
  expect(movementRecords(account, id)[0]).toEqual({ ...entry, remark: '合同' })
  removeMovement(account, correction.id)
  expect(state()).toEqual(before)
})

test('a principal that was corrected without an entry remains when an earlier correction is deleted', () => {
  const { id } = borrow({ principal: '1000' })
  const first = correctDebt(account, id, { new_outstanding: 900, new_principal: 1100 })!
  account.put('liabilities', id, { ...account.get('liabilities', id)!, principal: 1200 })
  const last = correctDebt(account, id, { new_outstanding: 950, new_principal: 1300 })!
  const left = [first, last].map((correction) => {
    removeMovement(account, correction.id)
    return account.get('liabilities', id)!.principal
  })
  expect(left).toEqual([1300, 1200])
})

test('after several corrections of the principal, the last remaining one applies', () => {
  const { id } = borrow({ principal: '1000', outstanding_amount: '300' })
  const [first, back, last] = [400, 1000, 450].map((new_principal) =>
    correctDebt(account, id, { new_outstanding: 300, new_principal, remark: '对账' }),
  )
  const left = [back, last, first].map((correction) => {
    removeMovement(account, correction!.id)
    return account.get('liabilities', id)!.principal
  })
  expect(left).toEqual([450, 400, 1000])
})

test("converts debts in two currencies at the day's rate, on the home tab and in the balance sheet", () => {
  addSavingsAccount()
  borrow({ principal: '20000' })
  borrow({ name: 'Loan', principal: '1000', original_currency: 'USD', liability_type: 'other' })
  const sheet = balanceSheet(account)
  expect(sheet.total_liability).toBeGreaterThan(26_000)
  expect(sheet.total_assets - sheet.total_liability).toBeCloseTo(sheet.net_worth, 2)
  expect(homeStats(account)).toMatchObject({ net_worth: sheet.net_worth, debt_ratio: sheet.debt_ratio })
  expect(homeTrend(account, '1m').net_worth_series?.data.at(-1)).toBe(sheet.net_worth)
  expect(sheet.trends['365d']?.at(-1)).toMatchObject({ date: today, net_worth: sheet.net_worth })
  expect(liabilitySummary(account)).toMatchObject({
    total_outstanding: sheet.total_liability,
    active_count: 2,
  })
})

test('shows the next instalment of a debt in the display currency without converting it twice', () => {
  const key = 'display_main_currency'
  account.put('settings', key, { key, value: 'HKD' })
  const { id } = borrow({ original_currency: 'HKD' })
  savePlan(account, id, { plan_mode: 'fixed', day_of_month: 20, monthly_amount: 1234.56 })
  expect(liabilitySummary(account)).toMatchObject({ display_next_monthly_amount: 1234.56 })
})

test('shows debts in dollars in CNY if one of them was in CNY', () => {
  addSavingsAccount()
  borrow({ principal: '1000', original_currency: 'USD' })
  continueOn('2026-01-20')
  expect(balanceSheet(account)).toMatchObject({ liability_display_currency: 'USD' })
  const { id } = borrow({ principal: '20000', start_date: '2025-12-01' })
  continueOn('2026-01-30')
  settleDebt(account, id)
  const { liability_display_currency: currency, trends } = balanceSheet(account)
  expect(currency).toBe('CNY')
  const owedOn = (day: string) => trends['30d']?.find(({ date }) => date === day)?.liabilities
  expect(owedOn('2026-01-25')).toBeGreaterThan(26_000)
  // The other debt wasn't recorded yet.
  expect(owedOn('2026-01-15')).toBeLessThan(8000)
})
