import { round } from '../../../src/api/numbers'
import { exchangeRate } from '../../market/currencies'
import type { Holding } from '../../schema/assets'
import type { Entry } from '../../schema/trades'
import { isOpeningBaseline } from '../entryEffects'
import type { Money } from '../position'

const amountIn = (holding: Holding, entry: Entry) =>
  round((holding.is_hk_connect ? entry.amount : entry.original_amount) ?? 0, 2)

/** The holding as if it were settled in this currency. */
export const settledIn = (holding: Holding, currency: string): Holding => ({
  ...holding,
  is_hk_connect: currency !== holding.original_currency,
})

/** Whether the entry costs money: a purchase, or the opening baseline. */
export const isPaidFor = (entry: Entry) => entry.type === 'buy' || isOpeningBaseline(entry)

/** The money that a trade moves, including the fee. A tiny sale may cost more than it brings in. */
export function movedMoney(holding: Holding, entry: Entry): { direction: 'in' | 'out'; amount: number } {
  const fee = (holding.is_hk_connect ? entry.fee : entry.original_fee) ?? 0
  const amount = round(amountIn(holding, entry) - (isPaidFor(entry) ? 0 : fee), 2)
  return { direction: isPaidFor(entry) || amount < 0 ? 'out' : 'in', amount: Math.abs(amount) }
}

/**
 * The amount that the user entered; for a dividend, before tax. A dividend's gross amount is in the currency in which
 * the holding was settled then.
 */
export function statedMoney(holding: Holding, entry: Entry): Money {
  const { gross_amount: gross, settlement_currency, exchange_rate, original_currency, date } = entry
  const { original_amount: own, amount: cny } = entry
  // Return the stored amounts, as calculating them again could change them by a cent.
  if (!gross && own && cny) return { own: round(own, 2), cny: round(cny, 2) }
  const rate = exchange_rate || exchangeRate(original_currency ?? holding.original_currency, date)
  const isCny = gross ? settlement_currency === 'CNY' : holding.is_hk_connect
  const stated = gross || amountIn(holding, entry)
  return isCny
    ? { own: round(stated / rate, 2), cny: round(stated, 2) }
    : { own: round(stated, 2), cny: round(stated * rate, 2) }
}

/** The amount that the user entered, in the currency in which the holding is settled now. */
export const statedAmount = (holding: Holding, entry: Entry) =>
  statedMoney(holding, entry)[holding.is_hk_connect ? 'cny' : 'own']
