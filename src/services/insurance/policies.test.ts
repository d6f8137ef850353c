import { expect, test } from 'vitest'
import type { InsurancePolicy, PolicyDueItem } from '@/api/insurance'
import {
  inclusionText,
  countPolicyFilledFields,
  coveragePeriod,
  coverageText,
  dueText,
  isOneYearTerm,
  paidPercent,
  paymentHint,
  paymentYearsText,
  periodsText,
  policyMoney,
  policyOutlook,
  premiumText,
  remainingText,
  statusTags,
  subjectNames,
  valuationCaption,
} from './policies'

const policy = (more: Partial<InsurancePolicy>) =>
  ({
    premium_frequency: 'yearly',
    currency: 'CNY',
    status: 'active',
    paid_periods: 3,
    payment_years: 20,
    total_periods: 20,
    premium_amount: 1000,
    ...more,
  }) as InsurancePolicy

test.each([
  ['2026-01-01', '2027-03-15', true],
  ['2026-01-01T08:00:00', '2027-03-16', false],
  ['2026-01-01', '2026-01-01', true],
  ['2026-01-02', '2026-01-01', false],
  ['', '2026-01-01', false],
])('whether a policy from %s to %s lasts a year: %s', (effective_date, coverage_end_date, expected) => {
  const term = { coverage_term_type: 'fixed', effective_date, coverage_end_date } as const
  expect(isOneYearTerm(term)).toBe(expected)
  expect(isOneYearTerm({ ...term, coverage_term_type: 'lifetime' })).toBe(false)
})

test.each([
  [{ coverage_term_type: 'lifetime', effective_date: '2026-01-01' }, '2026-01-01 起 · 保终身'],
  [{ effective_date: '2026-01-01', coverage_end_date: '2026-12-31' }, '2026-01-01 至 2026-12-31'],
  [{ coverage_end_date: '2026-12-31' }, '至 2026-12-31', '保至 2026.12.31'],
  [{ coverage_end_age: 70 }, '保障至 70 周岁', '保至 70 周岁'],
  [{ effective_date: '2026-01-01' }, '2026-01-01 起'],
  [{}, '', '未填'],
] as [Partial<InsurancePolicy>, string, string?][])('shows the cover of %o: %s', (term, listed, own) => {
  expect(coverageText(term)).toBe(listed)
  expect(coveragePeriod(term)).toBe(own ?? listed.replaceAll(/(?<=\d)-/g, '.'))
})

test('shows amounts in the currency of their policy', () => {
  expect(premiumText(policy({}))).toBe('¥1,000.00')
  expect(premiumText(policy({ premium_frequency: 'single', currency: 'USD' }))).toBe('$1,000.00趸缴')
  expect(premiumText(policy({ premium_frequency: 'monthly', currency: 'HKD' }))).toBe('HK$1,000.00/月')
  expect(premiumText(policy({ premium_amount: null }))).toBe('—')
  expect(remainingText(policy({ remaining_amount: 17_000, remaining_periods: 17 }))).toBe(
    '¥17,000.00（17 期）',
  )
  expect([1234.5, -1, undefined].map((amount) => policyMoney(amount, 'USD'))).toEqual([
    ...['USD 1,234.50', 'USD -1.00', 'USD 0.00'],
  ])
  expect([policyMoney(1, 'HKD'), policyMoney(1, 'EUR'), policyMoney(1, '')]).toEqual([
    ...['HK$1.00', 'EUR 1.00', '¥1.00'],
  ])
})

test.each([
  [{}, '3/20 期', 15, '20 年'],
  [{ total_periods: 240, premium_frequency: 'monthly' }, '3/240 期', 1, '20 年'],
  [{ total_periods: null, paid_periods: 25 }, '25/20 期', 100, '20 年'],
  [{ total_periods: null, payment_years: null }, '3 期', 0, '—'],
  [
    {
      total_periods: null,
      payment_years: null,
      coverage_term_type: 'fixed',
      effective_date: '2026-01-01',
      coverage_end_date: '2026-12-31',
    },
    ...['1 年期', 0, '1 年期'],
  ],
  [{ premium_frequency: 'single', total_periods: 1, payment_years: 1 }, '3/1 期', 100, '1 年（趸缴）'],
] as [Partial<InsurancePolicy>, string, number, string][])(
  'shows for %o that %s is paid',
  (more, periods, percent, years) => {
    const shown = policy(more)
    expect([periodsText(shown), paidPercent(shown), paymentYearsText(shown)]).toEqual([
      ...[periods, percent, years],
    ])
  },
)

test.each([
  [{ next_payment_date: '2027-01-01', days_to_payment: 31 }, ['下次缴费', ''], ['31 天后', false]],
  [{ next_payment_date: '2027-01-01', days_to_payment: 30 }, ['下次缴费', '30 天后'], ['30 天后', true]],
  [{ next_payment_date: '2027-01-01', days_to_payment: 0 }, ['下次缴费', '今天'], ['就是今天', true]],
  [
    { next_payment_date: '2027-01-01', days_to_payment: -3 },
    ['下次缴费', '已过 3 天'],
    ['已过缴费日，请核对缴费记录', true],
  ],
  [
    { is_soon_expiring: true, days_to_expiry: 5, next_payment_date: '2027-01-01', days_to_payment: 9 },
    ['', '5 天后到期，需重新投保'],
    ['9 天后', true],
  ],
  [{ is_paid_off: true }, ['保费已缴清', ''], ['保费已缴清，无需再缴', false]],
  [{ is_expired: true }, ['已过期', ''], ['保障已过期，不再提醒缴费', false]],
  [{ status: 'surrendered', is_expired: true }, ['已退保', ''], ['已退保，不再提醒缴费', false]],
  [{}, ['', ''], ['', false]],
] as [Partial<InsurancePolicy>, string[], [string, boolean]][])(
  'shows what to do for %o',
  (more, outlook, hint) => {
    const { text = '', urgent = '' } = policyOutlook(policy(more))
    expect([text, urgent]).toEqual(outlook)
    expect(Object.values(paymentHint(policy(more)))).toEqual(hint)
  },
)

test('shows the status of a policy', () => {
  const tags = (more: Partial<InsurancePolicy>) => statusTags(policy(more)).map(({ text }) => text)
  expect(tags({})).toEqual(['保障中', '缴费中 3/20 期'])
  expect(tags({ is_soon_expiring: true, days_to_expiry: 0, is_paid_off: true })).toEqual([
    ...['保障中', '今天到期', '已缴清'],
  ])
  expect(tags({ total_periods: null, payment_years: null, paid_periods: 0 })).toEqual(['保障中'])
  expect(tags({ status: 'surrendered', is_expired: true })).toEqual(['已退保'])
  expect(inclusionText(policy({ cash_value: 9, is_expired: true }))).toBe('保障已结束，不再计入总资产')
  const due = (due_kind: 'coverage' | 'payment', days_left: number) =>
    dueText({ due_kind, days_left } as PolicyDueItem)
  expect([due('payment', 0), due('payment', 7), due('payment', -2), due('coverage', 0)]).toEqual([
    ...['今天缴费', '7 天后缴费', '已过缴费日 2 天', '今天到期'],
  ])
})

test('formats short texts', () => {
  expect([['甲'], ['甲', '乙'], ['甲', '乙', '丙']].map(subjectNames)).toEqual(['甲', '甲、乙', '甲等 3 人'])
  const captions = ['2026-12-20', '2026-12-23', '2027-01-01', '', '待定'].map((date) =>
    valuationCaption(date, '2026-12-23'),
  )
  expect(captions).toEqual([
    ...['估值日 2026.12.20 · 距今 3 天', '估值日 2026.12.23 · 今天', '估值日 2027.01.01 · 今天'],
    ...['估值日未填，建议补上', '估值日 待定'],
  ])
  expect(countPolicyFilledFields({ insurer: ' ', subject_ids: [], face_amount: 0 })).toBe(1)
})
