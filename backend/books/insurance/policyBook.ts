import { periodsOf, type NewCashFlow } from '../../../src/api/insurance'
import type { Account } from '../../accounts/account'
import { fail } from '../../input/apiError'
import type { DayWorth, StoredPolicy, StoredPayment } from '../../schema/insurance'

export const requirePolicy = (account: Account, id: unknown): StoredPolicy =>
  account.get('policies', id) ?? fail(404, '保单不存在或已删除')

export const paymentsOf = (account: Account, policyId: string): StoredPayment[] =>
  account.list('policy_payments').filter(({ policy_id }) => policy_id === policyId)

/** Only payments to the insurer count as paid periods. */
export const isPremium = ({ flow_type, direction }: Pick<NewCashFlow, 'flow_type' | 'direction'>) =>
  flow_type === 'premium' && direction === 'out'

/** Whether the cover has ended or the policy was surrendered. The end date is still covered. */
export const hasEnded = (policy: StoredPolicy, today: string): boolean =>
  policy.surrendered_on !== null || (policy.coverage_end_date !== null && policy.coverage_end_date < today)

export const valueOf = (worth: DayWorth[]): number => worth.at(-1)?.value ?? 0

export function refuseTooManyPeriods(policy: StoredPolicy, paid: number): void {
  const total = periodsOf(policy.premium_frequency, policy.payment_years)
  // A policy with a single premium has no payment years that the user could change.
  const limit = policy.premium_frequency === 'single' ? '缴费方式' : '缴费年限'
  if (total !== null && paid > total) fail(422, `已缴期数不能超过 ${total} 期，可先修改${limit}`)
}
