import { round } from '../../src/api/numbers'
import type { Money } from './position'
import type { Valuation } from './valuation'

/** A profit in percent of what it was made on; both in the currency in which the profit is shown. */
export const rateOf = (profit: number | undefined, base: number | undefined): number | undefined =>
  profit !== undefined && base !== undefined && base > 0 ? round((profit / base) * 100, 2) : undefined

/** What the profit of the units held now was made on. */
export function positionBase({ position, cost, value }: Valuation): Money | undefined {
  return position && (cost ?? { own: value.own - position.own, cny: value.cny - position.cny })
}

/** In percent, rounded down: a goal that misses a cent isn't reached. */
export const progressTo = (goal: number, reached: number): number =>
  Math.floor(round((reached / goal) * 10_000, 6)) / 100
