import { shiftMonths } from '../../../src/api/days'
import { round } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { ApiError, fail } from '../../input/apiError'
import { oneOf, readDate, readInteger, readNumber, readText, type Body } from '../../input/body'
import type { StoredLiability, StoredRepaymentPlan } from '../../schema/liabilities'
import { sendNotification } from '../messages/messages'
import { requirePayer } from '../trades/payer'
import { debtOf, monthlyInterest, movementsOf, repay, requireLiability } from './liabilities'

/**
 * The repayment plan of a debt. While the debt is paid off, its plan is reported as completed; it continues if the
 * debt is open again.
 */
export function planOf(account: Account, liability: string): StoredRepaymentPlan | undefined {
  const plan = account.list('repayment_plans').find(({ liability_id }) => liability_id === liability)
  return plan && debtOf(account, liability).settled ? { ...plan, status: 'completed' } : plan
}

export const requirePlan = (account: Account, id: unknown): StoredRepaymentPlan =>
  account.get('repayment_plans', id) ?? fail(404, '还款计划不存在或已取消')

export function planRecord({ liability_id: _liability, next_date: _next, ...plan }: StoredRepaymentPlan) {
  return plan
}

/** The first date after `date` that falls on this day of the month. */
function nextDay(date: string, day: number): string {
  const same = shiftMonths(date, 0, day)
  return same > date ? same : shiftMonths(date, 1, day)
}

/** A debt has one plan. A new one replaces a completed one. */
function removeCompletedPlan(account: Account, liabilityId: string) {
  const existing = planOf(account, liabilityId)
  if (existing?.status === 'completed') account.remove('repayment_plans', existing.id)
  else if (existing) fail(409, '该负债已有还款计划')
}

function checkInstalment(account: Account, liability: StoredLiability, monthly: number) {
  if (monthly <= 0) fail(422, '请输入有效的月还款金额')
  const { amount, interest_amount } = instalment(liability, debtOf(account, liability.id).owed, monthly)
  if (interest_amount && amount <= interest_amount)
    fail(422, `月还款金额须大于每月利息 ${interest_amount.toFixed(2)}，否则越还越多`)
}

/** The date of the next instalment, for a changed plan or a new one. */
function dueDate(
  account: Account,
  { liability_id, start_date, day_of_month: day }: Omit<StoredRepaymentPlan, 'next_date'>,
  before?: StoredRepaymentPlan,
): string {
  if (before?.day_of_month === day) return before.next_date
  const { today } = account
  const isPaid = movementsOf(account, liability_id).some(
    ({ txn_type, txn_date }) => txn_type === 'repayment' && txn_date.startsWith(today.slice(0, 7)),
  )
  // This month's instalment was paid already, so the new day applies from the next month on.
  if (before && isPaid) return nextDay(shiftMonths(today, 0, 28), day)
  return nextDay(start_date > today ? start_date : today, day)
}

export function savePlan(account: Account, liabilityId: string, body: Body, before?: StoredRepaymentPlan) {
  const liability = requireLiability(account, liabilityId)
  if (!before) removeCompletedPlan(account, liabilityId)
  const plan_mode = oneOf(body.plan_mode, ['fixed', 'manual'], '计划模式')
  const monthly = readNumber(body.monthly_amount, '月还款金额') ?? 0
  if (plan_mode === 'fixed') checkInstalment(account, liability, monthly)
  const day = readInteger(body.day_of_month, '还款日', 1, 28) ?? fail(422, '请选择还款日')
  const changed = {
    id: before?.id ?? account.newId(),
    liability_id: liability.id,
    status: before?.status ?? ('active' as const),
    plan_mode,
    monthly_amount: plan_mode === 'fixed' ? round(monthly, 2) : 0,
    day_of_month: day,
    start_date: body.start_date ? readDate(body.start_date, '开始日期') : account.today,
    linked_asset_id: body.linked_asset_id
      ? requirePayer(account, body.linked_asset_id, liability.original_currency).id
      : null,
    remark: readText(body.remark, '备注').trim(),
  }
  const plan: StoredRepaymentPlan = { ...changed, next_date: dueDate(account, changed, before) }
  account.put('repayment_plans', plan.id, plan)
  return plan
}

/** Instalments that fell due while the plan was paused are skipped. */
export function resumePlan(account: Account, plan: StoredRepaymentPlan) {
  const { today } = account
  const next_date = plan.next_date > today ? plan.next_date : nextDay(today, plan.day_of_month)
  account.put('repayment_plans', plan.id, { ...plan, status: 'active', next_date })
}

/**
 * An instalment covers the month's interest first. Unpaid interest is added to the debt; the last instalment pays the
 * rest.
 */
export function instalment({ annual_rate }: StoredLiability, owed: number, monthly: number) {
  const interest = monthlyInterest(owed, annual_rate)
  return { amount: Math.min(monthly, round(owed + interest, 2)), interest_amount: interest }
}

export function dueInstalments(account: Account) {
  return account
    .list('repayment_plans')
    .filter(({ plan_mode, status }) => plan_mode === 'fixed' && status === 'active')
    .filter(({ next_date }) => next_date <= account.today)
    .map((plan) => ({
      date: plan.next_date,
      record: `repayment_plans ${plan.id}`,
      book: () => payInstalment(account, plan),
    }))
}

function payInstalment(account: Account, plan: StoredRepaymentPlan) {
  const liability = requireLiability(account, plan.liability_id)
  const { linked_asset_id, next_date: txn_date, remark } = plan
  const { owed } = debtOf(account, liability.id)
  if (owed > 0) {
    const { annual_rate } = liability
    const { amount } = instalment(liability, owed, plan.monthly_amount)
    const paid = { amount, interest_amount: 0, annual_rate, txn_date, remark }
    try {
      account.transaction(() => repay(account, liability.id, { ...paid, linked_asset_id }))
    } catch (error) {
      if (!(error instanceof ApiError)) throw error
      // The bank has been paid, even if the asset in the ledger can't pay: record the repayment without an asset.
      const hint = [remark, '未能从关联资产扣款，请核对'].filter(Boolean).join('；')
      repay(account, liability.id, { ...paid, linked_asset_id: null, remark: hint })
      const { id, name } = liability
      sendNotification(account, {
        date: txn_date,
        type: 'important',
        about: `payer ${id}`,
        title: '还款未能从关联资产扣款',
        content: `「${name}」${txn_date} 的还款已记录，但没能从关联资产扣款：${error.message}。`,
        page: '/subpages/liability/detail/detail',
        params: { id, tab: 'transactions' },
      })
    }
  }
  account.put('repayment_plans', plan.id, {
    ...plan,
    next_date: nextDay(txn_date, plan.day_of_month),
  })
}
