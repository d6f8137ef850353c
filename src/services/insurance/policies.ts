import { daysBetween } from '@/api/days'
import {
  policyTypes,
  type CashFlowDirection,
  type CashFlowType,
  type CoverageTermType,
  type InsurancePolicy,
  type PolicyDueItem,
  type PolicyList,
  type PolicyPayload,
  type PremiumFrequency,
  type SubjectType,
} from '@/api/insurance'
import { formatAmount, formatMoney } from '@/utils/format'

/** The texts for policies. Components mask names and amounts. */

interface PremiumWords {
  /** E.g. "月交", in a list of options. */
  choice: string
  /** E.g. "月缴", in a description of the plan. */
  plan: string
  label: string
  /** E.g. "/月", after the amount of one payment. */
  suffix: string
}

export const premiumWords: Record<PremiumFrequency, PremiumWords> = {
  monthly: { choice: '月交', plan: '月缴', label: '月缴保费', suffix: '/月' },
  quarterly: { choice: '季交', plan: '季缴', label: '季缴保费', suffix: '/季' },
  semi_yearly: { choice: '半年交', plan: '半年缴', label: '半年缴保费', suffix: '/半年' },
  yearly: { choice: '年交', plan: '年缴', label: '年缴保费', suffix: '' },
  single: { choice: '趸交', plan: '趸缴', label: '趸缴保费', suffix: '趸缴' },
}

export const subjectTypes: Record<SubjectType, string> = {
  person: '人',
  vehicle: '车辆',
  property: '财产',
  other: '其他',
}

export const coverageTerms: Record<CoverageTermType, string> = {
  lifetime: '终身',
  fixed: '定期（填满期日）',
  to_age: '至某年龄',
}

/** The types of payments, with their usual direction. */
export const cashFlowTypes: Record<CashFlowType, { label: string; direction: CashFlowDirection }> = {
  premium: { label: '保费', direction: 'out' },
  annuity: { label: '年金', direction: 'in' },
  dividend: { label: '分红', direction: 'in' },
  other: { label: '其他', direction: 'out' },
  surrender: { label: '退保', direction: 'in' },
}

type Known<Value> = Value | null | undefined

export const policyTypeLabel = (type: Known<string>): string =>
  (policyTypes as Record<string, string>)[type ?? ''] ?? type ?? ''

export function subjectNames(names: string[]): string {
  return names.length > 2 ? `${names[0]}等 ${names.length} 人` : names.join('、')
}

/** Whether the policy covers about one year, as those that are renewed annually do. */
export function isOneYearTerm(policy: Partial<PolicyPayload>): boolean {
  const { coverage_term_type, effective_date, coverage_end_date } = policy
  const days = daysBetween(effective_date ?? '', coverage_end_date ?? '')
  return coverage_term_type === 'fixed' && days >= 0 && days <= 438
}

/** The period of cover; empty if unknown. */
export function coverageText(policy: Partial<PolicyPayload>): string {
  const { effective_date: start, coverage_end_date: end, coverage_end_age: age } = policy
  if (policy.coverage_term_type === 'lifetime') return start ? `${start} 起 · 保终身` : '保终身'
  if (end) return start ? `${start} 至 ${end}` : `至 ${end}`
  if (age) return `保障至 ${age} 周岁`
  return start ? `${start} 起` : ''
}

const dottedDate = (date: Known<string>): string => (date ?? '').slice(0, 10).replaceAll('-', '.')

/** The start and end of the cover, for the policy's own page. */
export function coveragePeriod(policy: Partial<PolicyPayload>): string {
  const start = dottedDate(policy.effective_date)
  const end = dottedDate(policy.coverage_end_date)
  const { coverage_end_age: age } = policy
  if (policy.coverage_term_type === 'lifetime') return start ? `${start} 起 · 保终身` : '保终身'
  if (end) return start ? `${start} 至 ${end}` : `保至 ${end}`
  if (age) return start ? `${start} 起 · 保至 ${age} 周岁` : `保至 ${age} 周岁`
  return start ? `${start} 起` : '未填'
}

/** The label depends on the frequency: a monthly premium isn't an annual one. */
export const premiumLabel = ({ premium_frequency }: Pick<Partial<PolicyPayload>, 'premium_frequency'>) =>
  premiumWords[premium_frequency ?? 'yearly']?.label ?? '每期保费'

/** The premium per payment with its frequency, for lists. */
export function premiumText({ premium_amount, premium_frequency, currency }: Partial<PolicyPayload>): string {
  if (premium_amount === null || premium_amount === undefined) return '—'
  return formatMoney(premium_amount, currency) + (premiumWords[premium_frequency!]?.suffix ?? '')
}

/** The total number of premiums; 0 if unknown. */
export const periodTotal = ({ total_periods, payment_years }: InsurancePolicy): number =>
  total_periods ?? payment_years ?? 0

export function periodsText(policy: InsurancePolicy): string {
  const paid = policy.paid_periods ?? 0
  if (policy.payment_years) return `${paid}/${periodTotal(policy)} 期`
  return isOneYearTerm(policy) ? '1 年期' : `${paid} 期`
}

export function remainingText(policy: InsurancePolicy): string {
  const { is_paid_off, remaining_amount, remaining_periods, currency } = policy
  if (is_paid_off) return '已缴清'
  if (!remaining_amount) return '—'
  return formatMoney(remaining_amount, currency) + (remaining_periods ? `（${remaining_periods} 期）` : '')
}

export const isSurrendered = ({ status }: Pick<InsurancePolicy, 'status'>) => status === 'surrendered'
export const isOver = (policy: InsurancePolicy) => isSurrendered(policy) || policy.is_expired

const nearDays = 30
const isNear = (days: Known<number>): days is number => typeof days === 'number' && days <= nearDays

/** The status at the bottom of a policy's card: a text, a date, and a warning. */
interface PolicyOutlook {
  text?: string
  date?: string
  urgent?: string
}

export function policyOutlook(policy: InsurancePolicy): PolicyOutlook {
  const { days_to_expiry, next_payment_date: date, days_to_payment: days } = policy
  if (isSurrendered(policy)) return { text: '已退保' }
  if (policy.is_expired) return { text: '已过期' }
  if (policy.is_soon_expiring)
    return { urgent: days_to_expiry ? `${days_to_expiry} 天后到期，需重新投保` : '今天到期' }
  if (date) return { text: '下次缴费', date, ...(isNear(days) && { urgent: inDays(days) }) }
  return policy.is_paid_off ? { text: '保费已缴清' } : {}
}

const inDays = (days: number) => (days === 0 ? '今天' : days > 0 ? `${days} 天后` : `已过 ${-days} 天`)

export function dueText({ due_kind, days_left }: PolicyDueItem): string {
  const event = due_kind === 'coverage' ? '到期' : '缴费'
  if (days_left < 0) return `已过${event}日 ${-days_left} 天`
  return days_left === 0 ? `今天${event}` : `${days_left} 天后${event}`
}

const prefixes: Record<string, string> = { CNY: '¥', USD: 'USD ', HKD: 'HK$' }

/** The currency symbol on the policy's own page. */
export const policySymbol = (currency: Known<string>): string => prefixes[currency || 'CNY'] ?? `${currency} `

export const policyMoney = (amount: unknown, currency: Known<string>): string =>
  policySymbol(currency) + formatAmount(Number.isFinite(Number(amount)) ? Number(amount) : 0)

interface PolicyTag {
  text: string
  tone?: 'success' | 'warning' | 'info'
}

export function statusTags(policy: InsurancePolicy): PolicyTag[] {
  const { days_to_expiry: days, paid_periods: paid = 0 } = policy
  if (isSurrendered(policy)) return [{ text: '已退保' }]
  if (policy.is_expired) return [{ text: '已过期' }]
  const tags: PolicyTag[] = [{ text: '保障中', tone: 'success' }]
  if (policy.is_soon_expiring && typeof days === 'number')
    tags.push({ text: days === 0 ? '今天到期' : `${days} 天后到期`, tone: 'warning' })
  const total = periodTotal(policy)
  if (policy.is_paid_off) tags.push({ text: '已缴清', tone: 'success' })
  else if (total) tags.push({ text: `缴费中 ${paid}/${total} 期`, tone: 'info' })
  else if (paid) tags.push({ text: `缴费中 ${paid} 期`, tone: 'info' })
  return tags
}

/** A whole percentage, at most 100. */
export function paidPercent(policy: InsurancePolicy): number {
  const total = periodTotal(policy)
  return total ? Math.round((Math.min(policy.paid_periods ?? 0, total) / total) * 100) : 0
}

export function paymentYearsText(policy: InsurancePolicy): string {
  if (policy.premium_frequency === 'single') return '1 年（趸缴）'
  if (policy.payment_years) return `${policy.payment_years} 年`
  return isOneYearTerm(policy) ? '1 年期' : '—'
}

export function paymentHint(policy: InsurancePolicy): { text: string; urgent: boolean } {
  const { days_to_payment: days } = policy
  const notUrgent = (text: string) => ({ text, urgent: false })
  if (isSurrendered(policy)) return notUrgent('已退保，不再提醒缴费')
  if (policy.next_payment_date) {
    if (typeof days !== 'number') return notUrgent('')
    const text = days === 0 ? '就是今天' : days > 0 ? `${days} 天后` : '已过缴费日，请核对缴费记录'
    return { text, urgent: isNear(days) }
  }
  if (policy.is_paid_off) return notUrgent('保费已缴清，无需再缴')
  return notUrgent(policy.is_expired ? '保障已过期，不再提醒缴费' : '')
}

export function valuationCaption(date: Known<string>, today: string): string {
  if (!date) return '估值日未填，建议补上'
  const days = daysBetween(date, today)
  const caption = `估值日 ${dottedDate(date)}`
  if (Number.isNaN(days)) return caption
  return days > 0 ? `${caption} · 距今 ${days} 天` : `${caption} · 今天`
}

/** Why the cash value is or isn't included in total assets. */
export function inclusionText(policy: InsurancePolicy): string {
  if (isSurrendered(policy)) return '已退保，不再计入总资产'
  if (policy.is_expired) return '保障已结束，不再计入总资产'
  if (!policy.cash_value) return '先填上现金价值，才能计入总资产'
  return policy.counts_in_total ? '这笔现金价值已计入总资产' : '开启后，这笔现金价值会计入总资产'
}

/** The number of optional fields that are filled in, for telemetry. */
export function countPolicyFilledFields(policy: Partial<PolicyPayload & InsurancePolicy>): number {
  const { policy_type, insurer, policy_no, debit_card, face_amount, description } = policy
  const texts = [policy_type, insurer, policy_no, debit_card, face_amount, description]
  const insured = policy.subjects?.length || policy.subject_ids?.length
  return texts.filter((value) => String(value ?? '').trim()).length + (insured ? 1 : 0)
}

/** Whether a stored policy is the one that was sent. */
export const isSamePolicy = (draft: Partial<PolicyPayload>, policy: InsurancePolicy): boolean =>
  (['name', 'policy_no', 'insurer', 'effective_date', 'premium_amount'] as const).every(
    (field) => (draft[field] ?? null) === (policy[field] ?? null),
  )

/** Whether a policy read from a picture may be a stored one that the user has edited since. */
export const isKnownPolicy = (draft: Partial<PolicyPayload>, policy: InsurancePolicy): boolean =>
  draft.policy_no && policy.policy_no ? draft.policy_no === policy.policy_no : draft.name === policy.name

/** Removes policy and card numbers, which must not be stored on the device. */
export const withoutNumbers = (list: PolicyList): PolicyList => ({
  ...list,
  groups: list.groups.map((group) => ({
    ...group,
    policies: group.policies.map((policy) => ({ ...policy, policy_no: null, debit_card: null })),
  })),
})
