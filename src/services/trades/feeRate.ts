import { calcFeeRatePercent, roundRate2 } from './buyEntryMode'
import { formatRateValue } from './feeMath'

/** A suggestion to save the rate that results from a typed fee as the fund's default. */
export interface FeeRateSuggestion {
  /** "discover": no rate is stored and no fee typed; "set": no rate is stored; "update": another rate is stored. */
  kind: 'discover' | 'set' | 'update'
  rate: number | null
  display: string
  /** The stored rate; only set if the kind is "update". */
  current: string
}

export function suggestDefaultFeeRate(buy: {
  /** Includes the fee. */
  amount: number | string | null | undefined
  fee: number | string | null | undefined
  defaultFeeRate: number | null | undefined
  userEdited: boolean
  discoverable?: boolean
}): FeeRateSuggestion | null {
  const { amount, fee, defaultFeeRate: stored, userEdited, discoverable = false } = buy
  const hasDefault = stored !== null && stored !== undefined
  if (!userEdited || fee === null || fee === undefined || String(fee).trim() === '') {
    return discoverable && !hasDefault ? { kind: 'discover', rate: null, display: '', current: '' } : null
  }
  const total = Number(amount)
  const charged = Number(fee)
  if (!(Number.isFinite(total) && total > 0 && Number.isFinite(charged) && charged >= 0)) return null
  const implied = calcFeeRatePercent({ fee: charged, net: total - charged })
  if (implied === null) return null
  const rate = Number(roundRate2(implied))
  if (!hasDefault) return { kind: 'set', rate, display: formatRateValue(rate), current: '' }
  if (Math.abs(stored - rate) <= 1e-9) return null
  return { kind: 'update', rate, display: formatRateValue(rate), current: formatRateValue(stored) }
}
