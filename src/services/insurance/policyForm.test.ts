import { expect, test } from 'vitest'
import type { InsurancePolicy } from '@/api/insurance'
import {
  buildPolicyPayload,
  emptyPolicy,
  planText,
  policyFormOf,
  validatePolicyForm,
  withCategory,
  withFrequency,
  withTerm,
  type PolicyForm,
} from './policyForm'

const form = (more: Partial<PolicyForm> = {}): PolicyForm => ({
  ...emptyPolicy(),
  name: '重疾险',
  payment_years: '20',
  ...more,
})

test.each([
  [{ name: ' ' }, '请输入保单名称'],
  [{ payment_years: '' }, '请填写缴费年限'],
  [{ payment_years: '0' }, '缴费年限需为 1-100'],
  [{ payment_years: '101' }, '缴费年限需为 1-100'],
  [{ payment_years: '二十' }, '缴费年限需为 1-100'],
  [{ payment_years: '100' }, undefined],
  [{ payment_years: '2.7' }, '缴费年限需为整数'],
  [{ paid_periods: '-1' }, '已缴期数不能为负'],
  [{ paid_periods: '1.5' }, '已缴期数需为整数'],
  [{ paid_periods: '21' }, '已缴期数不能超过 20 期'],
  [{ paid_periods: '240', premium_frequency: 'monthly' }, undefined],
  [{ premium_amount: '5千' }, '保费需为数字'],
  [{ face_amount: '50万' }, '保额需为数字'],
  [{ coverage_term_type: 'to_age', coverage_end_age: '121' }, '保障年龄需为 0-120'],
  [{ coverage_term_type: 'to_age' }, undefined],
  [{ category: 'savings', cash_value: '-1' }, '现金价值不能为负'],
] as [Partial<PolicyForm>, string | undefined][])('validates %o: %s', (more, expected) => {
  expect(validatePolicyForm(form(more))?.text).toBe(expected)
})

test('neither validates nor sends periods that result from payments', () => {
  const locked = form({ paid_periods: '99' })
  expect(validatePolicyForm(locked, true)).toBeUndefined()
  expect(buildPolicyPayload(locked, true)).not.toHaveProperty('paid_periods')
})

test('only a savings policy has a surrender value', () => {
  const savings = form({ category: 'savings', counts_in_total: true })
  expect(buildPolicyPayload(savings)).toMatchObject({
    cash_value: 0,
    cash_value_date: null,
    counts_in_total: true,
    payment_years: 20,
    insurer: null,
  })
  const pure = withCategory({ ...savings, cash_value: '9' }, 'consumption')
  expect(pure).toMatchObject({ cash_value: '', counts_in_total: false })
  for (const key of ['cash_value', 'cash_value_date', 'counts_in_total'])
    expect(buildPolicyPayload(pure)).not.toHaveProperty(key)
})

test('a single premium has one period, and other frequencies need a number of years again', () => {
  const single = withFrequency(form({ payment_years: '', next_payment_date: '2027-01-01' }), 'single', false)
  expect(single).toMatchObject({ payment_years: '1', paid_periods: '1', next_payment_date: '' })
  expect(withFrequency(single, 'yearly', false)).toMatchObject({ payment_years: '', paid_periods: '0' })
  expect(withFrequency({ ...single, paid_periods: '5' }, 'yearly', false).paid_periods).toBe('5')
  const paid = form({ premium_frequency: 'single', payment_years: '1', paid_periods: '1' })
  expect(withFrequency(paid, 'yearly', false).paid_periods).toBe('1')
  expect(withFrequency(form({ paid_periods: '0' }), 'single', true).paid_periods).toBe('0')
  const plans = (['single', 'yearly', 'quarterly', 'monthly'] as const).map((premium_frequency) =>
    planText(form({ premium_frequency })),
  )
  expect(plans).toEqual(['趸交只需 1 期', '年缴，共 20 期', '季缴，20 年共 80 期', '月缴，20 年共 240 期'])
  // A frequency that this version doesn't know.
  const newer = form({ premium_frequency: 'per_trip' as never, paid_periods: '30' })
  expect(planText(newer)).toBe('')
  expect(validatePolicyForm(newer)).toBeUndefined()
  for (const payment_years of ['', '0.5', '-5', '二十']) expect(planText(form({ payment_years }))).toBe('')
})

test('shows a stored policy unchanged, with its end date if it has no term', () => {
  const stored = { name: '车险', coverage_end_date: '2027-01-01', premium_amount: 4380, cash_value: null }
  const opened = policyFormOf(stored as InsurancePolicy)
  expect(opened).toMatchObject({ coverage_term_type: 'fixed', premium_amount: '4380.00', cash_value: '' })
  expect(withTerm(opened, 'lifetime').coverage_end_date).toBe('')
})
