import { formatShare, shortenAmount } from '@/utils/format'
import type { ChartContext } from './context'

export const hiddenAmount = '****'

/** Rounds to a whole amount, e.g. "12,346". */
export function wholeAmount(value: unknown): string {
  if (value == null || value === '' || !Number.isFinite(Number(value))) return '--'
  const rounded = Math.round(Number(value)) || 0
  return String(rounded).replace(/\B(?=(\d{3})+$)/g, ',')
}

/** "1.23亿", "1.2万" or "123"; negative amounts are never shortened. */
export function shortAmount(value: unknown, yi: 1 | 2 | false = 2): string {
  const amount = Number(value) || 0
  return amount < 0 ? amount.toFixed(0) : shortenAmount(amount, { yi })
}

/** Like `shortAmount`, but never uses "亿". */
export const tenThousandAmount = (value: unknown): string => shortAmount(value, false)

/** An amount for labels and tooltips: with the currency symbol, or masked. */
export function shownAmount(text: string, context: ChartContext): string {
  return context.hideAssets ? hiddenAmount : context.currencyPrefix + text
}

export function percentOf(value: number, total: number): string {
  return total ? formatShare((value / total) * 100) : '0.0'
}
