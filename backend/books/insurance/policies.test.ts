import { beforeEach, expect, test } from 'vitest'
import type { PolicyPayload } from '../../../src/api/insurance'
import type { Account } from '../../accounts/account'
import { openAccounts } from '../../accounts/openAccounts'
import { openTestAccount } from '../../accounts/testAccount'
import { exchangeRate } from '../../market/currencies'
import { openStore } from '../../storage/store'
import { homeStats } from '../home/homeStats'
import { homeTrend } from '../home/homeTrend'
import { countMovedDueDays } from './dueDays'
import { insuranceSummary, policyList } from './overview'
import { addPayment, addPremiums, paymentRecords, removePayment } from './payments'
import { addPolicy, changePolicy, importPolicies, removePolicy, surrenderPolicy } from './policies'
import { requirePolicy } from './policyBook'
import { policyRecord } from './policyRecord'
import { addSubject, removeSubject, subjectRecords } from './subjects'

let today: string
let account: Account

beforeEach(() => {
  today = '2026-12-23'
  account = openTestAccount(() => today)
})

const createPolicy = (more: Partial<PolicyPayload> = {}) =>
  addPolicy(account, { name: '重疾险', premium_amount: 1000, payment_years: 20, ...more }).id
const policy = (id: string) => policyRecord(account, requirePolicy(account, id))
const payPremium = (id: string, flow_date: string, amount = 1000) =>
  addPayment(account, id, { flow_date, amount, direction: 'out', flow_type: 'premium' })

test.each([
  [{ premium_frequency: 'monthly', paid_periods: 3 }, [240, 3, 3000, 237, 237_000, 12_000]],
  [{ premium_frequency: 'semi_yearly', paid_periods: 40 }, [40, 40, 40_000, 0, 0, 0]],
  [{ premium_frequency: 'single', payment_years: 1 }, [1, 0, 0, 1, 1000, 0]],
  [{ payment_years: null, paid_periods: 2 }, [null, 2, 2000, null, null, 1000]],
  [{ premium_amount: null, paid_periods: 2 }, [20, 2, null, 18, null, 0]],
] as [Partial<PolicyPayload>, unknown[]][])('%o is paid in periods', (more, expected) => {
  const found = policy(createPolicy(more))
  const { total_periods, paid_periods, total_paid, remaining_periods, remaining_amount } = found
  const { annual_premium } = insuranceSummary(account)
  expect([
    ...[total_periods, paid_periods, total_paid, remaining_periods, remaining_amount],
    annual_premium,
  ]).toEqual(expected)
})

test('a premium changes the due date, and deleting it restores exactly that', () => {
  const id = createPolicy({ next_payment_date: '2026-12-30', paid_periods: 8 })
  expect(insuranceSummary(account).due_items).toMatchObject([{ policy_id: id, days_left: 7, amount: 1000 }])
  payPremium(id, '2026-12-20')
  expect(policy(id)).toMatchObject({ next_payment_date: '2027-12-30', paid_periods: 1, total_paid: 1000 })
  // Premiums of earlier years, recorded later, don't change the next due date.
  addPremiums(account, id, {
    items: [
      { flow_date: '2025-12-30', amount: '950.00' },
      { flow_date: '2024-12-30', amount: '950.00' },
    ],
  })
  expect(policy(id)).toMatchObject({ next_payment_date: '2027-12-30', paid_periods: 3, total_paid: 2900 })

  const [newest, ...earlier] = paymentRecords(account, id)
  removePayment(account, earlier[0]!.id)
  expect(policy(id).next_payment_date).toBe('2027-12-30')
  removePayment(account, newest!.id)
  expect(policy(id).next_payment_date).toBe('2026-12-30')
  removePayment(account, earlier[1]!.id)
  expect(policy(id)).toMatchObject({ paid_periods: 8, total_paid: 8000 })

  payPremium(id, '2026-12-22')
  changePolicy(account, id, { next_payment_date: '2027-06-01' })
  removePayment(account, paymentRecords(account, id)[0]!.id)
  expect(policy(id).next_payment_date).toBe('2027-06-01')
})

test('of a duplicate premium either can be deleted, and the other one still counts', () => {
  const id = createPolicy({ next_payment_date: '2026-12-30' })
  payPremium(id, '2026-12-20')
  payPremium(id, '2026-12-20')
  const [second, first] = paymentRecords(account, id)
  removePayment(account, first!.id)
  expect(policy(id)).toMatchObject({ next_payment_date: '2027-12-30', paid_periods: 1 })
  removePayment(account, second!.id)
  expect(policy(id).next_payment_date).toBe('2026-12-30')
})

test('after adding and deleting premiums in any order, counts the due date from the one that the user typed', () => {
  const monthly = { premium_frequency: 'monthly', next_payment_date: '2026-08-31' } as const
  const id = createPolicy(monthly)
  const nextPaymentDate = () => policy(id).next_payment_date
  const days = ['2026-08-31', '2026-09-30', '2026-10-31', '2026-11-30'].map((day) => {
    payPremium(id, day)
    return nextPaymentDate()
  })
  expect(days).toEqual(['2026-09-30', '2026-10-31', '2026-11-30', '2026-12-31'])
  // After short months, the due day is the original one again, in whatever order payments are deleted.
  const left = [2, 0, 1, 0].map((index) => {
    removePayment(account, paymentRecords(account, id)[index]!.id)
    return nextPaymentDate()
  })
  expect(left).toEqual(['2026-11-30', '2026-10-31', '2026-09-30', '2026-08-31'])

  // Two premiums paid in advance move the due date by two years.
  const yearly = createPolicy({ next_payment_date: '2026-12-30' })
  for (const amount of [1000, 1001, 1002]) payPremium(yearly, today, amount)
  expect(policy(yearly).next_payment_date).toBe('2029-12-30')
  changePolicy(account, yearly, { premium_frequency: 'monthly' })
  expect(policy(yearly).next_payment_date).toBe('2029-12-30')
})

test('an expired policy keeps its due date in case it is continued', () => {
  const id = createPolicy({ coverage_end_date: '2026-12-22', next_payment_date: '2027-01-05' })
  expect(policy(id)).toMatchObject({ is_expired: true, next_payment_date: null })
  changePolicy(account, id, { name: '医疗险', next_payment_date: null })
  changePolicy(account, id, { coverage_end_date: '2027-12-22' })
  expect(policy(id).next_payment_date).toBe('2027-01-05')
})

test('continues due dates that premiums changed in an earlier version from their original day', () => {
  const store = openStore(':memory:')
  const clock = { now: () => new Date(), today: () => today }
  const accountOf = openAccounts(store, clock)
  account = accountOf('me')
  const id = createPolicy({ next_payment_date: '2028-02-28' })
  const typedSince = createPolicy({ next_payment_date: '2027-06-01' })
  const paid = (payment: string, policy_id: string, moved: object | null) => {
    const flow = { flow_date: '2026-12-20', amount: 1000, direction: 'out', flow_type: 'premium', remark: '' }
    store.put('policy_payments', 'me', payment, { id: payment, policy_id, ...flow, moved })
  }
  paid('first', id, { from: '2026-02-28', to: '2027-02-28' })
  paid('earlier', id, null)
  paid('second', id, { from: '2027-02-28', to: '2028-02-28' })
  paid('other', typedSince, { from: '2025-12-30', to: '2026-12-30' })
  for (let start = 0; start < 2; start++) countMovedDueDays({ store, accountOf })
  expect([policy(id), policy(typedSince)].map((each) => each.next_payment_date)).toEqual([
    '2028-02-28',
    '2027-06-01',
  ])
  for (const payment of ['first', 'earlier', 'other']) removePayment(account, payment)
  expect(policy(id).next_payment_date).toBe('2027-02-28')
  expect(policy(typedSince).next_payment_date).toBe('2027-06-01')
})

test('an overdue premium is shown until it is paid, and after the last one nothing is due', () => {
  const monthly = { premium_frequency: 'monthly', payment_years: 1, effective_date: '2025-12-31' } as const
  const id = createPolicy({ ...monthly, next_payment_date: '2026-09-30' })
  today = '2026-12-31'
  const dues = ['2026-10-31', '2026-11-30', '2026-12-31'].map((due) => {
    payPremium(id, today)
    expect(insuranceSummary(account).due_items[0]?.due_date).toBe(due)
    return policy(id).days_to_payment
  })
  expect(dues).toEqual([-61, -31, 0])
  addPremiums(account, id, { items: Array(9).fill({ flow_date: '2026-01-31', amount: '1000.00' }) })
  expect(policy(id)).toMatchObject({ is_paid_off: true, next_payment_date: null, remaining_amount: 0 })
  expect(insuranceSummary(account)).toMatchObject({ due_items: [], annual_premium: 0 })
  expect(() => payPremium(id, today)).toThrow('已缴期数不能超过 12 期')
  expect(() => createPolicy({ paid_periods: 21 })).toThrow('已缴期数不能超过 20 期')
  const single = { premium_frequency: 'single', payment_years: 1 }
  expect(() => changePolicy(account, id, single)).toThrow('已缴期数不能超过 1 期，可先修改缴费方式')
  expect(() => payPremium(id, '2027-01-01')).toThrow('日期不能晚于今天')
})

test('the surrender value counts in the total while the user includes it and the policy is active', () => {
  const savings = { category: 'savings', currency: 'USD', cash_value: 500, counts_in_total: true } as const
  const id = createPolicy({ ...savings, cash_value_date: '2026-12-01' })
  const value = Math.round(500 * exchangeRate('USD', today) * 100) / 100
  const expectTotal = (total: number) => {
    const { totalAssets, distribution, currencySummaries } = homeStats(account)
    const distributed = [...distribution!, { value: 0 }].reduce((sum, slice) => sum + slice.value, 0)
    const listed = currencySummaries!.reduce((sum, { amount }) => sum + amount, 0)
    expect([totalAssets, distributed, listed]).toEqual([total, total, total])
  }
  expectTotal(value)
  expect(homeStats(account).distribution).toMatchObject([{}, { name: '保单现金价值', percent: 1 }])
  changePolicy(account, id, { counts_in_total: false })
  expectTotal(0)
  expect(policy(id)).toMatchObject({ cash_value: 500, cash_value_date: '2026-12-01', premium_amount: 1000 })
  changePolicy(account, id, { counts_in_total: true })

  today = '2026-12-25'
  changePolicy(account, id, { cash_value: 800, cash_value_date: '2026-12-25' })
  today = '2026-12-26'
  surrenderPolicy(account, id)
  expectTotal(0)
  const rate = (day: string) => exchangeRate('USD', day)
  const trend = homeTrend(account, '7d').series![0]!.data.map((amount) => Math.round(amount!))
  const expected = [500 * rate('2026-12-23'), 500 * rate('2026-12-24'), 800 * rate('2026-12-25'), 0]
  expect(trend).toEqual(expected.map(Math.round))

  const pure = createPolicy(savings)
  changePolicy(account, pure, { category: 'consumption' })
  expect(policy(pure)).toMatchObject({ cash_value: null, cash_value_date: null, counts_in_total: false })
  const ending = createPolicy({ ...savings, coverage_term_type: 'fixed', coverage_end_date: today })
  expect(homeStats(account).totalAssets).toBeGreaterThan(0)
  today = '2026-12-27'
  expectTotal(0)
  expect(policy(ending)).toMatchObject({ is_expired: true, counts_in_total: false })
})

test('groups policies by insured person, most urgent first, and lists expired ones separately', () => {
  const [me, child] = ['我', '女儿'].map((name) => addSubject(account, { name, subject_type: 'person' }).id)
  createPolicy({ name: '意外险', policy_type: 'accident', subject_ids: [me!, child!] })
  createPolicy({ name: '医疗险', next_payment_date: '2027-01-02', subject_ids: [me!] })
  createPolicy({ name: '旅行险', coverage_end_date: '2026-12-22' })
  const given = createPolicy({ name: '年金险', currency: 'HKD' })
  const groupTexts = (view: 'all' | 'by_subject' | 'by_type', withExpired = false) =>
    policyList(account, view, withExpired).groups.map(
      ({ name, policies }) => `${name}: ${policies.map((each) => each.name).join(' ')}`,
    )
  expect(groupTexts('by_subject')).toEqual(['我: 医疗险 意外险', '女儿: 意外险', '未指定被保人: 年金险'])
  expect(groupTexts('by_type')).toEqual(['意外: 意外险', '未填险种: 医疗险 年金险'])
  surrenderPolicy(account, given)
  expect(groupTexts('all')).toEqual(['全部: 医疗险 意外险'])
  expect(groupTexts('all', true)).toEqual(['全部: 医疗险 意外险 旅行险 年金险'])
  expect(policyList(account, 'all', false).expired_count).toBe(2)

  expect(subjectRecords(account)).toMatchObject([{ name: '女儿', policy_count: 1 }, { policy_count: 2 }])
  removeSubject(account, me!)
  expect(groupTexts('by_subject')).toEqual(['女儿: 意外险', '未指定被保人: 医疗险'])
})

test('imports the other policies if one is refused, and deleting an imported one removes everything', () => {
  const stored = importPolicies(account, {
    items: [{ name: '重疾险', source: 'ocr' }, { name: ' ' }, { name: '车险', currency: 'EUR' }],
  })
  expect(stored).toMatchObject([{ name: '重疾险', source: 'ocr' }])
  const id = stored[0]!.id
  payPremium(id, today)
  removePolicy(account, id)
  expect([account.count('policies'), account.count('policy_payments')]).toEqual([0, 0])
})
