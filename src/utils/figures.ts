import { readFigure } from '@/api/numbers'

/** Something was answered or chosen; 0 and false count as well. */
export const isGiven = <Value>(value: Value): value is Exclude<Value, null | undefined | ''> =>
  value !== null && value !== undefined && value !== ''

export type SignClass = 'up' | 'down' | 'neutral'

/** The class that colours a figure by the user's scheme of rises and falls. */
export function signClass(value: unknown): SignClass {
  const number = readFigure(value) ?? 0
  if (number === 0) return 'neutral'
  return number > 0 ? 'up' : 'down'
}

/** "+1.20%": a percentage with its sign; empty text when there is none. */
export function formatSignedPercent(value: unknown): string {
  const number = readFigure(value)
  if (number === undefined) return ''
  // Next to nothing is no loss.
  return `${number > 0 ? '+' : ''}${number.toFixed(2).replace('-0.00', '0.00')}%`
}

/** The rate of a day's profit. A service that doesn't tell one leaves the part that the profit is of the total. */
export function dayRateText(told: unknown, profit: number | undefined, total?: number | null): string {
  if (told !== undefined) return formatSignedPercent(told)
  return profit !== undefined && total && total > 0 ? formatSignedPercent((profit / total) * 100) : ''
}
