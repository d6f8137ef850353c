/** A value as a number, whole; null when it is missing or no number. */
export function toFiniteNumberOrNull(value: unknown): number | null {
  if (value === undefined || value === null || value === '') return null
  const number = Number(value)
  return Number.isFinite(number) ? number : null
}

export type SignClass = 'up' | 'down' | 'neutral'

/** The class that colours a figure by the user's scheme of rises and falls. */
export function signClass(value: unknown): SignClass {
  const number = toFiniteNumberOrNull(value) ?? 0
  if (number === 0) return 'neutral'
  return number > 0 ? 'up' : 'down'
}

/** "+1.20%": a percentage with its sign; empty text when there is none. */
export function formatSignedPercent(value: unknown): string {
  const number = toFiniteNumberOrNull(value)
  if (number === null) return ''
  return `${number > 0 ? '+' : ''}${number.toFixed(2)}%`
}
