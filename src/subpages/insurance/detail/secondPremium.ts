import {
  getInsurancePolicy,
  getPolicyCashFlows,
  type InsurancePolicy,
  type PolicyCashFlow,
} from '@/api/insurance'
import { showDialog } from '@/platform/dialogs'
import { findSamePayments } from '@/services/insurance/payments'
import { call } from '@/utils/call'

/** The data with which a premium form was opened. */
export interface OpenedSheet {
  policy: InsurancePolicy
  payments: PolicyCashFlow[]
  isCurrent?: true
}

/**
 * Two people may record the same premium: asks for confirmation before a period gets a second one. Compares with the
 * latest records, not with those on the page.
 */
export async function confirmSecond(days: string[], opened: OpenedSheet): Promise<boolean> {
  if (!opened.isCurrent) await fetchPayments(opened)
  const paid = findSamePayments(days, opened.policy, opened.payments)
  if (!paid.length) return true
  const same = paid.filter((date) => days.includes(date))
  const { confirm } = await showDialog({
    ...(same.length
      ? {
          title: '这些日期已有缴费记录',
          content: `${same.join('、')} 已经有保费记录。同一保单同一天可以有多笔（例如一次转账交了几期），确认继续添加？`,
        }
      : {
          title: '这一期已有缴费记录',
          content: `${paid.join('、')} 已经有保费记录。继续添加会多算一期，例如预缴了下一期。`,
        }),
    confirmText: '继续添加',
  })
  return confirm
}

async function fetchPayments(opened: OpenedSheet) {
  const { id } = opened.policy
  // If the connection is bad, use the records on the page.
  const silent = { errorDisplay: 'silent', timeout: 5000, retryCount: 0 } as const
  try {
    const [policy, payments] = await Promise.all([
      call(getInsurancePolicy, { id }, silent),
      call(getPolicyCashFlows, { id }, silent),
    ])
    Object.assign(opened, { policy, payments, isCurrent: true })
  } catch (failure) {
    console.warn('[secondPremium] 未能核对缴费记录:', failure)
  }
}
