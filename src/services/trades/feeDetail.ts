import type { FeeDetail } from '@/api/trades'
import { numberOrZero } from '@/utils/numberInput'

export type FeeDirection = 'buy' | 'sell'

/** The itemised fees after a change; `detail` is null if nothing is typed. */
export interface FeeDetailChange {
  total: number
  detail: FeeDetail | null
}

export const noFeeDetail: FeeDetailChange = { total: 0, detail: null }

/** The items with an amount other than 0, and their total. */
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
