import {
  getInsurancePolicy,
  getPolicyCashFlows,
  type InsurancePolicy,
  type PolicyCashFlow,
} from '@/api/insurance'
import { showDialog } from '@/platform/dialogs'
import { paidNear } from '@/services/insurance/payments'
import { call } from '@/utils/call'

/** What a form for premiums is opened for. */
export interface Opened {
  policy: InsurancePolicy
  known: PolicyCashFlow[]
  isCurrent?: true
}

/**
 * Who pays and who keeps the books may both record a premium: asks before a period that has one gets another. What
 * counts are the books as they are before anything is sent from the form, not as its page shows them.
 */
export async function confirmSecond(days: string[], opened: Opened): Promise<boolean> {
  if (!opened.isCurrent) await lookAgain(opened)
  const paid = paidNear(days, opened.policy, opened.known)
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

async function lookAgain(opened: Opened) {
  const { id } = opened.policy
  // On a bad line what the page shows has to do.
  const silent = { errorDisplay: 'silent', timeout: 5000, retryCount: 0 } as const
  try {
    const [policy, known] = await Promise.all([
      call(getInsurancePolicy, { id }, silent),
      call(getPolicyCashFlows, { id }, silent),
    ])
    Object.assign(opened, { policy, known, isCurrent: true })
  } catch (failure) {
    console.warn('[secondPremium] 未能核对缴费记录:', failure)
  }
}
