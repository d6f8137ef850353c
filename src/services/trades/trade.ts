import type { Asset } from '@/api/assets'
import { round } from '@/api/numbers'
import type { FeeDetail, TransactionType } from '@/api/trades'
import { numberOrZero, readNumber } from '@/utils/numberInput'
import { calcBuyAmount, calcBuyQuantity } from './buyEntryMode'
import { calcFeeFromAmount, calcFeeFromInclusiveAmount, isOffExchangeFund } from './feeMath'

/**
 * The typed data of a trade. Missing fields are calculated or requested, so that a late response never overwrites a
 * typed value.
 */
export interface TypedTrade {
  date?: string
  price?: string
  /** The date for which the price was typed. */
  priceDay?: string
  fee?: string
  /** Which of quantity and amount was typed; the other one is calculated. */
  leading: 'quantity' | 'amount'
  size: string
  /**
   * For an order or a stored trade: its exact quantity and amount. Undefined once the user has changed something that
   * affects them, and there is a price to calculate with.
   */
  kept?: { quantity: string; amount: string }
  /** The contract note of a Hong Kong Connect trade, in CNY. */
  note: Partial<ContractNote>
  noteItems: FeeDetail | null
}

/** The amount without fees, the fees, and the total paid or received. */
export interface ContractNote {
  trade: string
  fee: string
  settle: string
}

export const nothingTyped = (): TypedTrade => ({ leading: 'quantity', size: '', note: {}, noteItems: null })

/** The data besides `TypedTrade` from which quantity, amount and fee are calculated. */
export interface TradeBasis {
  type: TransactionType
  asset: Partial<Asset>
  /** In the asset's currency: typed, or else the price of the day. */
  price: string
}

export const figureText = (value: number, decimals: number) => round(value, decimals).toFixed(decimals)
const fixedText = (value: number | null | undefined, decimals: number) =>
  value ? figureText(value, decimals) : ''

/** The fractions that can be sold with one tap. */
export const sellRatios = [
  { label: '1/4', ratio: 0.25 },
  { label: '1/3', ratio: 0.3333 },
  { label: '1/2', ratio: 0.5 },
  { label: '清仓', ratio: 1 },
]

export function defaultFeeRateOf(asset: Partial<Asset>): number | null {
  return readNumber(String(asset.subscription_fee_rate ?? '')) ?? null
}

/** The default fee rate; only for purchases of off-exchange funds. */
export function automaticFeeRate({ type, asset }: Pick<TradeBasis, 'type' | 'asset'>): number | null {
  const applies = type === 'buy' && !asset.is_hk_connect && isOffExchangeFund(asset)
  return applies ? defaultFeeRateOf(asset) : null
}

/** The fee calculated by the default rate; undefined without a rate or an amount. */
export function automaticFee(typed: TypedTrade, basis: TradeBasis): string | undefined {
  const rate = automaticFeeRate(basis)
  const fee =
    typed.leading === 'amount'
      ? calcFeeFromInclusiveAmount(numberOrZero(typed.size), rate)
      : calcFeeFromAmount(numberOrZero(typed.size) * numberOrZero(basis.price), rate)
  return rate === null || fee === null ? undefined : figureText(fee, 2)
}

/** The amount and quantity of a trade. The amount of a purchase includes the fee, that of a sale doesn't. */
export function sizeOf(
  { leading, size }: Pick<TypedTrade, 'leading' | 'size'>,
  { type, price, fee }: Pick<TradeBasis, 'type' | 'price'> & { fee: string },
): { quantity: string; amount: string } {
  const typed = numberOrZero(size)
  const each = numberOrZero(price)
  const isKnown = typed > 0 && each > 0
  if (leading === 'amount') {
    const bought = calcBuyQuantity({ amount: typed, price: each, fee: numberOrZero(fee) })?.quantity
    const quantity = type === 'buy' ? bought : isKnown ? typed / each : undefined
    return { quantity: fixedText(quantity, 4), amount: size }
  }
  const paid = calcBuyAmount({ quantity: typed, price: each, fee: numberOrZero(fee) })
  const amount = type === 'buy' ? paid : isKnown ? typed * each : undefined
  return { quantity: size, amount: fixedText(amount, 2) }
}

/** Calculates the third amount of a contract note from the other two. If all are typed, they stay unchanged. */
export function completeNote(typed: Partial<ContractNote>, type: TransactionType): ContractNote {
  const [trade, fee, settle] = [typed.trade, typed.fee, typed.settle].map(
    (text) => readNumber(text) ?? Number.NaN,
  ) as [number, number, number]
  const sign = type === 'buy' ? 1 : -1
  const isFollowing = Object.values(typed).filter((text) => text !== undefined).length === 2
  const derive = (value: number) => (isFollowing && Number.isFinite(value) ? figureText(value, 2) : '')
  return {
    trade: typed.trade ?? derive(settle - sign * fee),
    fee: typed.fee ?? derive(Math.abs(settle - trade)),
    settle: typed.settle ?? derive(trade + sign * fee),
  }
}

/** By how much the total differs from amount and fees; 0 while it isn't typed. */
export function noteDifference({ trade, fee, settle }: ContractNote, type: string): number {
  if (!settle.trim()) return 0
  const sign = type === 'buy' ? 1 : -1
  const gap = round(numberOrZero(settle) - numberOrZero(trade) - sign * numberOrZero(fee), 4)
  // Differences below 0.01 are rounding errors.
  return Math.abs(gap) < 0.01 ? 0 : gap
}

/** Approximate exchange rates to CNY, for display if neither the backend nor the holding has one. */
const fallbackRates: Record<string, number> = {
  USD: 7.2,
  HKD: 0.92,
  EUR: 8,
  JPY: 0.043,
  GBP: 9.2,
  AUD: 4.6,
  MOP: 0.88,
  SGD: 5.4,
  CAD: 5.2,
  CHF: 8.1,
}

/** The holding's exchange rate, or else an approximate one; null if there is none. */
export const approximateRate = ({ exchange_rate, original_currency }: Partial<Asset>): number | null =>
  numberOrZero(exchange_rate) || fallbackRates[original_currency ?? ''] || null
