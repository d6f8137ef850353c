import type { LiabilitySummary } from '@/api/liabilities'
import { readFigure } from '@/api/numbers'
import { formatMoney } from '@/utils/format'

/** The texts of home's card with debts. */
export function describeDebts(summary: LiabilitySummary) {
  const display = summary.display_currency || 'CNY'
  /** An amount in the display currency, or in CNY if it couldn't be converted. */
  const money = (cny: unknown, shown: unknown) => {
    const displayValue = display === 'CNY' ? undefined : readFigure(shown)
    return displayValue === undefined
      ? formatMoney(readFigure(cny) ?? 0, 'CNY')
      : formatMoney(displayValue, display)
  }
  const next = readFigure(summary.next_monthly_amount)
  return {
    total: money(summary.total_outstanding, summary.display_total_outstanding),
    next: next === undefined ? '' : money(next, summary.display_next_monthly_amount),
    items: summary.top_items.map(({ id, name, principal, outstanding, cny_amount, display_outstanding }) => ({
      id,
      name,
      amount: money(cny_amount ?? outstanding, display_outstanding),
      repaid: principal > 0 ? `已还本金 ${(((principal - outstanding) / principal) * 100).toFixed(1)}%` : '',
    })),
    remaining: Math.max(0, summary.active_count - summary.top_items.length),
  }
}

/** The sample debts, in the format of the backend's response. */
export const demoDebts = (demo: {
  used: boolean
  total_outstanding: number
  categories: { name: string; amount: number }[]
}): LiabilitySummary => ({
  used_liability: demo.used,
  has_active: demo.categories.length > 0,
  total_outstanding: demo.total_outstanding,
  active_count: demo.categories.length,
  top_items: demo.categories.map(({ name, amount }) => ({
    id: '',
    name,
    principal: 0,
    outstanding: amount,
    cny_amount: amount,
    display_outstanding: null,
  })),
  next_monthly_amount: null,
  display_currency: 'CNY',
  display_total_outstanding: null,
  display_next_monthly_amount: null,
})
