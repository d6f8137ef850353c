import type { CostExcludedReason, IndexTrade } from '../../../src/api/indexes'
import { round } from '../../../src/api/numbers'

type Traded = Pick<IndexTrade, 'direction' | 'amount' | 'point'>

export function netPurchases<Key extends string>(
  trades: ({ direction: IndexTrade['direction'] } & Record<Key, number>)[],
  key: Key,
): number {
  let sum = 0
  for (const trade of trades) sum += trade.direction === 'buy' ? trade[key] : -trade[key]
  return round(sum, 2)
}

/** Index units: each amount divided by the index level on its day; purchases minus sales. */
function unitsOf(trades: Traded[]): number {
  let sum = 0
  for (const { direction, amount, point } of trades) sum += (direction === 'buy' ? amount : -amount) / point!
  return sum
}

/**
 * Why a current holding isn't included in the average purchase level. Null if it has sold more index units than it
 * bought; undefined if it is included.
 */
function reasonOf(trades: Traded[]): CostExcludedReason | null | undefined {
  if (!trades.some(({ direction }) => direction === 'buy')) return 'no_buy'
  if (netPurchases(trades, 'amount') <= 0) return 'net_sell'
  if (trades.some(({ point }) => !point)) return 'point_missing'
  return unitsOf(trades) > 0 ? undefined : null
}

/** Like `reasonOf`, but also for closed positions. */
export const exclusionReason = (trades: Traded[], isCleared: boolean) =>
  isCleared ? 'cleared' : reasonOf(trades)

/**
 * The average index level of the user's purchases. Sales reduce it if they were profitable: net investment divided by
 * net index units.
 */
export function costPoint(trades: Traded[]): number | null {
  const units = unitsOf(trades)
  return units > 0 ? round(netPurchases(trades, 'amount') / units, 2) : null
}
