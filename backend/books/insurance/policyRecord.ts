import { daysBetween } from '../../../src/api/days'
import {
  periodsOf,
  premiumInterval,
  type InsurancePolicy,
  type PolicySubject,
} from '../../../src/api/insurance'
import { round, sum } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { exchangeRate } from '../../market/currencies'
import type { StoredPayment, StoredPolicy } from '../../schema/insurance'
import { groupBy } from '../groupBy'
import { dueDay } from './dueDays'
import { hasEnded, isPremium, valueOf } from './policyBook'

/** How many days in advance due dates and ends of cover are announced. */
export const nearDays = 30

/** Data that all records share, read once per list. */
interface Sources {
  today: string
  payments: Map<string, StoredPayment[]>
  subjects: Map<string, PolicySubject>
  files: Map<string, object[]>
}

const sourcesOf = (account: Account): Sources => ({
  today: account.today,
  payments: groupBy(account.list('policy_payments'), ({ policy_id }) => policy_id),
  subjects: new Map(account.list('insured').map((subject) => [subject.id, subject])),
  files: groupBy(account.list('policy_files'), ({ policy_id }) => policy_id),
})

export function policyRecords(account: Account): InsurancePolicy[] {
  const sources = sourcesOf(account)
  return account.list('policies').map((policy) => recordOf(policy, sources))
}

export const policyRecord = (account: Account, policy: StoredPolicy): InsurancePolicy =>
  recordOf(policy, sourcesOf(account))

function recordOf(policy: StoredPolicy, { today, payments, subjects, files }: Sources): InsurancePolicy {
  const { worth, subject_ids, surrendered_on, create_time: _time, ...rest } = policy
  const ofPolicy = payments.get(policy.id) ?? []
  const premiums = ofPolicy.filter(isPremium)
  const is_expired = hasEnded(policy, today)
  const plan = premiumProgress(policy, premiums, is_expired)
  const next_payment_date = is_expired || plan.is_paid_off ? null : dueDay(policy, ofPolicy)
  const daysTo = (date: string | null) => (date ? daysBetween(today, date) : null)
  const days_to_expiry = surrendered_on ? null : daysTo(policy.coverage_end_date)
  return {
    ...rest,
    ...plan,
    subjects: subject_ids.flatMap((id) => subjects.get(id) ?? []),
    cash_value: valueOf(worth) || null,
    counts_in_total: policy.counts_in_total && !is_expired,
    status: surrendered_on ? 'surrendered' : 'active',
    is_expired,
    is_soon_expiring: !is_expired && days_to_expiry !== null && days_to_expiry <= nearDays,
    days_to_expiry,
    next_payment_date,
    days_to_payment: daysTo(next_payment_date),
    attachment_count: files.get(policy.id)?.length ?? 0,
  }
}

/** The progress of the premiums. If premiums are recorded, they are counted; otherwise, the user's number is used. */
function premiumProgress(policy: StoredPolicy, premiums: StoredPayment[], isOver: boolean) {
  const { premium_amount: premium, premium_frequency, payment_years } = policy
  const paid_periods = premiums.length || policy.paid_periods
  const total_periods = periodsOf(premium_frequency, payment_years)
  const is_paid_off = total_periods !== null && paid_periods >= total_periods
  // After the end of the cover, no premiums are due.
  const remaining_periods =
    total_periods === null || isOver ? null : Math.max(0, total_periods - paid_periods)
  const amountFor = (periods: number | null) =>
    periods === null || premium === null ? null : round(periods * premium, 2)
  return {
    paid_periods,
    premium_flow_count: premiums.length,
    total_periods,
    is_paid_off,
    total_paid: premiums.length ? sum(premiums.map(({ amount }) => amount)) : amountFor(paid_periods),
    remaining_periods,
    remaining_amount: amountFor(remaining_periods),
  }
}

/** The annual premium from now on; undefined if unknown. */
export function yearlyPremium(policy: InsurancePolicy): number | undefined {
  const { premium_frequency, premium_amount, is_paid_off, is_expired } = policy
  if (premium_frequency === 'single' || is_paid_off || is_expired) return 0
  return premium_amount === null ? undefined : premium_amount * (12 / premiumInterval[premium_frequency])
}

export const inCny = (amount: number | null | undefined, { currency }: InsurancePolicy, today: string) =>
  round((amount ?? 0) * exchangeRate(currency, today), 2)
