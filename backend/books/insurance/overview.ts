import { oldestFirst } from '../../../src/api/days'
import {
  policyTypes,
  withoutSubject,
  type InsurancePolicy,
  type InsuranceSummary,
  type PolicyDueItem,
  type PolicyGroup,
  type PolicyList,
  type PolicyListView,
} from '../../../src/api/insurance'
import { sum } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { inCny, nearDays, policyRecords, yearlyPremium } from './policyRecord'

/** Totals of the active policies. */
export function insuranceSummary(account: Account): InsuranceSummary {
  const { today } = account
  const inForce = policyRecords(account).filter(({ is_expired }) => !is_expired)
  const total = (amountOf: (policy: InsurancePolicy) => number | null | undefined) =>
    sum(inForce.map((policy) => inCny(amountOf(policy), policy, today)))
  const due_items = inForce
    .flatMap((policy) => dueItems(policy, today))
    .sort(oldestFirst(({ due_date }) => due_date))
  return {
    policy_count: inForce.length,
    subject_count: new Set(inForce.flatMap(({ subjects }) => subjects.map(({ id }) => id))).size,
    annual_premium: total(yearlyPremium),
    annual_premium_partial: inForce.some((policy) => yearlyPremium(policy) === undefined),
    total_paid: total(({ total_paid }) => total_paid),
    remaining_amount: total(({ remaining_amount }) => remaining_amount),
    remaining_amount_partial: inForce.some(
      ({ is_paid_off, remaining_amount }) => !is_paid_off && remaining_amount === null,
    ),
    due_items,
    due_total: sum(due_items.map(({ amount }) => amount)),
  }
}

/** An overdue premium stays in the list until it is paid. */
function dueItems(policy: InsurancePolicy, today: string): PolicyDueItem[] {
  const { id: policy_id, name: policy_name, next_payment_date, days_to_payment } = policy
  const items: PolicyDueItem[] = []
  if (next_payment_date && days_to_payment !== null && days_to_payment <= nearDays) {
    const amount = inCny(policy.premium_amount, policy, today)
    const due = { due_date: next_payment_date, days_left: days_to_payment, amount }
    items.push({ policy_id, policy_name, due_kind: 'payment', ...due })
  }
  if (policy.is_soon_expiring) {
    const due = { due_date: policy.coverage_end_date!, days_left: policy.days_to_expiry!, amount: 0 }
    items.push({ policy_id, policy_name, due_kind: 'coverage', ...due })
  }
  return items
}

/** The most urgent first; others keep the order in which they were entered. */
const byUrgency = oldestFirst(
  ({ next_payment_date: due, is_soon_expiring, coverage_end_date: end }: InsurancePolicy) =>
    [due, is_soon_expiring ? end : null].filter(Boolean).sort()[0] ?? '9999',
)

export function policyList(account: Account, view: PolicyListView, withExpired: boolean): PolicyList {
  const all = policyRecords(account)
  const shown = all.filter(({ is_expired }) => withExpired || !is_expired).sort(byUrgency)
  const groups = groupings[view](shown).filter(({ policies }) => policies.length)
  return {
    groups: groups.map(({ policies, ...group }) => ({
      ...group,
      policy_count: policies.length,
      annual_premium: sum(policies.map((policy) => inCny(yearlyPremium(policy), policy, account.today))),
      policies,
    })),
    expired_count: all.filter(({ is_expired }) => is_expired).length,
  }
}

type Grouping = Pick<PolicyGroup, 'key' | 'name' | 'policies'>[]

const groupings: Record<PolicyListView, (policies: InsurancePolicy[]) => Grouping> = {
  all: (policies) => [{ key: 'all', name: '全部', policies }],
  /** A policy is listed under each insured person. */
  by_subject(policies) {
    const subjects = new Map(policies.flatMap(({ subjects }) => subjects.map((each) => [each.id, each.name])))
    const withoutInsured = policies.filter((policy) => !policy.subjects.length)
    return [
      ...[...subjects].map(([key, name]) => ({
        key,
        name,
        policies: policies.filter((policy) => policy.subjects.some(({ id }) => id === key)),
      })),
      { key: withoutSubject, name: '未指定被保人', policies: withoutInsured },
    ]
  },
  by_type: (policies) => [
    ...Object.entries(policyTypes).map(([key, name]) => ({
      key,
      name,
      policies: policies.filter(({ policy_type }) => policy_type === key),
    })),
    { key: 'none', name: '未填险种', policies: policies.filter(({ policy_type }) => !policy_type) },
  ],
}
