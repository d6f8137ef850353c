import {
  periodsOf,
  type CoverageTermType,
  type InsurancePolicy,
  type PolicyCategory,
  type PolicyCurrency,
  type PolicyPayload,
  type PolicySubject,
  type PolicyType,
  type PremiumFrequency,
} from '@/api/insurance'
import { readNumber } from '@/utils/numberInput'
import { premiumWords } from './policies'

/** The form for a policy; numbers are texts as typed. */
export interface PolicyForm {
  category: PolicyCategory
  name: string
  policy_type: PolicyType | ''
  insurer: string
  policy_no: string
  debit_card: string
  face_amount: string
  description: string
  subjects: PolicySubject[]
  effective_date: string
  coverage_term_type: CoverageTermType | ''
  coverage_end_date: string
  coverage_end_age: string
  premium_amount: string
  premium_frequency: PremiumFrequency
  payment_years: string
  paid_periods: string
  /** The paid periods were set to 1 when the user chose a single premium. */
  isAssumedPaid: boolean
  next_payment_date: string
  currency: PolicyCurrency
  cash_value: string
  cash_value_date: string
  counts_in_total: boolean
}

export const emptyPolicy = (): PolicyForm => ({
  category: 'consumption',
  name: '',
  policy_type: '',
  insurer: '',
  policy_no: '',
  debit_card: '',
  face_amount: '',
  description: '',
  subjects: [],
  effective_date: '',
  coverage_term_type: '',
  coverage_end_date: '',
  coverage_end_age: '',
  premium_amount: '',
  premium_frequency: 'yearly',
  payment_years: '',
  paid_periods: '0',
  isAssumedPaid: false,
  next_payment_date: '',
  currency: 'CNY',
  cash_value: '',
  cash_value_date: '',
  counts_in_total: false,
})

const money = (value: number | null | undefined) =>
  value === null || value === undefined ? '' : Number(value).toFixed(2)
const integerText = (value: number | null | undefined) => String(value ?? '')

export const policyFormOf = (policy: InsurancePolicy): PolicyForm => ({
  category: policy.category || 'consumption',
  name: policy.name ?? '',
  policy_type: policy.policy_type ?? '',
  insurer: policy.insurer ?? '',
  policy_no: policy.policy_no ?? '',
  debit_card: policy.debit_card ?? '',
  face_amount: money(policy.face_amount),
  description: policy.description ?? '',
  subjects: policy.subjects ?? [],
  effective_date: policy.effective_date ?? '',
  coverage_term_type: policy.coverage_term_type || (policy.coverage_end_date ? 'fixed' : ''),
  coverage_end_date: policy.coverage_end_date ?? '',
  coverage_end_age: integerText(policy.coverage_end_age),
  premium_amount: money(policy.premium_amount),
  premium_frequency: policy.premium_frequency || 'yearly',
  payment_years: integerText(policy.payment_years),
  paid_periods: integerText(policy.paid_periods ?? 0),
  isAssumedPaid: false,
  next_payment_date: policy.next_payment_date ?? '',
  currency: policy.currency || 'CNY',
  cash_value: money(policy.cash_value),
  cash_value_date: policy.cash_value_date ?? '',
  counts_in_total: policy.counts_in_total === true,
})

/** Policies of the category "consumption" have no cash value, so typed ones are cleared. */
export const withCategory = (form: PolicyForm, category: PolicyCategory): PolicyForm => ({
  ...form,
  category,
  ...(category === 'consumption' && { cash_value: '', cash_value_date: '', counts_in_total: false }),
})

export const withTerm = (form: PolicyForm, term: CoverageTermType | ''): PolicyForm => ({
  ...form,
  coverage_term_type: term,
  ...(term !== 'fixed' && { coverage_end_date: '' }),
  ...(term !== 'to_age' && { coverage_end_age: '' }),
})

/** Also sets the payment years. A single premium counts as paid, unless payments are recorded. */
export function withFrequency(form: PolicyForm, frequency: PremiumFrequency, isLocked: boolean): PolicyForm {
  const next = { ...form, premium_frequency: frequency }
  if (frequency === form.premium_frequency) return form
  if (frequency === 'single') {
    const isUnpaid = !isLocked && !Number(form.paid_periods)
    return {
      ...next,
      payment_years: '1',
      next_payment_date: '',
      ...(isUnpaid && { paid_periods: '1', isAssumedPaid: true }),
    }
  }
  const wasSingle = form.premium_frequency === 'single' && form.payment_years === '1'
  return {
    ...next,
    ...(wasSingle && { payment_years: '' }),
    ...(form.isAssumedPaid && form.paid_periods === '1' && { paid_periods: '0' }),
    isAssumedPaid: false,
  }
}

/** An empty text is 0, an invalid one NaN. */
const figureOf = (text: string) => (text.trim() ? (readNumber(text) ?? NaN) : 0)
const isWithin = (number: number, min: number, max = Infinity) => number >= min && number <= max
const isFraction = (number: number) => number % 1 !== 0

/** Describes the payment plan with the total number of premiums. */
export function planText({ premium_frequency: frequency, payment_years }: PolicyForm): string {
  if (frequency === 'single') return '趸交只需 1 期'
  const years = figureOf(payment_years)
  const periods = periodsOf(frequency, years) ?? 0
  const plan = premiumWords[frequency]?.plan
  if (!plan || periods <= 0 || isFraction(years)) return ''
  return frequency === 'yearly' ? `年缴，共 ${periods} 期` : `${plan}，${years} 年共 ${periods} 期`
}

interface PolicyProblem {
  field: keyof PolicyForm
  text: string
}

/** The first error in the form. If `isLocked`, the paid periods are calculated from recorded payments. */
export function validatePolicyForm(form: PolicyForm, isLocked = false): PolicyProblem | undefined {
  const years = figureOf(form.payment_years)
  const paid = figureOf(form.paid_periods)
  const age = form.coverage_term_type === 'to_age' ? figureOf(form.coverage_end_age) : 0
  // Unlimited if the frequency is one that this version doesn't know.
  const total = premiumWords[form.premium_frequency]
    ? (periodsOf(form.premium_frequency, years) ?? 0)
    : Infinity
  const checks: [keyof PolicyForm, boolean, string][] = [
    ['name', Boolean(form.name.trim()), '请输入保单名称'],
    ['payment_years', Boolean(form.payment_years.trim()), '请填写缴费年限'],
    ['payment_years', isWithin(years, 1, 100), '缴费年限需为 1-100'],
    ['payment_years', !isFraction(years), '缴费年限需为整数'],
    ['paid_periods', isLocked || isWithin(paid, 0), '已缴期数不能为负'],
    ['paid_periods', isLocked || !isFraction(paid), '已缴期数需为整数'],
    ['paid_periods', isLocked || paid <= total, `已缴期数不能超过 ${total} 期`],
    ['premium_amount', isWithin(figureOf(form.premium_amount), 0), '保费需为数字'],
    ['face_amount', isWithin(figureOf(form.face_amount), 0), '保额需为数字'],
    ['coverage_end_age', isWithin(age, 0, 120), '保障年龄需为 0-120'],
    ['coverage_end_age', !isFraction(age), '保障年龄需为整数'],
    ['cash_value', form.category !== 'savings' || isWithin(figureOf(form.cash_value), 0), '现金价值不能为负'],
  ]
  const failed = checks.find(([, isRight]) => !isRight)
  return failed && { field: failed[0], text: failed[2] }
}

/** Only the fields that the user changed, as another device may have changed others. */
export function policyChanges(
  filled: PolicyForm,
  form: PolicyForm,
  isLocked: boolean,
): Partial<PolicyPayload> {
  const before = new Map(Object.entries(buildPolicyPayload(filled, isLocked)))
  const isChanged = ([field, value]: [string, unknown]) =>
    JSON.stringify(value) !== JSON.stringify(before.get(field))
  return Object.fromEntries(Object.entries(buildPolicyPayload(form, isLocked)).filter(isChanged))
}

/**
 * Contains all fields that the form can change, but the paid periods and the cash value only if the user can enter
 * them.
 */
type SentPolicy = Partial<PolicyPayload> &
  Omit<PolicyPayload, 'paid_periods' | 'cash_value' | 'cash_value_date' | 'counts_in_total' | 'source'>

export function buildPolicyPayload(form: PolicyForm, isLocked = false): SentPolicy {
  const numberOf = (text: string) => readNumber(text) ?? null
  const { coverage_term_type: term } = form
  return {
    name: form.name.trim(),
    category: form.category,
    policy_type: form.policy_type || null,
    insurer: form.insurer.trim() || null,
    policy_no: form.policy_no.trim() || null,
    debit_card: form.debit_card.trim() || null,
    face_amount: numberOf(form.face_amount),
    description: form.description.trim() || null,
    subject_ids: form.subjects.map(({ id }) => id),
    effective_date: form.effective_date || null,
    coverage_term_type: term || null,
    coverage_end_date: (term === 'fixed' && form.coverage_end_date) || null,
    coverage_end_age: term === 'to_age' ? numberOf(form.coverage_end_age) : null,
    premium_amount: numberOf(form.premium_amount),
    premium_frequency: form.premium_frequency,
    payment_years: numberOf(form.payment_years),
    ...(!isLocked && { paid_periods: numberOf(form.paid_periods) ?? 0 }),
    next_payment_date: form.next_payment_date || null,
    currency: form.currency,
    ...(form.category === 'savings' && {
      cash_value: numberOf(form.cash_value) ?? 0,
      cash_value_date: form.cash_value_date || null,
      counts_in_total: form.counts_in_total,
    }),
  }
}
