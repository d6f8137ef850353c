/**
 * The one reader of typed numbers: whole or not at all. A unit may stand behind the number ("12 元");
 * "1,234" and "1.2.3" are no numbers, and never read as 1 or 1.2.
 */
export function readNumber(value: unknown): number | undefined {
  if (typeof value === 'number') return Number.isFinite(value) ? value : undefined
  if (typeof value !== 'string') return undefined
  const match = /^\s*([+-]?(?:\d+\.?\d*|\.\d+))\s*([^\d\s.,，。+-].*)?$/.exec(value)
  return match ? Number(match[1]) : undefined
}
