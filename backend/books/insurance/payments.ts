import { newestFirst } from '../../../src/api/days'
import type { CashFlowDirection, CashFlowType, PolicyCashFlow } from '../../../src/api/insurance'
import { round } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { fail } from '../../input/apiError'
import { oneOf, readDate, readNumber, readRecords, readText, type Body } from '../../input/body'
import type { StoredPayment } from '../../schema/insurance'
import { isDueBy } from './dueDays'
import { isPremium, paymentsOf, refuseTooManyPeriods, requirePolicy } from './policyBook'

const directions: CashFlowDirection[] = ['in', 'out']
const types: CashFlowType[] = ['premium', 'annuity', 'dividend', 'surrender', 'other']

/** Newest first, also within one day. */
export function paymentRecords(account: Account, policyId: string): PolicyCashFlow[] {
  const { currency } = requirePolicy(account, policyId)
  return paymentsOf(account, policyId)
    .map(({ policy_id: _policy, settles: _settles, remark, ...payment }) => ({
      ...payment,
      currency,
      ...(remark && { remark }),
    }))
    .reverse()
    .sort(newestFirst(({ flow_date }) => flow_date))
}

type Payment = Omit<StoredPayment, 'id' | 'policy_id' | 'settles'>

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

const maxPayments = 400

export function addPremiums(account: Account, policyId: string, body: Body): void {
  const items = readRecords(body.items, '缴费记录')
  if (!items.length || items.length > maxPayments) fail(422, `一次可补录 1-${maxPayments} 期`)
  const premiums = items.map((item) =>
    readPayment(account, { ...item, direction: 'out', flow_type: 'premium' }),
  )
  record(account, policyId, premiums)
}

function record(account: Account, policyId: string, payments: Payment[]): void {
  const policy = requirePolicy(account, policyId)
  if (policy.surrendered_on) fail(422, '保单已退保，不能再记录缴费')
  const premiums = [...paymentsOf(account, policyId), ...payments].filter(isPremium).length
  if (payments.some(isPremium)) refuseTooManyPeriods(policy, premiums)
  for (const payment of payments) {
    const id = account.newId()
    const settles = isPremium(payment) && isDueBy(policy, payment.flow_date)
    account.put('policy_payments', id, { id, policy_id: policyId, ...payment, settles })
  }
}

export function removePayment(account: Account, id: string): void {
  if (!account.get('policy_payments', id)) fail(404, '记录不存在或已删除')
  account.remove('policy_payments', id)
}
