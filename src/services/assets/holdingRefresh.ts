import type { Asset, PriceRefreshResult } from '@/records/assets'
import { toAssetCardItem, type AssetCardItem } from './assetCard'

const priceFields = [
  ...(['price', 'original_price', 'price_date', 'priceStr', 'priceDate', 'originalPrice'] as const),
  ...(['amount', 'originalAmount', 'value', 'valueStr', 'yield_per_10k', 'yield_7d'] as const),
]

const figureFields = [
  ...(['cumulativePnl', 'cumulativePnlOriginal', 'cumulativePnlStatus'] as const),
  ...(['cumulativePnlLastAnchorDate', 'holdingPnl', 'holdingPnlOriginal', 'holdingPnlRate'] as const),
  ...(['effectiveDate', 'positionPnl', 'positionPnlCny', 'positionPnlRate', 'costPriceStatus'] as const),
  ...(['costPriceLastAnchorDate', 'yield_per_10k', 'yield_7d', 'amount', 'originalAmount'] as const),
  ...(['displayAmount', 'displayCurrency'] as const),
]

function pick(item: AssetCardItem, keys: readonly (keyof AssetCardItem)[]): Partial<AssetCardItem> {
  return Object.fromEntries(keys.map((key) => [key, item[key]]))
}

/** What a new price changes on a listed holding, before its profits are read again. */
export function refreshedPrice(item: AssetCardItem, result: PriceRefreshResult): Partial<AssetCardItem> {
  const { price, original_price, price_date, amount, original_amount } = result
  const fresh = { price, original_price, price_date, amount, original_amount }
  const yields = {
    yield_per_10k: result.yield_per_10k ?? item.yield_per_10k,
    yield_7d: result.yield_7d ?? item.yield_7d,
  }
  return pick(toAssetCardItem({ ...item, ...fresh, ...yields }), priceFields)
}

/** The figures of a holding that was read again; an answer without an amount leaves its text alone. */
export function refreshedFigures(asset: Asset): Partial<AssetCardItem> {
  const item = toAssetCardItem(asset)
  return pick(item, asset.amount == null ? figureFields : [...figureFields, 'value', 'valueStr'])
}
