/** The arithmetic that app and backend must share, so that both sides of a figure agree to the cent. */

/** Halves go away from zero, also those that a binary number holds just below the half. */
export function round(value: number, decimals: number): number {
  const scale = 10 ** decimals
  const scaled = Math.abs(value) * scale
  // What sums of binary numbers may lack; never so much that a whole large number gains one.
  const lacking = Math.min(scaled * 1e-12 + 1e-9, 1e-3)
  return (Math.sign(value) * Math.round(scaled + lacking)) / scale || 0
}

/** Nobody owns or owes more: whoever types it has slipped. */
export const largestFigure = 1e13

/**
 * The one reader of numbers that travel: they come as numbers or as decimal texts, and are read whole or not at all.
 * What people type goes through `readNumber` of the app.
 */
export function readFigure(value: unknown): number | undefined {
  const text = typeof value === 'string' ? value.trim() : value
  const isDecimal = typeof text === 'string' && /^[-+]?(\d+\.?\d*|\.\d+)(e[-+]?\d+)?$/i.test(text)
  const number = typeof text === 'number' || isDecimal ? Number(text) : NaN
  return Number.isFinite(number) ? number : undefined
}

/** Rounded once, money to the cent. What isn't known adds nothing. */
export const sum = (amounts: readonly (number | null | undefined)[], decimals = 2): number =>
  round(
    amounts.reduce<number>((total, amount) => total + (amount ?? 0), 0),
    decimals,
  )

/** What a share is taken of. What is overdrawn has no share itself, and never pushes one beyond 100 %. */
export const sumOfPositive = (parts: number[]): number =>
  parts.reduce((owned, part) => owned + Math.max(0, part), 0)

/** In percent. */
export const shareOf = (part: number, owned: number): number => (part > 0 ? (part / owned) * 100 : 0)
