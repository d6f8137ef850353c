import type { Asset } from '@/api/assets'
import { round } from '@/api/numbers'
import type { FeeDetail, TransactionType } from '@/api/trades'
import { numberOrZero, readNumber } from '@/utils/numberInput'
import { calcBuyAmount, calcBuyQuantity } from './buyEntryMode'
import { calcFeeFromAmount, calcFeeFromInclusiveAmount, isOffExchangeFund } from './feeMath'

/**
 * What the user typed of a trade. What they left alone is missing, and follows from the rest or from a look-up: so a
 * look-up never overwrites a typed text, whenever it began.
 */
export interface TypedTrade {
  date?: string
  price?: string
  /** The day for which the price was typed. */
  priceDay?: string
  fee?: string
  /** Which of the two was typed, and decides the other. */
  leading: 'quantity' | 'amount'
  size: string
  /** Of a stored trade: both as they are in the books, until something is typed that changes one of them. */
  kept?: { quantity: string; amount: string }
  /** The contract note of a trade through Hong Kong Connect, in CNY. */
  note: Partial<ContractNote>
  noteItems: FeeDetail | null
}

/** Without fees, the fees, and what was paid or received in all. */
export interface ContractNote {
  trade: string
  fee: string
  settle: string
}

export const nothingTyped = (): TypedTrade => ({ leading: 'quantity', size: '', note: {}, noteItems: null })

/** What counts besides the typed texts. */
export interface TradeBasis {
  type: TransactionType
  asset: Partial<Asset>
  /** In the asset's own currency: the typed one, else the one of the day. */
  price: string
}

/** A worked-out figure as its field shows it. */
export const figureText = (value: number, decimals: number) => round(value, decimals).toFixed(decimals)
const fixed = (value: number | null | undefined, decimals: number) =>
  value ? figureText(value, decimals) : ''

/** The parts of a holding that are sold with one tap. */
export const sellRatios = [
  { label: '1/4', ratio: 0.25 },
  { label: '1/3', ratio: 0.3333 },
  { label: '1/2', ratio: 0.5 },
  { label: '清仓', ratio: 1 },
]

export function defaultFeeRateOf(asset: Partial<Asset>): number | null {
  return readNumber(String(asset.subscription_fee_rate ?? '')) ?? null
}

/** The rate by which the fee fills in by itself: off-exchange funds are bought with one. */
export function automaticFeeRate({ type, asset }: Pick<TradeBasis, 'type' | 'asset'>): number | null {
  const applies = type === 'buy' && !asset.is_hk_connect && isOffExchangeFund(asset)
  return applies ? defaultFeeRateOf(asset) : null
}

/** The fee by the default rate; undefined where there is none, or nothing to take it from yet. */
export function automaticFee(typed: TypedTrade, basis: TradeBasis): string | undefined {
  const rate = automaticFeeRate(basis)
  const fee =
    typed.leading === 'amount'
      ? calcFeeFromInclusiveAmount(numberOrZero(typed.size), rate)
      : calcFeeFromAmount(numberOrZero(typed.size) * numberOrZero(basis.price), rate)
  return rate === null || fee === null ? undefined : figureText(fee, 2)
}

/** Amount and quantity of a buy or sell. A buy's amount includes the fee, a sell's doesn't. */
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
    return { quantity: fixed(quantity, 4), amount: size }
  }
  const paid = calcBuyAmount({ quantity: typed, price: each, fee: numberOrZero(fee) })
  const amount = type === 'buy' ? paid : isKnown ? typed * each : undefined
  return { quantity: size, amount: fixed(amount, 2) }
}

/** Two typed amounts of a contract note decide the third; all three stay as they were typed. */
export function completeNote(typed: Partial<ContractNote>, type: TransactionType): ContractNote {
  const [trade, fee, settle] = [typed.trade, typed.fee, typed.settle].map(
    (text) => readNumber(text) ?? Number.NaN,
  ) as [number, number, number]
  const sign = type === 'buy' ? 1 : -1
  const isFollowing = Object.values(typed).filter((text) => text !== undefined).length === 2
  const follow = (value: number) => (isFollowing && Number.isFinite(value) ? figureText(value, 2) : '')
  return {
    trade: typed.trade ?? follow(settle - sign * fee),
    fee: typed.fee ?? follow(Math.abs(settle - trade)),
    settle: typed.settle ?? follow(trade + sign * fee),
  }
}

/** By how much what was paid or received differs from the trade and its fees; 0 while it isn't typed. */
export function noteGap({ trade, fee, settle }: ContractNote, type: string): number {
  if (!settle.trim()) return 0
  const sign = type === 'buy' ? 1 : -1
  const gap = round(numberOrZero(settle) - numberOrZero(trade) - sign * numberOrZero(fee), 4)
  // The one that follows from the others is rounded.
  return Math.abs(gap) < 0.01 ? 0 : gap
}

/** Near enough to show a worth in CNY when neither the service nor the holding knows a rate. */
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

/** In place of the service's rate: the holding's own, else one that is near enough; null when there is none. */
export const rateNearEnough = ({ exchange_rate, original_currency }: Partial<Asset>): number | null =>
  numberOrZero(exchange_rate) || fallbackRates[original_currency ?? ''] || null
