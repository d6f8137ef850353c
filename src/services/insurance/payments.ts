import { daysBetween, shiftMonths } from '@/api/days'
import {
  premiumMonths,
  type CashFlowDirection,
  type CashFlowType,
  type InsurancePolicy,
  type NewCashFlow,
  type PolicyCashFlow,
  type PolicyPayload,
} from '@/api/insurance'
import { numberOrZero } from '@/utils/numberInput'

/** The form for a payment: a new one, or one of several past premiums. */
export interface CashFlowForm {
  date: string
  amount: string
  type: CashFlowType
  direction: CashFlowDirection
  remark: string
}

type Problem<Field extends string> = { field: Field; text: string } | undefined

const amountOf = (text: string) => numberOrZero(text.replaceAll(',', ''))

export const emptyCashFlow = (
  { premium_amount }: Pick<InsurancePolicy, 'premium_amount'>,
  today: string,
): CashFlowForm => ({
  date: today,
  amount: premium_amount === null ? '' : Number(premium_amount).toFixed(2),
  type: 'premium',
  direction: 'out',
  remark: '',
})

export function cashFlowProblem({ date, amount }: CashFlowForm): Problem<'date' | 'amount'> {
  if (!date) return { field: 'date', text: '请选择日期' }
  return amountOf(amount) > 0 ? undefined : { field: 'amount', text: '请输入有效的金额' }
}

export function toCashFlow({ date, amount, type, direction, remark }: CashFlowForm): NewCashFlow {
  return {
    flow_date: date,
    flow_type: type,
    direction,
    amount: amountOf(amount),
    ...(remark.trim() && { remark: remark.trim() }),
  }
}

export interface PastPremium {
  flow_date: string
  amount: string
}

/** The premium per payment, for the form; empty if unknown. */
function formatPremiumAmount({ premium_amount }: Partial<PolicyPayload>): string {
  const premium = Number(premium_amount)
  return Number.isFinite(premium) && premium > 0 ? premium.toFixed(2) : ''
}

export const newCashFlowRow = (policy: Partial<PolicyPayload>): PastPremium => ({
  flow_date: '',
  amount: formatPremiumAmount(policy),
})

/** Adds a row, dated one period before the last one. */
export function appendBackfillRow(
  rows: PastPremium[],
  policy: Partial<PolicyPayload>,
  today = '',
): PastPremium[] {
  const last = rows.at(-1)
  const interval = premiumMonths(policy.premium_frequency ?? 'yearly')
  return [
    ...rows,
    {
      flow_date: last?.flow_date ? shiftMonths(last.flow_date, -interval) : today,
      amount: last?.amount || formatPremiumAmount(policy),
    },
  ]
}

export const areComplete = (rows: PastPremium[]): boolean =>
  rows.length > 0 && rows.every(({ flow_date, amount }) => flow_date && amountOf(amount) > 0)

export const sumOfRows = (rows: PastPremium[]): number =>
  rows.reduce((sum, { amount }) => sum + amountOf(amount), 0)

export const repeatedDate = (rows: PastPremium[]): string | undefined =>
  rows.find(({ flow_date }, index) => rows.findIndex((row) => row.flow_date === flow_date) < index)?.flow_date

export const isPremium = ({ direction, flow_type }: Pick<NewCashFlow, 'direction' | 'flow_type'>) =>
  direction === 'out' && flow_type === 'premium'

/**
 * Returns the dates of recorded premiums that may be the same payments as those on `days`: on the same day, or, if a
 * payment isn't for the next due date, within half a period.
 */
export function findSamePayments(
  days: string[],
  { premium_frequency, next_payment_date: due }: InsurancePolicy,
  recorded: PolicyCashFlow[],
): string[] {
  const half = premiumMonths(premium_frequency) * 15
  const settled = days.filter((day) => !due || daysBetween(day, due) >= half)
  const paid = recorded.filter(isPremium).map(({ flow_date }) => flow_date)
  return [...new Set(paid)].filter(
    (date) => days.includes(date) || settled.some((day) => Math.abs(daysBetween(day, date)) < half),
  )
}

export const toPremiums = (rows: PastPremium[]): PastPremium[] =>
  rows.map(({ flow_date, amount }) => ({ flow_date, amount: amountOf(amount).toFixed(2) }))

/** The notice when the first recorded premium replaces the typed number of paid periods. */
export function periodsNotice(
  before: InsurancePolicy,
  after: InsurancePolicy | undefined,
): string | undefined {
  const wasTyped = !before.premium_flow_count && before.paid_periods > 0
  if (!wasTyped || !after?.premium_flow_count) return undefined
  return (
    `这张保单之前手填的是 ${before.paid_periods} 期。现在开始有缴费记录了，` +
    `期数改为按记录条数自动算（当前 ${after.paid_periods} 期）。` +
    '漏记的年份可以用「缴费记录 → 补录」补齐，金额也会一起对上。'
  )
}
