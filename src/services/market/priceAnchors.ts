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
 * How far the price must still move to the target price, or how far it has passed the target. `gap`: how far the
 * price is above the target, in percent of the target.
 */
export function getAnchorStatusText(direction: string | null | undefined, gap: unknown): AnchorStatus {
  const distance = readFigure(gap)
  if (distance === undefined) return { text: '--', className: 'neutral' }
  const isBuy = direction === 'buy'
  const size = (percent: number) => `${Math.abs(percent).toFixed(2)}%`
  if (isBuy ? distance <= 0 : direction === 'sell' && distance >= 0) {
    return { text: `${isBuy ? '已跌破' : '已涨破'} ${size(distance)}`, className: 'triggered' }
  }
  const neededChange = distance / (1 + distance / 100)
  return {
    text: `${isBuy ? '需跌' : '需涨'} ${size(neededChange)}`,
    className: Math.abs(neededChange) <= 10 ? 'near' : 'neutral',
  }
}

/** Whether notifications are on for a new target price: yes, unless the user last switched them off. */
export const getPriceAnchorNotifyDefault = () => storage.get('price_anchor_notify_default') !== false

/** With four decimals below 1, e.g. "0.0850"; with the price's own decimals up to 100; otherwise with two. */
export function formatAnchorPrice(value: unknown): string {
  const price = readFigure(value)
  if (price === undefined) return '--'
  return price >= 1 && price < 100 ? formatGroupedPrice(price) : formatAmount(price, price < 1 ? 4 : 2)
}

/** The distance to the typed target price, or to the stored one while nothing valid is typed. */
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
