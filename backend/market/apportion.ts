import { round } from '../../src/api/numbers'

/**
 * Parts of an amount by their weights, rounded so that any neighbours add up to what they have together: a share, an
 * industry and the whole all agree with amount times weight to the last decimal.
 */
export function apportion(amount: number, weights: number[], whole: number): number[] {
  let reached = 0
  let given = 0
  return weights.map((weight) => {
    reached += weight
    const due = round((amount * reached) / whole, 2)
    const part = round(due - given, 2)
    given = due
    return part
  })
}
