import type { FeeDetail, FeeItem, FeeItemsAnswer } from '@/records/trades'
import { readNumber } from '@/utils/numberInput'
import { request } from '@/utils/request'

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
    .map(([key, text]) => ({ key, amount: readNumber(text) ?? 0 }))
    .filter((item) => item.amount !== 0)
  if (items.length === 0) return noFeeDetail
  const total = items.reduce((sum, item) => sum + item.amount, 0)
  return { total, detail: { v: 1, market: scene, direction, currency: 'CNY', items, total } }
}

/** The fee items of a scene and a direction; none when the list can't be had. */
export async function fetchFeeItems(scene: string, direction: FeeDirection): Promise<FeeItem[]> {
  try {
    const answer = await request<FeeItemsAnswer & { data?: FeeItemsAnswer }>({
      url: '/config/fee-items',
      params: { scene, direction },
      hideErrorToast: true,
    })
    return (answer?.scenes ?? answer?.data?.scenes)?.[scene]?.[direction] ?? []
  } catch {
    return []
  }
}
