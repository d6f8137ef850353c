import { round } from '../../../src/api/numbers'
import { exchangeRate } from '../../market/currencies'
import type { Holding } from '../../schema/assets'
import type { Entry } from '../../schema/trades'
import { isOpeningBaseline } from '../entryEffects'
import type { Money } from '../position'

const amountIn = (holding: Holding, entry: Entry) =>
  round((holding.is_hk_connect ? entry.amount : entry.original_amount) ?? 0, 2)

/** Paid for with money from elsewhere: a buy, or the holding that the user began with. */
export const isPaidFor = (entry: Entry) => entry.type === 'buy' || isOpeningBaseline(entry)

/**
 * The money that a trade takes from its source or brings to it: what really moved, fees settled. A tiny sale may cost
 * more than it brings.
 */
export function moved(holding: Holding, entry: Entry): { direction: 'in' | 'out'; amount: number } {
  const fee = (holding.is_hk_connect ? entry.fee : entry.original_fee) ?? 0
  const amount = round(amountIn(holding, entry) - (isPaidFor(entry) ? 0 : fee), 2)
  return { direction: isPaidFor(entry) || amount < 0 ? 'out' : 'in', amount: Math.abs(amount) }
}

/**
 * What the user stated: of a dividend the amount before tax. That was noted in the currency which settled it then, whatever
 * settles the holding today.
 */
export function statedMoney(holding: Holding, entry: Entry): Money {
  const { gross_amount: gross, settlement_currency, exchange_rate, original_currency, date } = entry
  const { original_amount: own, amount: cny } = entry
  // All that was due went into the books: worked out anew, a cent could get lost.
  if (!gross && own && cny) return { own: round(own, 2), cny: round(cny, 2) }
  const rate = exchange_rate || exchangeRate(original_currency ?? holding.original_currency, date)
  const isCny = gross ? settlement_currency === 'CNY' : holding.is_hk_connect
  const stated = gross || amountIn(holding, entry)
  return isCny
    ? { own: round(stated / rate, 2), cny: round(stated, 2) }
    : { own: round(stated, 2), cny: round(stated * rate, 2) }
}

/** The same in the currency that settles the holding today. */
export const statedAmount = (holding: Holding, entry: Entry) =>
  statedMoney(holding, entry)[holding.is_hk_connect ? 'cny' : 'own']
