import type { PolicyPayload, SubjectType } from '../../src/api/insurance'

/** A sample policy. Its dates are relative to today. */
export interface SamplePolicy extends Partial<
  Omit<PolicyPayload, 'subject_ids' | 'effective_date' | 'coverage_end_date' | 'next_payment_date'>
> {
  name: string
  insured: string[]
  /**
   * When the cover began: how many months ago, and on which day of the month. All premiums since then are recorded.
   */
  monthsAgo: number
  day: number
  /** The duration in months, if the cover ends. */
  months?: number
}

export const sampleInsured: [name: string, type: SubjectType][] = [
  ['我', 'person'],
  ['爱人', 'person'],
  ['女儿', 'person'],
  ['沪A·D2068', 'vehicle'],
]

export const samplePolicies: SamplePolicy[] = [
  {
    name: '安心终身重疾险',
    policy_type: 'ci',
    insurer: '远岸人寿',
    insured: ['我'],
    monthsAgo: 47,
    day: 5,
    coverage_term_type: 'lifetime',
    face_amount: 500_000,
    premium_amount: 8640,
    payment_years: 20,
    debit_card: '工资卡(尾号2068)',
  },
  {
    name: '家庭百万医疗险',
    policy_type: 'medical',
    insurer: '和川保险',
    insured: ['我', '爱人', '女儿'],
    monthsAgo: 11,
    day: 16,
    months: 12,
    face_amount: 2_000_000,
    premium_amount: 1266,
    payment_years: 1,
  },
  {
    name: '岁岁丰增额终身寿险',
    category: 'savings',
    policy_type: 'whole_life',
    insurer: '远岸人寿',
    insured: ['爱人'],
    monthsAgo: 32,
    day: 21,
    coverage_term_type: 'lifetime',
    premium_amount: 20_000,
    payment_years: 5,
    cash_value: 53_180,
  },
  {
    name: '海外教育储蓄计划',
    category: 'savings',
    policy_type: 'education',
    insurer: '南屿保险',
    insured: ['女儿'],
    monthsAgo: 19,
    day: 8,
    coverage_term_type: 'to_age',
    coverage_end_age: 25,
    currency: 'USD',
    premium_amount: 3000,
    payment_years: 10,
  },
  {
    name: '新能源车险',
    policy_type: 'vehicle',
    insurer: '和川保险',
    insured: ['沪A·D2068'],
    monthsAgo: 2,
    day: 12,
    months: 12,
    premium_amount: 4380,
    premium_frequency: 'single',
    payment_years: 1,
  },
]
