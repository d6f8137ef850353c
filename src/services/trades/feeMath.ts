/** Calculations with amount, fee, rate and price of a fund trade. Rates are percentages. */

import { round } from '@/api/numbers'

type NumberInput = number | string | null | undefined

/** The fields that identify an off-exchange fund, in a record or a form. */
interface FundFacts {
  type?: string | null
  is_custom?: boolean | null
  isCustom?: boolean | null
  system_asset_id?: string | null
  systemAssetId?: string | null
  is_exchange_traded?: boolean | null
  isExchangeTraded?: boolean | null
}

const toNumber = (value: NumberInput): number => (value === undefined ? Number.NaN : Number(value))

/** Whether the asset is an off-exchange fund. Only these have a subscription fee rate. */
export function isOffExchangeFund(asset: FundFacts | null | undefined): boolean {
  if (!asset || asset.type !== 'fund') return false
  const isCustom = asset.is_custom ?? asset.isCustom
  const catalogueId = asset.system_asset_id ?? asset.systemAssetId
  const isExchangeTraded = asset.is_exchange_traded ?? asset.isExchangeTraded
  return !isCustom && Boolean(catalogueId) && !isExchangeTraded
}

export function formatRateValue(rate: NumberInput): string {
  if (rate === undefined || rate === null || rate === '') return ''
  const value = Number(rate)
  return Number.isFinite(value) ? String(round(value, 4)) : ''
}

/** The fee within an amount that includes it. */
export function calcFeeFromInclusiveAmount(amount: NumberInput, rate: NumberInput): number | null {
  const total = toNumber(amount)
  const percent = toNumber(rate)
  if (!isChargeable(total, percent)) return null
  return round(total - round(total / (1 + percent / 100), 2), 2)
}

/** The fee in addition to an amount. */
export function calcFeeFromAmount(amount: NumberInput, rate: NumberInput): number | null {
  const net = toNumber(amount)
  const percent = toNumber(rate)
  return isChargeable(net, percent) ? round((net * percent) / 100, 2) : null
}

function isChargeable(amount: number, percent: number): boolean {
  return Number.isFinite(amount) && Number.isFinite(percent) && amount > 0 && percent >= 0
}

export function calcUnitPrice(amount: NumberInput, fee: NumberInput, quantity: NumberInput): number | null {
  const total = toNumber(amount)
  const units = toNumber(quantity)
  if (!(Number.isFinite(total) && Number.isFinite(units) && total > 0 && units > 0)) return null
  const net = total - (toNumber(fee) || 0)
  return net > 0 ? round(net / units, 4) : null
}
