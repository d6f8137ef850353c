import {
  policyTypes,
  premiumInterval,
  type PolicyType,
  type PremiumFrequency,
} from '../../../src/api/insurance'
import { round } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { ApiError, fail } from '../../input/apiError'
import { oneOf, readDate, readInteger, readNumber, readRecords, readText, type Body } from '../../input/body'
import type { StoredPolicy } from '../../schema/insurance'
import { removePolicyFiles } from './attachments'
import { dueDay } from './dueDays'
import { isPremium, paymentsOf, refuseTooManyPeriods, requirePolicy, valueOf } from './policyBook'
import { policyRecord } from './policyRecord'

const wordOf = (value: unknown, name: string, maxLength: number) =>
  readText(value, name, maxLength).trim() || null
const dayOf = (value: unknown, name: string) => (value ? readDate(value, name) : null)

function amountOf(value: unknown, name: string): number | null {
  const amount = readNumber(value, name) ?? null
  if (amount !== null && amount < 0) fail(422, `${name}不能为负`)
  return amount === null ? null : round(amount, 2)
}

function subjectsOf(account: Account, value: unknown): string[] {
  const ids = Array.isArray(value) ? [...new Set(value.map(String))] : []
  if (!ids.every((id) => account.get('insured', id))) fail(422, '被保对象不存在或已删除')
  return ids
}

/** How the cover ends: on a date, at an age or never. An end date may be sent without `coverage_term_type`. */
function readTerm(body: Body) {
  const term = body.coverage_term_type || (body.coverage_end_date ? 'fixed' : null)
  const coverage_term_type = term && oneOf(term, ['lifetime', 'fixed', 'to_age'], '保障期限')
  const effective_date = dayOf(body.effective_date, '保险起期')
  const end = coverage_term_type === 'fixed' ? dayOf(body.coverage_end_date, '保障期满日') : null
  if (end && effective_date && end < effective_date) fail(422, '保障期满日不能早于保险起期')
  return {
    coverage_term_type,
    effective_date,
    coverage_end_date: end,
    coverage_end_age:
      coverage_term_type === 'to_age'
        ? (readInteger(body.coverage_end_age, '保障年龄', 0, 120) ?? null)
        : null,
  }
}

/** Only savings policies have a cash value, which the user can include in total assets. */
function readCashValue(account: Account, body: Body, before?: StoredPolicy) {
  if (body.category !== 'savings') return { worth: [], cash_value_date: null, counts_in_total: false }
  const recorded = before?.worth ?? []
  const value = 'cash_value' in body ? (amountOf(body.cash_value, '现金价值') ?? 0) : valueOf(recorded)
  const cash_value_date = dayOf(body.cash_value_date, '估值日')
  const { today } = account
  const date = cash_value_date && cash_value_date < today ? cash_value_date : today
  const isUnchanged = value === valueOf(recorded) && cash_value_date === (before?.cash_value_date ?? null)
  // A new value replaces those of the same and later dates.
  const worth = isUnchanged ? recorded : [...recorded.filter((day) => day.date < date), { date, value }]
  return { worth, cash_value_date, counts_in_total: body.counts_in_total === true && value > 0 }
}

function readPolicy(account: Account, body: Body, before?: StoredPolicy): StoredPolicy {
  const name = readText(body.name, '保单名称', 255).trim()
  if (!name) fail(422, '请输入保单名称')
  const frequencies = Object.keys(premiumInterval) as PremiumFrequency[]
  return {
    id: before?.id ?? account.newId(),
    name,
    category: oneOf(body.category ?? 'consumption', ['consumption', 'savings'], '保单类型'),
    policy_type: body.policy_type
      ? oneOf(body.policy_type, Object.keys(policyTypes) as PolicyType[], '险种')
      : null,
    insurer: wordOf(body.insurer, '保险公司', 128),
    policy_no: wordOf(body.policy_no, '保单号', 64),
    debit_card: wordOf(body.debit_card, '代扣银行卡', 64),
    face_amount: amountOf(body.face_amount, '保额'),
    description: wordOf(body.description, '描述', 500),
    subject_ids: subjectsOf(account, body.subject_ids),
    ...readTerm(body),
    premium_amount: amountOf(body.premium_amount, '保费'),
    premium_frequency: oneOf(body.premium_frequency ?? 'yearly', frequencies, '缴费方式'),
    payment_years: readInteger(body.payment_years, '缴费年限', 1, 100) ?? null,
    paid_periods: readInteger(body.paid_periods, '已缴期数', 0, 1200) ?? 0,
    next_payment_date: dayOf(body.next_payment_date, '下次缴费日'),
    currency: oneOf(body.currency ?? 'CNY', ['CNY', 'USD', 'HKD'], '币种'),
    ...readCashValue(account, body, before),
    source: before?.source ?? (body.source === 'ocr' ? 'ocr' : 'manual'),
    surrendered_on: before?.surrendered_on ?? null,
    create_time: before?.create_time ?? account.clock.now().toISOString(),
  }
}

export function addPolicy(account: Account, body: Body): StoredPolicy {
  const policy = readPolicy(account, body)
  refuseTooManyPeriods(policy, policy.paid_periods)
  account.put('policies', policy.id, policy)
  return policy
}

/** Missing fields stay unchanged, and so does the due date if it is sent back as shown. */
export function changePolicy(account: Account, id: string, body: Body): StoredPolicy {
  const before = requirePolicy(account, id)
  const payments = paymentsOf(account, id)
  const premiums = payments.filter(isPremium).length
  const allowed = premiums ? { ...body, paid_periods: before.paid_periods } : body
  const { next_payment_date: wantedDueDate, ...changed } = readPolicy(
    account,
    { ...before, ...allowed },
    before,
  )
  const policy = { ...changed, next_payment_date: before.next_payment_date }
  refuseTooManyPeriods(policy, premiums || policy.paid_periods)

  const isTyped =
    'next_payment_date' in body && wantedDueDate !== policyRecord(account, before).next_payment_date
  const due = isTyped ? wantedDueDate : dueDay(before, payments)
  // If the due date changes, the count of paid periods starts again from the new date.
  if (dueDay(policy, payments) !== due) {
    policy.next_payment_date = due
    for (const payment of payments) account.put('policy_payments', payment.id, { ...payment, settles: false })
  }
  account.put('policies', id, policy)
  return policy
}

/** The policy stays in the list, but has no due dates and doesn't count towards totals. */
export function surrenderPolicy(account: Account, id: string): StoredPolicy {
  const before = requirePolicy(account, id)
  const policy = { ...before, surrendered_on: before.surrendered_on ?? account.today }
  account.put('policies', id, policy)
  return policy
}

export function removePolicy(account: Account, id: string): void {
  requirePolicy(account, id)
  for (const payment of paymentsOf(account, id)) account.remove('policy_payments', payment.id)
  removePolicyFiles(account, id)
  account.remove('policies', id)
}

const maxImported = 20

/** If one policy is invalid, the others are still saved. */
export function importPolicies(account: Account, body: Body): StoredPolicy[] {
  const items = readRecords(body.items, '保单')
  if (items.length > maxImported) fail(422, `一次最多导入 ${maxImported} 张保单`)
  return items.flatMap((item) => {
    try {
      return account.transaction(() => addPolicy(account, item))
    } catch (error) {
      if (error instanceof ApiError) return []
      throw error
    }
  })
}
