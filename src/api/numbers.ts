/** Arithmetic that app and backend share, so that their results are equal to the cent. */

/** Rounds halves away from zero, also if their binary value is slightly smaller, e.g. 1.005. */
export function round(value: number, decimals: number): number {
  const scale = 10 ** decimals
  const scaled = Math.abs(value) * scale
  // Compensates for binary rounding errors; at most 0.001, so that large numbers stay correct.
  const lacking = Math.min(scaled * 1e-12 + 1e-9, 1e-3)
  return (Math.sign(value) * Math.round(scaled + lacking)) / scale || 0
}

/** Whether two figures are equal to the cent. */
export const isClose = (one: number, other: number): boolean => Math.abs(one - other) < 0.005

/** Larger amounts are typing errors. */
export const maxFigure = 1e13

/**
 * Parses a number from the API, which may be a decimal text. Returns undefined unless the whole text is a number. For
 * numbers typed by users, the app has `readNumber`.
 */
export function readFigure(value: unknown): number | undefined {
  const text = typeof value === 'string' ? value.trim() : value
  const isDecimal = typeof text === 'string' && /^[-+]?(\d+\.?\d*|\.\d+)(e[-+]?\d+)?$/i.test(text)
  const number = typeof text === 'number' || isDecimal ? Number(text) : NaN
  return Number.isFinite(number) ? number : undefined
}

/** Rounds the total once, by default to the cent. Missing values count as 0. */
export const sum = (amounts: readonly (number | null | undefined)[], decimals = 2): number =>
  round(
    amounts.reduce<number>((total, amount) => total + (amount ?? 0), 0),
    decimals,
  )

/**
 * The basis for percentages. Negative parts, e.g. an overdrawn account, are ignored, so that no percentage exceeds
 * 100.
 */
export const sumOfPositive = (parts: number[]): number =>
  parts.reduce((owned, part) => owned + Math.max(0, part), 0)

/** In percent. */
export const shareOf = (part: number, owned: number): number => (part > 0 ? (part / owned) * 100 : 0)
