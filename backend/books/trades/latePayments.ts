import { dayInChina, momentInChina } from '../../../src/api/days'
import { round } from '../../../src/api/numbers'
import { dividendsBetween } from '../../market/prices'
import type { Holding } from '../../schema/assets'
import type { Entry } from '../../schema/trades'
import type { Book } from '../book'
import type { CashBook } from '../cash/cashBook'
import { isBaseline } from '../entryEffects'
import { pricedInstrument } from '../holding'
import { valueHolding } from '../valuation'

/**
 * A fund order is booked when its price is known, but the payer was charged when it was placed. If the user has
 * corrected the payer's balance since, that money may already be deducted, and mustn't be taken twice.
 */

/**
 * The corrections that may include the payment, oldest first: those since the order was placed. If that time is
 * unknown, only the quantities stated on the day of a trade that was recorded later.
 */
function correctionsSince(book: Book, payment: Entry, orderedAt?: string): Entry[] {
  const { type, date, create_time } = payment
  const isListed = Boolean(book.holding(payment.asset_id)?.system_asset_id)
  const isLate = isListed && dayInChina(create_time!) > date
  // The proceeds of a sale arrive days later.
  if (type !== 'sell' || !(orderedAt || isLate)) return []
  const since = orderedAt ?? momentInChina(date, '00:00').toISOString()
  return (
    book
      .entries(payment.asset_id)
      .filter((entry) => entry.date >= dayInChina(since) && entry.create_time! >= since)
      // A quantity stated on a later day replaces those before it anyway.
      .filter((entry) =>
        isListed ? entry.type === 'calibration' && entry.date <= date : entry.type === 'adjustment',
      )
  )
}

/**
 * Whether a correction includes the payment. On the day of the trade, the payer may not have been charged yet: if the
 * correction changed the balance by less than half of the payment, the money was still there.
 */
const includes = (change: number, paid: number, isLaterDay = false) =>
  isLaterDay || Math.abs(change) > paid / 2

/** By how many units a correction changed what was held. */
function correctedBy(book: Book, payer: Holding, correction: Entry): number {
  const entries = book.entries(payer.id)
  const earlier = entries.slice(0, entries.indexOf(correction))
  return (correction.quantity ?? 0) - valueHolding(payer, earlier, correction.date).quantity
}

/** A dividend is paid some days after its date. A quantity that was stated before that doesn't include it. */
function arriveAfterBaselines(book: Book, { asset_id, date }: Entry, payment: Entry): Entry {
  const instrument = pricedInstrument(book.holding(asset_id)!)
  const { payDate = date } = (instrument && dividendsBetween(instrument, date, date)[0]) ?? {}
  const isEarlier = (entry: Entry) => isBaseline(entry) && entry.date > date && entry.date < payDate
  const baseline = book.entries(payment.asset_id).findLast(isEarlier)
  return baseline ? { ...payment, date: baseline.date } : payment
}

/** The entries to store for a payment: the payment and, if a correction included it, that correction without it. */
export function paymentEntries(book: Book, trade: Entry, payment: Entry, orderedAt?: string): Entry[] {
  if (trade.type === 'dividend') return [arriveAfterBaselines(book, trade, payment)]
  const payer = book.holding(payment.asset_id)!
  const corrections = correctionsSince(book, payment, orderedAt)
  if (payer.system_asset_id) {
    const paid = payment.quantity ?? 0
    const correction = corrections.find((entry) => {
      const change = correctedBy(book, payer, entry)
      // A trade without the time of its order may follow the statement, so only a decrease suggests that it is included.
      return (orderedAt || change < 0) && includes(change, paid)
    })
    // A list that is imported later may still show that a stated quantity includes the payment.
    if (!correction) return [corrections.length ? { ...payment, may_be_in_opening: true } : payment]
    const create_time = new Date(Date.parse(correction.create_time!) - 1).toISOString()
    return [{ ...payment, date: correction.date, create_time }]
  }
  const paid = payment.original_amount ?? 0
  const correction = corrections.find((entry) =>
    includes(entry.original_amount ?? 0, paid, entry.date > payment.date),
  )
  if (!correction) return [payment]
  const original_amount = round((correction.original_amount ?? 0) + paid, 2)
  const amount = round((correction.amount ?? 0) + (payment.amount ?? 0), 2)
  return [{ ...correction, original_amount, amount }, payment]
}

/** Removes a purchase from the correction of a cash account that included it. */
export function removeFromCashCorrection(
  book: CashBook,
  currency: string,
  trade: Entry,
  paid: number,
  orderedAt: string,
) {
  const correction = book
    .entries(currency)
    .filter(({ entry_type, create_time = '' }) => entry_type === 'adjust' && create_time >= orderedAt)
    .find(({ amount, entry_date }) => includes(amount, paid, entry_date > trade.date))
  if (!correction) return
  const { direction, amount } = correction
  const rest = round((direction === 'in' ? amount : -amount) + paid, 2)
  if (rest) book.saveEntry({ ...correction, direction: rest > 0 ? 'in' : 'out', amount: Math.abs(rest) })
  else book.removeEntry(correction)
}
