import type { PriceAnchor } from '@/records/market'
import { toFiniteNumberOrNull } from '@/utils/figures'
import { request } from '@/utils/request'

export type AnchorDirection = PriceAnchor['direction']

export interface AnchorInput {
  direction: AnchorDirection
  anchor_price: number
  remark: string
  notify_enabled: boolean
}

const anchorPath = (id: string) => `/price-anchors/${encodeURIComponent(id)}`
const assetAnchorsPath = (assetId: string) => `/assets/${encodeURIComponent(assetId)}/price-anchors`

export async function getPriceAnchors(assetId: string): Promise<PriceAnchor[]> {
  const answer = await request<PriceAnchor[] | { data?: PriceAnchor[] } | null>({
    url: assetAnchorsPath(assetId),
  })
  const list = Array.isArray(answer) ? answer : answer?.data
  return Array.isArray(list) ? list : []
}

export function createPriceAnchor(assetId: string, data: AnchorInput): Promise<unknown> {
  return request({ url: assetAnchorsPath(assetId), method: 'POST', data })
}

export function updatePriceAnchor(
  id: string,
  data: Omit<AnchorInput, 'direction'> | { status: 'active' },
): Promise<unknown> {
  return request({ url: anchorPath(id), method: 'PUT', data })
}

export function deletePriceAnchor(id: string): Promise<unknown> {
  return request({ url: anchorPath(id), method: 'DELETE' })
}

export interface AnchorStatus {
  text: string
  className: 'triggered' | 'near' | 'neutral'
}

/** How far the price still has to move, or that it has crossed the anchor. `gap` is in per cent, signed. */
export function getAnchorStatusText(direction: string | null | undefined, gap: unknown): AnchorStatus {
  const distance = toFiniteNumberOrNull(gap)
  if (distance === null) return { text: '--', className: 'neutral' }
  const isBuy = direction === 'buy'
  const size = `${Math.abs(distance).toFixed(2)}%`
  if (isBuy ? distance <= 0 : direction === 'sell' && distance >= 0) {
    return { text: `${isBuy ? '已跌破' : '已涨破'} ${size}`, className: 'triggered' }
  }
  return {
    text: `${isBuy ? '需跌' : '需涨'} ${size}`,
    className: Math.abs(distance) <= 10 ? 'near' : 'neutral',
  }
}

/** The gap of the latest price from the price being typed; until there is one, the stored anchor's. */
export function anchorDeviation(
  direction: AnchorDirection,
  typedPrice: string,
  latestPrice: number | null,
  anchor: PriceAnchor | undefined,
): AnchorStatus {
  const price = toFiniteNumberOrNull(typedPrice.trim())
  if (price === null || price <= 0 || latestPrice === null) {
    return getAnchorStatusText(direction, anchor?.deviation_pct)
  }
  return getAnchorStatusText(direction, ((latestPrice - price) / price) * 100)
}
