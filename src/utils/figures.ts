import { readFigure } from '@/api/numbers'

/** Whether a value is present; 0 and false count as present. */
export const isGiven = <Value>(value: Value): value is Exclude<Value, null | undefined | ''> =>
  value !== null && value !== undefined && value !== ''

export type SignClass = 'up' | 'down' | 'neutral'

/** The CSS class for a gain, a loss or neither. The user chooses the colours. */
export function signClass(value: unknown): SignClass {
  const number = readFigure(value) ?? 0
  if (number === 0) return 'neutral'
  return number > 0 ? 'up' : 'down'
}

/** E.g. "+1.20%"; "" without a value. */
export function formatSignedPercent(value: unknown): string {
  const number = readFigure(value)
  if (number === undefined) return ''
  // Don't show a tiny negative value as "-0.00%".
  return `${number > 0 ? '+' : ''}${number.toFixed(2).replace('-0.00', '0.00')}%`
}

/** The rate of return of a day. If the backend sends none, it is calculated from the profit and the total. */
export function dayRateText(rate: unknown, profit: number | undefined, total?: number | null): string {
  if (rate !== undefined) return formatSignedPercent(rate)
  return profit !== undefined && total && total > 0 ? formatSignedPercent((profit / total) * 100) : ''
}
