import { toDay } from '../../src/api/days'

export interface DatedAmount {
  date: string
  amount: number
}

/**
 * The money-weighted annual return (XIRR) as a fraction. Payments are negative, receipts positive. Undefined if there
 * is no solution, or for less than a year.
 */
export function annualReturn(flows: DatedAmount[]): number | undefined {
  const first = flows[0]
  if (!first) return undefined
  const start = Math.min(...flows.map(({ date }) => toDay(date)))
  const cashFlows = flows.map(({ date, amount }) => ({ years: (toDay(date) - start) / 365, amount }))
  if (Math.max(...cashFlows.map(({ years }) => years)) < 1) return undefined
  if (!cashFlows.some(({ amount }) => amount < 0) || !cashFlows.some(({ amount }) => amount > 0))
    return undefined

  const presentValue = (rate: number) =>
    cashFlows.reduce((sum, move) => sum + move.amount / (1 + rate) ** move.years, 0)
  // There can be several solutions. For a gain, take the smallest positive one; for a loss, the negative one closest
  // to 0.
  const gained = presentValue(0) > 0
  let near = 0
  for (const step of [1.1, 1.3, 1.7, 3, 10, 100, 10_000]) {
    const far = gained ? step - 1 : 1 / step - 1
    if (presentValue(far) > 0 !== gained)
      return findZero(presentValue, Math.min(near, far), Math.max(near, far))
    near = far
  }
  return undefined
}

/**
 * Finds the rate at which the value is 0. The value is positive at `low` and negative at `high`. Combines bisection
 * with the secant method.
 */
function findZero(valueAt: (rate: number) => number, low: number, high: number): number {
  let atLow = valueAt(low)
  let atHigh = valueAt(high)
  for (let round = 0; round < 80 && high - low > 1e-9; round++) {
    const chord = low + ((high - low) * atLow) / (atLow - atHigh)
    const middle = round % 2 && chord > low && chord < high ? chord : (low + high) / 2
    const value = valueAt(middle)
    if (value > 0) {
      low = middle
      atLow = value
    } else {
      high = middle
      atHigh = value
    }
  }
  return (low + high) / 2
}
