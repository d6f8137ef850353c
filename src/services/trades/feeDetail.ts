import type { FeeDetail } from '@/api/trades'
import { numberOrZero } from '@/utils/numberInput'

export type FeeDirection = 'buy' | 'sell'

/** What a change of the breakdown tells: nothing typed is no breakdown. */
export interface FeeDetailChange {
  total: number
  detail: FeeDetail | null
}

export const noFeeDetail: FeeDetailChange = { total: 0, detail: null }

/** The items whose texts are numbers other than 0, with their sum. */
export function buildFeeDetail(
  scene: string,
  direction: FeeDirection,
  amounts: ReadonlyMap<string, string>,
): FeeDetailChange {
  const items = [...amounts]
    .map(([key, text]) => ({ key, amount: numberOrZero(text) }))
    .filter((item) => item.amount !== 0)
  if (items.length === 0) return noFeeDetail
  const total = items.reduce((sum, item) => sum + item.amount, 0)
  return { total, detail: { v: 1, market: scene, direction, currency: 'CNY', items, total } }
}
