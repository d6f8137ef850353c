import { shiftMonths } from '@/api/days'
import type { Liability, LiabilityTransaction, LiabilityType } from '@/api/liabilities'
import { readFigure, sum } from '@/api/numbers'

interface DebtKind {
  value: LiabilityType
  label: string
  shortLabel: string
  /** The colour of the badge in the list of debts. */
  color: string
  /** The icon and its colours, for a debt's own page and the balance sheet. */
  icon: string
  tint: string
  disc: string
}

/** The types of debts with their names and icons, in display order. */
export const liabilityTypes: DebtKind[] = [
  {
    value: 'mortgage',
    label: '房贷',
    shortLabel: '房贷',
    color: '#2979ff',
    icon: 'home',
    tint: '#0052D9',
    disc: '#E8F0FE',
  },
  {
    value: 'car_loan',
    label: '车贷',
    shortLabel: '车贷',
    color: '#18bc37',
    icon: 'car',
    tint: '#2BA471',
    disc: '#E8F8EF',
  },
  {
    value: 'credit_card',
    label: '信用卡',
    shortLabel: '信用卡',
    color: '#e43d33',
    icon: 'wallet',
    tint: '#E37318',
    disc: '#FEF0E0',
  },
  {
    value: 'consumer_loan',
    label: '消费贷',
    shortLabel: '消费贷',
    color: '#f3a73f',
    icon: 'shop',
    tint: '#8B5CF6',
    disc: '#F0E8FE',
  },
  {
    value: 'personal_loan',
    label: '个人借款',
    shortLabel: '借款',
    color: '#722ED1',
    icon: 'user',
    tint: '#D54941',
    disc: '#FDE8E8',
  },
  {
    value: 'other',
    label: '其他',
    shortLabel: '其他',
    color: '#999',
    icon: 'more',
    tint: '#666',
    disc: '#F0F0F0',
  },
]
export const liabilityTypeOf = (type: string | undefined) =>
  liabilityTypes.find(({ value }) => value === type) ?? liabilityTypes.at(-1)!

export const statusLabels: Record<string, string> = { active: '进行中', closed: '已结清' }

export function reminderText(advanceDays: number | null | undefined): string {
  const days = advanceDays ?? 1
  if (days < 0) return '不通知'
  return days === 0 ? '当天提醒' : `提前 ${days} 天通知`
}

const figure = (value: unknown) => readFigure(value) ?? 0

/** The repaid part of the principal, in percent with one decimal. */
export function repaidPercent({ principal, outstanding_amount }: Liability): string {
  const borrowed = figure(principal)
  const repaid = Math.max(0, borrowed - figure(outstanding_amount))
  return (borrowed > 0 ? Math.min(100, (repaid / borrowed) * 100) : 0).toFixed(1)
}

export interface DebtTotals {
  currency: string
  total: number
  /** In CNY, for percentages. */
  cny: number
  repaidPercent: string
}

/** The total of all open debts, each converted at its own exchange rate. */
export function debtTotals(liabilities: Liability[]): DebtTotals {
  const active = liabilities.filter(({ status }) => status === 'active')
  const cny = sum(active.map(({ cny_amount }) => figure(cny_amount)))
  const currency = liabilities[0]?.display_currency || 'CNY'
  const rates = new Map([['CNY', 1]])
  for (const { original_currency, cny_amount, outstanding_amount } of liabilities) {
    const owed = figure(outstanding_amount)
    if (owed > 0) rates.set(original_currency, figure(cny_amount) / owed)
  }
  // A foreign debt without an outstanding amount has no exchange rate.
  const convertible = active.filter(({ original_currency }) => rates.has(original_currency))
  const inCny = (amount: unknown, { original_currency }: Liability) =>
    figure(amount) * rates.get(original_currency)!
  const borrowed = sum(convertible.map((debt) => inCny(debt.principal, debt)))
  const owed = sum(convertible.map((debt) => inCny(debt.outstanding_amount, debt)))
  return {
    currency,
    total: currency === 'CNY' ? cny : sum(active.map((debt) => figure(debt.display_outstanding_amount))),
    cny,
    repaidPercent: borrowed > 0 ? (((borrowed - owed) / borrowed) * 100).toFixed(1) : '0.0',
  }
}

export function shareOfDebts({ cny_amount }: Liability, { cny }: DebtTotals): string {
  return cny > 0 ? ((figure(cny_amount) / cny) * 100).toFixed(1) : ''
}

/** The outstanding amount in the user's currency, if the debt has another currency. */
export function convertedDebt(liability: Liability): { amount: number; currency: string } | undefined {
  const { original_currency: ownCurrency, display_currency: display = 'CNY' } = liability
  if (display === ownCurrency) return undefined
  const amount = display === 'CNY' ? liability.cny_amount : liability.display_outstanding_amount
  return figure(amount) ? { amount: figure(amount), currency: display } : undefined
}

export interface LastRepayment {
  amount: number
  interest: number
  date: string
  remark: string
  assetId?: string
}

/** The latest repayment; of several on one day, the one recorded last. */
export function pickLastRepayment(movements: LiabilityTransaction[]): LastRepayment | undefined {
  const keyOf = ({ txn_date, create_time }: LiabilityTransaction) => `${txn_date ?? ''} ${create_time ?? ''}`
  const last = movements
    .filter(({ txn_type }) => txn_type === 'repayment')
    .reduce<LiabilityTransaction | undefined>(
      (best, next) => (!best || keyOf(next) > keyOf(best) ? next : best),
      undefined,
    )
  return (
    last && {
      amount: figure(last.amount),
      interest: figure(last.interest_amount),
      date: last.txn_date ?? '',
      remark: last.remark ?? '',
      assetId: last.linked_counterpart?.asset_id,
    }
  )
}

/** The latest due date without a repayment; today if there is none. */
export function dueRepaymentDate(
  { repayment_day }: Pick<Liability, 'repayment_day'>,
  last: LastRepayment | undefined,
  today: string,
): string {
  const day = repayment_day || Number(last?.date.slice(8))
  if (!day) return today
  const thisMonth = shiftMonths(today, 0, day)
  const due = thisMonth <= today ? thisMonth : shiftMonths(today, -1, day)
  // A repayment in the month of the due date counts for that date, even if it was earlier.
  return last && last.date.slice(0, 7) >= due.slice(0, 7) ? today : due
}

/** How the transactions of a debt are displayed. The sign depends on the type. */
export const movementLooks: Record<
  string,
  { label: string; icon: string; sign: (amount: number) => string }
> = {
  init: { label: '初始', icon: 'plus', sign: () => '' },
  repayment: { label: '还款', icon: 'minus', sign: () => '-' },
  adjust: { label: '修正', icon: 'edit', sign: (amount) => (amount >= 0 ? '+' : '-') },
  close: { label: '结清', icon: 'check', sign: () => '-' },
}
