import { round } from '../../src/api/numbers'
import type { Money } from './position'
import type { Valuation } from './valuation'

/** A profit as a percentage of its base. Both must be in the same currency. */
export const rateOf = (profit: number | undefined, base: number | undefined): number | undefined =>
  profit !== undefined && base !== undefined && base > 0 ? round((profit / base) * 100, 2) : undefined

/** The cost of the units that are still held: the base of their profit. */
export function positionBase({ position, cost, value }: Valuation): Money | undefined {
  return position && (cost ?? { own: value.own - position.own, cny: value.cny - position.cny })
}

/** A percentage, rounded down, so that 100 % is only shown if the goal is reached. */
export const progressTo = (goal: number, reached: number): number =>
  Math.floor(round((reached / goal) * 10_000, 6)) / 100
