import { round } from '../../src/api/numbers'

/**
 * Splits an amount by weights. Rounding errors are carried over, so that the sum of consecutive parts, e.g. of an
 * industry, is at most a cent off.
 */
export function apportion(amount: number, weights: number[], whole: number): number[] {
  let reached = 0
  let distributed = 0
  return weights.map((weight) => {
    reached += weight
    const due = round((amount * reached) / whole, 2)
    const part = round(due - distributed, 2)
    distributed = due
    return part
  })
}
