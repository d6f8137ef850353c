import type { PriceAnchor } from '@/api/market'
import { readFigure } from '@/api/numbers'
import { formatAmount, formatGroupedPrice } from '@/utils/format'
import { numberOrZero } from '@/utils/numberInput'
import { storage } from '@/utils/storage'

export type AnchorDirection = PriceAnchor['direction']

export interface AnchorStatus {
  text: string
  className: 'triggered' | 'near' | 'neutral'
}

/**
 * How far the price still has to move from where it is, or how far it has crossed the anchor. `gap` is what the price
 * is above the anchor, in per cent of that.
 */
export function getAnchorStatusText(direction: string | null | undefined, gap: unknown): AnchorStatus {
  const distance = readFigure(gap)
  if (distance === undefined) return { text: '--', className: 'neutral' }
  const isBuy = direction === 'buy'
  const size = (percent: number) => `${Math.abs(percent).toFixed(2)}%`
  if (isBuy ? distance <= 0 : direction === 'sell' && distance >= 0) {
    return { text: `${isBuy ? '已跌破' : '已涨破'} ${size(distance)}`, className: 'triggered' }
  }
  const still = distance / (1 + distance / 100)
  return {
    text: `${isBuy ? '需跌' : '需涨'} ${size(still)}`,
    className: Math.abs(still) <= 10 ? 'near' : 'neutral',
  }
}

/** Whether a new anchor reminds: that is what it is for, unless the user last wanted none to. */
export const getPriceAnchorNotifyDefault = () => storage.get('price_anchor_notify_default') !== false

/** Small prices move in small steps: a fund at 1.2345, a share at 0.0850; one at 76.87 needs no more. */
export function formatAnchorPrice(value: unknown): string {
  const price = readFigure(value)
  if (price === undefined) return '--'
  return price >= 1 && price < 100 ? formatGroupedPrice(price) : formatAmount(price, price < 1 ? 4 : 2)
}

/** The gap of the latest price from the price being typed; until there is one, the stored anchor's. */
export function anchorDeviation(
  direction: AnchorDirection,
  typedPrice: string,
  latestPrice: number | undefined,
  anchor: PriceAnchor | undefined,
): AnchorStatus {
  const price = numberOrZero(typedPrice)
  if (price <= 0 || latestPrice === undefined) {
    return getAnchorStatusText(direction, anchor?.deviation_pct)
  }
  return getAnchorStatusText(direction, ((latestPrice - price) / price) * 100)
}
