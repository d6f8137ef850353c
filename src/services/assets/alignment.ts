import type { AlignPayload, Asset } from '@/api/assets'
import { readFigure, round } from '@/api/numbers'
import { getCurrencySymbol } from '@/utils/currency'
import { isGiven } from '@/utils/figures'
import { readNumber, readProfit } from '@/utils/numberInput'
import { statusTag, type StatusTag } from './assetCardView'
import { getAssetDisplayCurrency } from './holdingMoney'
import { heldQuantity } from './holdingUnits'

/**
 * Correcting a holding's figures. For Hong Kong Connect, value and profits are shown and typed in CNY, and sent in
 * HKD. Quantity and unit cost are sent as typed.
 */

/** The page for corrections. A custom asset is corrected with an entry that sets its value. */
export const calibrationPage = (
  asset: Pick<Asset, 'id' | 'is_custom'>,
): [path: string, query: Record<string, string>] =>
  asset.is_custom
    ? ['/subpages/transaction/record/record-custom', { assetId: asset.id, type: 'adjustment' }]
    : ['/subpages/asset/align-asset/align-asset', { assetId: asset.id }]

/** A holding's figures in the currency in which they are shown and typed. */
export function alignedFigures(asset: Asset) {
  const isConnect = asset.is_hk_connect === true
  const pick = (own: unknown, cny: unknown) => readFigure(isConnect && isGiven(cny) ? cny : own)
  const [ownPrice, rate] = [asset.original_price, asset.exchange_rate].map(readFigure)
  return {
    symbol: getCurrencySymbol(getAssetDisplayCurrency(asset)),
    value: pick(asset.original_amount, asset.amount),
    // `price` is rounded: multiplied by the quantity, it would differ from the value by some cents.
    price: isConnect && ownPrice && rate ? ownPrice * rate : pick(asset.original_price, asset.price),
    profit: pick(asset.cumulative_pnl_original, asset.cumulative_pnl),
    lastProfit: pick(asset.cumulative_pnl_last_anchor_value_original, asset.cumulative_pnl_last_anchor_value),
    quantity: heldQuantity(asset),
    isCleared: heldQuantity(asset) === 0,
    hasCost: isGiven(asset.original_cost_price),
    hasProfit: isGiven(asset.cumulative_pnl_original),
    hasCostBaseline: isGiven(asset.cost_price_last_anchor_value_original),
    hasProfitBaseline: isGiven(asset.cumulative_pnl_last_anchor_value_original),
    keepsDividend: Boolean(readFigure(asset.cumulative_cash_dividend_at_anchor)),
  }
}

const statuses: Record<string, string> = {
  calibrated: '已校准',
  estimated: '估算中',
  need_calibration: '需校准',
  pending: '待计算',
}

export const alignStatus = (status: string | null | undefined): StatusTag => ({
  text: status ? (statuses[status] ?? statusTag(status).text) : '待校准',
  className: status || 'pending',
})

export interface QuantityForm {
  quantity: string
  value: string
  /** Whether the value was typed, not calculated from the quantity. */
  isTyped: boolean
}

/** Calculates the value from a typed quantity, even if the user has typed a value. */
export function withQuantity(form: QuantityForm, quantity: string, price: number | undefined): QuantityForm {
  const units = readNumber(quantity)
  if (!quantity.trim()) return { quantity, value: '', isTyped: false }
  if (!price || units === undefined) return { ...form, quantity }
  return { quantity, value: round(units * price, 2).toFixed(2), isTyped: false }
}

export function valuePreview(form: QuantityForm, price: number | undefined): number | undefined {
  if (form.isTyped) return readNumber(form.value)
  const units = readNumber(form.quantity)
  return units === undefined || units < 0 || !price ? undefined : round(units * price, 2)
}

/** The position profit that results from a typed unit cost. */
export function positionPreview(typed: string, asset: Asset): number | undefined {
  const cost = readNumber(typed)
  const quantity = readFigure(asset.quantity)
  const { value } = alignedFigures(asset)
  const isConnect = asset.is_hk_connect === true
  const rate = isConnect ? readFigure(asset.exchange_rate) : 1
  if (cost === undefined || cost < 0 || quantity === undefined || value === undefined || !rate)
    return undefined
  // An unchanged cost keeps the profit exactly, with the decimals that aren't shown.
  const profit = readFigure(asset.position_pnl)
  if (profit !== undefined && cost === readFigure(asset.original_cost_price)) return profit
  // Convert dividends to CNY, unless the position is in CNY already.
  const isInPositionCurrency = isConnect && asset.position_currency !== 'CNY'
  const dividend = (readFigure(asset.cumulative_cash_dividend) ?? 0) * (isInPositionCurrency ? rate : 1)
  return round(value - cost * rate * quantity + dividend, 2)
}

/** The request to send, or the message if the input is invalid. */
export type Checked = { body: AlignPayload } | { problem: string }

const missingRate = { problem: '缺少汇率，暂时无法换算为港币，请稍后再试' }

/** Converts a typed amount to the holding's currency; undefined if the exchange rate is unknown. */
function toOwn(amount: number, asset: Asset): number | undefined {
  if (!asset.is_hk_connect) return amount
  const rate = readFigure(asset.exchange_rate)
  return rate && rate > 0 ? amount / rate : undefined
}

export function checkQuantity(form: QuantityForm, asset: Asset): Checked {
  const quantity = readNumber(form.quantity)
  if (quantity === undefined || quantity < 0) return { problem: '请输入有效份额' }
  // Don't send a calculated value: the backend calculates it with the latest price, which may be newer than the one
  // on screen.
  if (!form.isTyped || !form.value.trim()) return { body: { quantity } }
  const value = readNumber(form.value)
  if (value === undefined || value < 0) return { problem: '请输入有效市值' }
  const market_value = toOwn(value, asset)
  return market_value === undefined ? missingRate : { body: { quantity, market_value } }
}

/** Returns "negative" for a negative cost, which has its own help page. */
export function checkCost(typed: string): Checked | 'negative' {
  const cost = readNumber(typed)
  if (cost === undefined) return { problem: '请输入单位成本' }
  return cost < 0 ? 'negative' : { body: { original_cost_price: cost } }
}

export function checkProfit(typed: string, isLoss: boolean, asset: Asset): Checked {
  const amount = readProfit(typed, isLoss)
  if (amount === undefined) return { problem: '请输入有效累计收益' }
  const profit = toOwn(amount, asset)
  return profit === undefined ? missingRate : { body: { cumulative_pnl_original: profit } }
}
