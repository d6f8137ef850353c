import type { Asset } from '@/api/assets'
import { round } from '@/api/numbers'
import type { Transaction } from '@/api/trades'
import { getOriginalCurrency, isCnySettled } from '@/services/assets/holdingMoney'
import { formatMoney } from '@/utils/format'
import { getOriginalFee } from './transactionLabels'

export interface TradeMoney {
  value: number
  currency: string
}

type Figure = number | string | null | undefined
const isGiven = (figure: Figure) => figure !== null && figure !== undefined
const valueOf = (figure: Figure) => Number(figure) || 0

/** Marks all trades of a Hong Kong Connect holding as paid in CNY: the service may only mark the holding. */
export const withSettlement = (entries: Transaction[] = [], asset?: Pick<Asset, 'is_hk_connect'>) =>
  asset?.is_hk_connect ? entries.map((entry) => ({ ...entry, is_hk_connect: true })) : entries

/** The amount of a trade in the currency in which it was paid. An `original_amount` of 0 counts as missing. */
export function tradeAmount(entry: Partial<Transaction>): TradeMoney {
  const { amount, original_amount: own } = entry
  const ownMoney = { value: valueOf(own), currency: getOriginalCurrency(entry) }
  const cnyMoney = { value: valueOf(amount), currency: 'CNY' }
  if (isCnySettled(entry)) return isGiven(amount) || !isGiven(own) ? cnyMoney : ownMoney
  return ownMoney.value || !cnyMoney.value ? ownMoney : cnyMoney
}

/** The amount in another currency, converted with the trade's exchange rate, so that trades can be added up. */
export function tradeAmountIn(entry: Partial<Transaction>, currency: string): number {
  const { value, currency: ownCurrency } = tradeAmount(entry)
  const rate = valueOf(entry.exchange_rate) || 1
  if (ownCurrency === currency) return value
  return ownCurrency === 'CNY' ? value / rate : value * rate
}

/**
 * Converts the gross amount of a dividend; 0 if unknown. Ignores `is_hk_connect`, which may have changed since the
 * amount was stored.
 */
export const grossAmountIn = ({ gross_amount: gross, ...entry }: Partial<Transaction>, currency: string) =>
  round(tradeAmountIn({ ...entry, is_hk_connect: false, amount: gross, original_amount: gross }, currency), 2)

/** The fee, in the currency of `tradeAmount` if possible. An `original_fee` of 0 is a real 0. */
export function tradeFee(entry: Partial<Transaction>): TradeMoney {
  const { fee, original_fee: own, exchange_rate: rate } = entry
  const ownMoney = { value: valueOf(own), currency: getOriginalCurrency(entry) }
  const cnyMoney = { value: valueOf(fee), currency: 'CNY' }
  if (isCnySettled(entry)) return isGiven(fee) || !isGiven(own) ? cnyMoney : ownMoney
  if (isGiven(own)) return ownMoney
  return valueOf(rate) ? { ...ownMoney, value: cnyMoney.value / valueOf(rate) } : cnyMoney
}

export const moneyText = ({ value, currency }: TradeMoney) => formatMoney(value, currency)

/** The price per unit in the holding's currency; undefined if unknown. */
export function unitPrice(entry: Partial<Transaction>): number | undefined {
  const quantity = valueOf(entry.quantity)
  if (valueOf(entry.original_price) > 0) return valueOf(entry.original_price)
  if (quantity > 0 && (entry.type === 'buy' || entry.type === 'sell')) {
    const total = valueOf(entry.original_amount ?? entry.amount)
    const price = (total - (entry.type === 'buy' ? getOriginalFee(entry) : 0)) / quantity
    if (price > 0) return price
  }
  return valueOf(entry.price) > 0 ? valueOf(entry.price) : undefined
}
