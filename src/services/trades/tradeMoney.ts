import type { Transaction } from '@/records/trades'
import { getOriginalCurrency, isCnySettled } from '@/services/assets/holdingMoney'
import { formatMoney } from '@/utils/format'

/** An amount with the currency it is in: a figure in CNY never stands behind a foreign symbol. */
export interface TradeMoney {
  value: number
  currency: string
}

type Figure = number | string | null | undefined
const isThere = (figure: Figure) => figure !== null && figure !== undefined
const valueOf = (figure: Figure) => Number(figure) || 0

/** What a trade came to, in the currency that settled it. An own amount of 0 says nothing. */
export function tradeAmount(entry: Partial<Transaction>): TradeMoney {
  const { amount, original_amount: own } = entry
  const inOwn = { value: valueOf(own), currency: getOriginalCurrency(entry) }
  const inCny = { value: valueOf(amount), currency: 'CNY' }
  if (isCnySettled(entry)) return isThere(amount) || !isThere(own) ? inCny : inOwn
  return inOwn.value || !inCny.value ? inOwn : inCny
}

/** What it cost, in the same currency where that is known. An own fee of 0 is a real 0. */
export function tradeFee(entry: Partial<Transaction>): TradeMoney {
  const { fee, original_fee: own, exchange_rate: rate } = entry
  const inOwn = { value: valueOf(own), currency: getOriginalCurrency(entry) }
  const inCny = { value: valueOf(fee), currency: 'CNY' }
  if (isCnySettled(entry)) return isThere(fee) || !isThere(own) ? inCny : inOwn
  if (isThere(own)) return inOwn
  return valueOf(rate) ? { ...inOwn, value: inCny.value / valueOf(rate) } : inCny
}

export const moneyText = ({ value, currency }: TradeMoney) => formatMoney(value, currency)
