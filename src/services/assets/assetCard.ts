import type { Asset } from '@/records/assets'
import { readFigure } from '@/records/numbers'
import { getQuantityDecimals } from '@/services/assets/holdingUnits'
import { formatAmount, formatDateTag, formatTrimmedNumber } from '@/utils/format'

/** One holding as its card draws it: the record as it came, with the texts and figures of the card beside it. */
export type AssetCardItem = Asset &
  ReturnType<typeof cardFields> & {
    /** Its part of what the list is worth; lists add it. */
    ratioStr?: string
  }

function cardFields(asset: Asset) {
  return {
    isCustom: asset.is_custom,
    alias: asset.alias || '',
    quantityStr: formatTrimmedNumber(asset.quantity ?? 0, getQuantityDecimals(asset.type)),
    priceStr: shownAmount(asset.price, 4),
    priceDate: formatDateTag(asset.price_date ?? ''),
    value: formatAmount(asset.amount ?? 0),
    valueStr: formatAmount(asset.amount ?? 0),
    tagsDetail: asset.tags_detail ?? [],
    market: asset.market,
    originalCurrency: asset.original_currency,
    exchangeRate: asset.exchange_rate,
    originalAmount: shownAmount(asset.original_amount, 2),
    originalPrice: asset.original_price,
    displayAmount: asset.display_amount,
    displayCurrency: asset.display_currency || 'CNY',
    holdingPnl: readFigure(asset.holding_pnl),
    holdingPnlOriginal: readFigure(asset.holding_pnl_original),
    holdingPnlRate: readFigure(asset.holding_pnl_rate),
    effectiveDate: asset.effective_date,
    /** Absent isn't false: then the value decides whether the holding is closed. */
    isCleared: asset.is_cleared == null ? undefined : asset.is_cleared === true,
    clearedDate: asset.cleared_date || '',
    clearedHoldingDays: asset.cleared_holding_days,
    costPrice: asset.cost_price,
    originalCostPrice: asset.original_cost_price,
    hasCost: asset.has_cost,
    positionPnl: readFigure(asset.position_pnl),
    positionPnlCny: readFigure(asset.position_pnl_cny),
    positionPnlRate: readFigure(asset.position_pnl_rate),
    positionPnlDisplay: asset.position_pnl_display,
    positionCost: readFigure(asset.position_cost),
    positionCurrency: asset.position_currency || asset.original_currency || 'CNY',
    cumulativePnl: readFigure(asset.cumulative_pnl),
    cumulativePnlOriginal: readFigure(asset.cumulative_pnl_original),
    cumulativePnlStatus: asset.cumulative_pnl_status,
    cumulativePnlLastAnchorDate: asset.cumulative_pnl_last_anchor_date,
    cumulativePnlLastAnchorValue: asset.cumulative_pnl_last_anchor_value,
    cumulativePnlLastAnchorValueOriginal: asset.cumulative_pnl_last_anchor_value_original,
    costPriceStatus: asset.cost_price_status,
    costPriceLastAnchorDate: asset.cost_price_last_anchor_date,
    costPriceLastAnchorValueOriginal: asset.cost_price_last_anchor_value_original,
    costPriceDate: asset.cost_price_date,
    cumulativeInterestOriginal: readFigure(asset.cumulative_interest_original),
    enableCostPnl: asset.enable_cost_pnl,
    enableCumulativePnl: asset.enable_cumulative_pnl,
    manualHoldingPnlOriginal: readFigure(asset.manual_holding_pnl_original),
    manualPnlUpdatedAt: asset.manual_pnl_updated_at,
  }
}

/** Empty for a missing amount and for none. */
function shownAmount(value: unknown, decimals: number): string {
  return Number(value ?? 0) ? formatAmount(value as number, decimals) : ''
}

export function toAssetCardItem(asset: Asset): AssetCardItem {
  return { ...asset, ...cardFields(asset) }
}
