import { readFigure } from '@/api/numbers'
import type { Portfolio } from '@/api/portfolios'
import { shortenAmount } from '@/utils/format'

/** The texts for a portfolio's goal. The backend calculates the figures, in the goal's currency. */

/** Short currency symbols for goals. Other currencies are shown by their code. */
const symbols: Record<string, string> = {
  CNY: '¥',
  USD: '$',
  HKD: 'HK$',
  EUR: '€',
  JPY: '¥',
  GBP: '£',
  AUD: 'A$',
  CAD: 'C$',
  SGD: 'S$',
  CHF: 'CHF',
  MOP: 'MOP$',
}

export interface GoalDescription {
  amount: string
  /** E.g. "37.5%". */
  progress: string
  /** 0 to 100, for the progress bar. */
  filled: number
  reached: boolean
  remaining: string
}

export function hasGoal(portfolio: Portfolio): boolean {
  return Boolean(portfolio.goal_amount)
}

export function describeGoal(portfolio: Portfolio): GoalDescription {
  const progress = readFigure(portfolio.goal_progress) ?? 0
  const currency = portfolio.goal_currency || 'CNY'
  return {
    amount: shortAmount(portfolio.goal_amount ?? 0, currency),
    progress: `${progress.toFixed(1)}%`,
    filled: Math.min(100, Math.max(0, progress)),
    reached: progress >= 100,
    remaining: remainingText(portfolio.goal_remaining, progress, currency),
  }
}

/** The goal's progress for the list of portfolios; empty without a goal. */
export function goalShareText(portfolio: Portfolio): string {
  const progress = readFigure(portfolio.goal_progress)
  if (!hasGoal(portfolio) || progress === undefined) return ''
  return progress >= 100 ? ' · 目标 已达成' : ` · 目标 ${progress.toFixed(1)}%`
}

function remainingText(remaining: unknown, progress: number, currency: string): string {
  if (remaining == null) return progress >= 100 ? '已达成' : `${(100 - progress).toFixed(1)}%`
  const amount = readFigure(remaining)
  if (amount === undefined) return '--'
  return amount <= 0 ? '已达成' : shortAmount(amount, currency)
}

function shortAmount(value: number, currency: string): string {
  return (symbols[currency] ?? `${currency} `) + shortenAmount(Math.abs(value), { yi: false })
}
