import { shiftDays, shiftMonths } from '../../../src/records/days'
import {
  periodsOf,
  premiumInterval,
  type CashFlowDirection,
  type CashFlowType,
  type PolicyCashFlow,
} from '../../../src/records/insurance'
import { round } from '../../../src/records/numbers'
import type { Account } from '../../accounts/account'
import { oneOf, readDate, readNumber, readRecords, readText, type Body } from '../../input/body'
import { fail } from '../../input/refusal'
import type { StoredPayment, StoredPolicy } from '../../kept/insurance'
import { isPremium, paymentsOf, refuseTooManyPeriods, requirePolicy } from './policyBook'

const directions: CashFlowDirection[] = ['in', 'out']
const types: CashFlowType[] = ['premium', 'annuity', 'dividend', 'surrender', 'other']

/** Newest first; those of one day in the order in which they were recorded, the last one first. */
export function paymentRecords(account: Account, policyId: string): PolicyCashFlow[] {
  const { currency } = requirePolicy(account, policyId)
  return paymentsOf(account, policyId)
    .map(({ policy_id: _policy, moved: _moved, remark, ...payment }) => ({
      ...payment,
      currency,
      ...(remark && { remark }),
    }))
    .reverse()
    .sort((one, other) => other.flow_date.localeCompare(one.flow_date))
}

type Payment = Omit<StoredPayment, 'id' | 'policy_id' | 'moved'>

function readPayment(account: Account, body: Body): Payment {
  const flow_date = readDate(body.flow_date)
  if (flow_date > account.today) fail(422, '日期不能晚于今天')
  const amount = round(readNumber(body.amount, '金额') ?? 0, 2)
  if (amount <= 0) fail(422, '请输入有效的金额')
  return {
    flow_date,
    amount,
    direction: oneOf(body.direction, directions, '方向'),
    flow_type: oneOf(body.flow_type, types, '类型'),
    remark: readText(body.remark, '备注').trim(),
  }
}

export function addPayment(account: Account, policyId: string, body: Body): void {
  record(account, policyId, [readPayment(account, body)])
}

const mostAtOnce = 400

/** Premiums of earlier years, entered together. */
export function addPremiums(account: Account, policyId: string, body: Body): void {
  const items = readRecords(body.items, '缴费记录')
  if (!items.length || items.length > mostAtOnce) fail(422, `一次可补录 1-${mostAtOnce} 期`)
  const premiums = items.map((item) =>
    readPayment(account, { ...item, direction: 'out', flow_type: 'premium' }),
  )
  record(account, policyId, premiums)
}

function record(account: Account, policyId: string, payments: Payment[]): void {
  let policy = requirePolicy(account, policyId)
  if (policy.surrendered_on) fail(422, '保单已退保，不能再记录缴费')
  const premiums = [...paymentsOf(account, policyId), ...payments].filter(isPremium).length
  if (payments.some(isPremium)) refuseTooManyPeriods(policy, premiums)
  const isLast = premiums === periodsOf(policy.premium_frequency, policy.payment_years)
  const byDate = payments.toSorted((one, other) => one.flow_date.localeCompare(other.flow_date))
  for (const payment of byDate) {
    const { next_payment_date: from } = policy
    const moves =
      from !== null &&
      isPremium(payment) &&
      settles(policy, openFrom(account, policy, from), payment.flow_date)
    const moved = moves
      ? { from, to: isLast && payment === byDate.at(-1) ? null : dueAfter(policy, from) }
      : null
    const id = account.newId()
    if (moved) policy = { ...policy, next_payment_date: moved.to }
    account.put('policy_payments', id, { id, policy_id: policyId, ...payment, moved })
  }
  account.put('policies', policyId, policy)
}

/** The premium that moved the due day there. */
const movedTo = (account: Account, { id }: StoredPolicy, due: string | null) =>
  paymentsOf(account, id).findLast(({ moved }) => moved?.to === due)

const isAhead = (policy: StoredPolicy, { moved, flow_date }: StoredPayment) =>
  moved !== null && !settles(policy, moved.from, flow_date)

/** The due day that was settled last, in time: one more premium for it is the next one, paid ahead. */
function openFrom(account: Account, policy: StoredPolicy, due: string): string {
  const last = movedTo(account, policy, due)
  if (!last?.moved) return due
  return isAhead(policy, last) ? openFrom(account, policy, last.moved.from) : last.moved.from
}

/** A premium is paid some days before or after it is due; what was paid half a period earlier was an earlier one. */
function settles({ premium_frequency }: StoredPolicy, due: string, paidOn: string): boolean {
  return paidOn > shiftDays(due, -Math.floor((premiumInterval[premium_frequency] * 30) / 2))
}

/** The due day one period later. In a short month it comes earlier, and returns to its own day afterwards. */
function dueAfter({ premium_frequency, effective_date }: StoredPolicy, due: string): string {
  const isLastOfMonth = shiftDays(due, 1).endsWith('-01')
  const day = Number(due.slice(8))
  const ownDay = isLastOfMonth ? Math.max(day, Number(effective_date?.slice(8) ?? 0)) : day
  return shiftMonths(due, premiumInterval[premium_frequency], ownDay)
}

/**
 * Takes back the due day that this premium moved, unless something else has moved it since. Where one was paid ahead,
 * that one takes the place of this, and the last period is open again.
 */
export function removePayment(account: Account, id: string): void {
  const payment = account.get('policy_payments', id) ?? fail(404, '记录不存在或已删除')
  account.remove('policy_payments', id)
  const policy = requirePolicy(account, payment.policy_id)
  if (!payment.moved) return
  const last = movedTo(account, policy, policy.next_payment_date)
  const ahead = last && isAhead(policy, last) ? last : undefined
  if (ahead) account.put('policy_payments', ahead.id, { ...ahead, moved: payment.moved })
  const { from, to } = ahead?.moved ?? payment.moved
  if (policy.next_payment_date === to)
    account.put('policies', policy.id, { ...policy, next_payment_date: from })
}
