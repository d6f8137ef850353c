/** The arithmetic of a fund trade's amount, fee, rate and unit price. Rates are in percent. */

type NumberInput = number | string | null | undefined

/** What tells an off-exchange fund, in a backend record or in a form. */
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

/** Halves go up; the addend lifts those that a binary number holds just below the half. */
function roundHalvesUp(value: number, decimals: number): number {
  const scale = 10 ** decimals
  return Math.round(value * scale + 1e-9) / scale
}

export const round2 = (value: number): number => roundHalvesUp(value, 2)

/** Only such a fund is bought with a subscription fee rate. */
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
  return Number.isFinite(value) ? String(Math.round(value * 10000) / 10000) : ''
}

/** The fee inside an amount that includes it. */
export function calcFeeFromInclusiveAmount(amount: NumberInput, rate: NumberInput): number | null {
  const [total, percent] = [toNumber(amount), toNumber(rate)]
  if (!isChargeable(total, percent)) return null
  return round2(total - round2(total / (1 + percent / 100)))
}

/** The fee on top of an amount. */
export function calcFeeFromAmount(amount: NumberInput, rate: NumberInput): number | null {
  const [net, percent] = [toNumber(amount), toNumber(rate)]
  return isChargeable(net, percent) ? round2((net * percent) / 100) : null
}

function isChargeable(amount: number, percent: number): boolean {
  return Number.isFinite(amount) && Number.isFinite(percent) && amount > 0 && percent >= 0
}

export function calcUnitPrice(amount: NumberInput, fee: NumberInput, quantity: NumberInput): number | null {
  const [total, units] = [toNumber(amount), toNumber(quantity)]
  if (!(Number.isFinite(total) && Number.isFinite(units) && total > 0 && units > 0)) return null
  const net = total - (toNumber(fee) || 0)
  return net > 0 ? Math.round((net / units) * 10000) / 10000 : null
}
