import type { Asset } from '@/api/assets'
import { isGiven } from '@/utils/figures'

type Code = string | null | undefined
type Maybe<T> = T | null | undefined

/** The fields that determine the currency of a holding or a trade. */
export interface Valued {
  original_currency?: Code
  is_hk_connect?: boolean | null
  settlement_currency?: Code
  amount?: number | string | null
  original_amount?: number | string | null
}

export function getOriginalCurrency(record: Maybe<Valued>): string {
  return (record?.original_currency || '').trim().toUpperCase() || 'CNY'
}

/** The currency in which a holding's amounts are shown. */
export function getAssetDisplayCurrency(record: Maybe<Valued>): string {
  return record?.is_hk_connect ? 'CNY' : getOriginalCurrency(record)
}

export function isCnySettled(record: Maybe<Valued>): boolean {
  return record?.settlement_currency === 'CNY' || record?.is_hk_connect === true
}

export function getSettlementAmount(record: Maybe<Valued>): number | string {
  if (!record) return 0
  if (isCnySettled(record)) return record.amount ?? record.original_amount ?? 0
  return record.original_amount || record.amount || 0
}

type Figure = number | string | null | undefined

/** The amount in the holding's currency, or else in CNY. */
export function pickMoney(
  record: Maybe<Valued>,
  own: Figure,
  cny: Figure,
): { amount: Figure; currency: string } {
  const currency = getOriginalCurrency(record)
  const isPresent = (figure: Figure) => figure !== null && figure !== undefined
  const prefersOwn = record?.is_hk_connect ? !isPresent(cny) : currency !== 'CNY' && isPresent(own)
  return prefersOwn ? { amount: own, currency } : { amount: cny, currency: 'CNY' }
}

/** A holding's latest price in its own currency, or else in CNY. */
export function latestPrice(item: Pick<Asset, 'original_currency' | 'original_price' | 'price'>): {
  price: Figure
  currency: string
} {
  const currency = getOriginalCurrency(item)
  return currency !== 'CNY' && isGiven(item.original_price)
    ? { price: item.original_price, currency }
    : { price: item.price, currency: 'CNY' }
}
