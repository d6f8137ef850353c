import type { CostExcludedReason, IndexTrade } from '../../../src/api/indexes'
import { round } from '../../../src/api/numbers'

type Traded = Pick<IndexTrade, 'direction' | 'amount' | 'point'>

/** Money in, less money out. */
export function investedBy<Key extends string>(
  trades: ({ direction: IndexTrade['direction'] } & Record<Key, number>)[],
  key: Key,
): number {
  let sum = 0
  for (const trade of trades) sum += trade.direction === 'buy' ? trade[key] : -trade[key]
  return round(sum, 2)
}

/** Points bought with that money, less points sold. */
function unitsOf(trades: Traded[]): number {
  let sum = 0
  for (const { direction, amount, point } of trades) sum += (direction === 'buy' ? amount : -amount) / point!
  return sum
}

/** Why a holding that is still held has no cost point; null where it has sold more points than it bought. */
function reasonOf(trades: Traded[]): CostExcludedReason | null | undefined {
  if (!trades.some(({ direction }) => direction === 'buy')) return 'no_buy'
  if (investedBy(trades, 'amount') <= 0) return 'net_sell'
  if (trades.some(({ point }) => !point)) return 'point_missing'
  return unitsOf(trades) > 0 ? undefined : null
}

/** Undefined when the holding is part of the cost point. */
export const excludedBecause = (trades: Traded[], isCleared: boolean) =>
  isCleared ? 'cleared' : reasonOf(trades)

/**
 * The average level at which an index was bought through all holdings that are part of it. What a sale brought is taken
 * off, so that profits lower the cost: money in less money out, over points bought less points sold.
 */
export function costPoint(trades: Traded[]): number | null {
  const units = unitsOf(trades)
  return units > 0 ? round(investedBy(trades, 'amount') / units, 2) : null
}
