import type { EditableAnchorAsset, PriceAnchor, PriceAnchorBatchItem } from '@/api/market'
import { readFigure } from '@/api/numbers'
import { numberOrZero } from '@/utils/numberInput'
import { getPriceAnchorNotifyDefault, type AnchorDirection } from './priceAnchors'

/** The typed target prices, by holding and direction. Unchanged ones are missing. */
export type TypedPrices = Record<string, string | undefined>

export const anchorDirections = ['buy', 'sell'] as const

export const anchorKey = ({ asset_id }: EditableAnchorAsset, direction: AnchorDirection) =>
  `${direction} ${asset_id}`

const storedAnchor = (asset: EditableAnchorAsset, direction: AnchorDirection) =>
  (direction === 'buy' ? asset.buy_anchor : asset.sell_anchor) ?? undefined

export function priceText(asset: EditableAnchorAsset, direction: AnchorDirection, typed: TypedPrices) {
  const stored = readFigure(storedAnchor(asset, direction)?.anchor_price)
  return typed[anchorKey(asset, direction)] ?? (stored === undefined ? '' : String(stored))
}

/** Assets with a price come first. */
export const inOrder = (assets: EditableAnchorAsset[]) => {
  const isPriced = (asset: EditableAnchorAsset) => readFigure(asset.current_price) !== undefined
  return [...assets.filter(isPriced), ...assets.filter((asset) => !isPriced(asset))]
}

/**
 * Whether notifications are on for purchases or sales: for any of the target prices, or by default if there are none.
 */
export function hasNotifications(assets: EditableAnchorAsset[], direction: AnchorDirection): boolean {
  const stored = assets.flatMap((asset) => storedAnchor(asset, direction) ?? [])
  return stored.length ? stored.some(notifies) : getPriceAnchorNotifyDefault()
}
const notifies = ({ notify_enabled }: PriceAnchor) => notify_enabled !== false

interface WrongPrice {
  asset: EditableAnchorAsset
  direction: AnchorDirection
}

/**
 * The changes to save, or the first invalid price. Includes changed target prices, and those whose notifications the
 * user switched on or off for all purchases or sales (`flipped`).
 */
export function anchorChanges(
  assets: EditableAnchorAsset[],
  typed: TypedPrices,
  flipped: Partial<Record<AnchorDirection, boolean>> = {},
): { items: PriceAnchorBatchItem[]; wrong?: WrongPrice } {
  const items: PriceAnchorBatchItem[] = []
  for (const asset of assets) {
    for (const direction of anchorDirections) {
      const stored = storedAnchor(asset, direction)
      const text = priceText(asset, direction, typed).trim()
      const price = text ? numberOrZero(text) : null
      if (price !== null && price <= 0) return { items: [], wrong: { asset, direction } }
      const isMoved = price !== (readFigure(stored?.anchor_price) ?? null)
      const isFlipped = stored && notifies(stored) !== (flipped[direction] ?? notifies(stored))
      if (!isMoved && !isFlipped) continue
      const remark = price === null ? null : stored?.remark || null
      items.push({ asset_id: asset.asset_id, direction, anchor_price: price, remark })
    }
  }
  return { items }
}
