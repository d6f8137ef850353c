import { oldestFirst, shiftDays } from '../../../src/api/days'
import { isClose, round } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { exchangeRate } from '../../market/currencies'
import { dividendsBetween, type DividendEvent } from '../../market/prices'
import type { Holding } from '../../schema/assets'
import type { EnteredDividend, StoredDividend } from '../../schema/dividends'
import type { Entry } from '../../schema/trades'
import { isBaseline } from '../entryEffects'
import { groupBy } from '../groupBy'
import { pricedInstrument, requireHolding } from '../holding'
import type { Money } from '../position'
import { statedMoney } from '../trades/amounts'
import type { Valuation } from '../valuation'
import { assignEntries, isNear, hasSimilarAmount, type HoldingDividend } from './matching'

const hasEnteredFigures = (record: StoredDividend | undefined): record is EnteredDividend =>
  record?.quantity !== undefined

/**
 * The id of a dividend from the market data or a record. A dividend known only from its transaction has the
 * transaction's id.
 */
export const dividendId = (assetId: string, exDate: string) => `${assetId}_${exDate}`

/** The maximum number of days between ex-dividend date and payment. */
export const paidWithin = 30

/** How many days in advance dividends are announced. */
const announced = 45

/** A cache per valuation, which is replaced when the holding changes or a new day begins. */
const byFigures = new WeakMap<Valuation, HoldingDividend[]>()

/** The dividends of all holdings, including announced ones. */
export function allDividends(account: Account): HoldingDividend[] {
  let records: Map<string, StoredDividend[]> | undefined
  const recordsOf = (id: string) =>
    (records ??= groupBy(account.list('dividend_records'), ({ asset_id }) => asset_id)).get(id) ?? []
  return account.book.holdings().flatMap((holding) => holdingDividends(account, holding, recordsOf))
}

/** Oldest first. */
export function holdingDividends(
  account: Account,
  holding: Holding,
  recordsOf = (id: string) => account.list('dividend_records').filter(({ asset_id }) => asset_id === id),
): HoldingDividend[] {
  const figures = account.book.valuation(holding)
  const dividends = byFigures.get(figures) ?? dividendsOf(account, holding, recordsOf(holding.id))
  byFigures.set(figures, dividends)
  return dividends
}

/**
 * Finds the transaction of a dividend that an imported list contains. The list may have the payment date and the net
 * amount instead of the ex-dividend date and the gross amount. With `isAutomatic`, the amount doesn't matter: that of an
 * automatic dividend may be quite wrong until the trades in the list are recorded, too.
 */
export const recordsOfDividend = (account: Account, entry: Entry, isAutomatic = false): Entry[] =>
  holdingDividends(account, requireHolding(account, entry.asset_id)).flatMap((each) => {
    if (!each.isListed || !each.entry || !isNear(entry, each)) return []
    return (isAutomatic ? each.entry.is_automatic : hasSimilarAmount(entry, each)) ? each.entry : []
  })

/** Saving the holding clears the caches that depend on the record. */
export function saveRecord(account: Account, holding: Holding, record: StoredDividend): void {
  account.put('dividend_records', record.id, record)
  account.book.saveHolding(holding)
}

export function removeRecord(account: Account, holding: Holding, id: string): void {
  account.remove('dividend_records', id)
  account.book.saveHolding(holding)
}

/**
 * The first entry after which the held quantity is known. Dividends don't count, as users may add them for earlier
 * dates.
 */
const firstCount = (entries: Entry[]) =>
  entries.find(({ is_simple, type }) => !is_simple && type !== 'dividend')

function dividendsOf(account: Account, holding: Holding, records: StoredDividend[]): HoldingDividend[] {
  const { book, today } = account
  const { steps, unexplainedUntil = '' } = book.valuation(holding)
  const instrument = pricedInstrument(holding)
  const recordsById = new Map(records.map((record) => [record.id, record]))
  const dividends: HoldingDividend[] = []
  const first = firstCount(book.entries(holding.id))
  if (instrument && first) {
    for (const event of dividendsBetween(instrument, first.date, shiftDays(today, announced))) {
      const quantity = heldBefore(steps, event.exDate)
      if (quantity <= 0) continue
      const listed = fromMarketData(account, holding, event, quantity)
      const record = recordsById.get(listed.id)
      recordsById.delete(listed.id)
      dividends.push({
        ...listed,
        isUncertain: event.exDate <= unexplainedUntil,
        record,
        ...(hasEnteredFigures(record) && enteredFigures(account, holding, record)),
      })
    }
  }
  for (const record of recordsById.values()) {
    if (!hasEnteredFigures(record)) continue
    if (!hasOwnId(record)) {
      const own = fromTransactionRecord(account, holding, record)
      if (own) dividends.push(own)
      continue
    }
    const { ex_date: day } = record
    const isListed = instrument !== undefined && dividendsBetween(instrument, day, day).length > 0
    dividends.push({ ...fromRecord(account, holding, record), isListed })
  }
  dividends.sort(byDate)
  const others = assignEntries(
    book.entries(holding.id).filter(({ type }) => type === 'dividend'),
    dividends,
  )
  for (const dividend of dividends) Object.assign(dividend, withStatedAmount(dividend))
  const known = dividends.filter(({ isUncertain, entry, record }) => !isUncertain || entry || record)
  const unlisted = others.map((entry) => fromTransaction(holding, steps, entry, recordsById.get(entry.id)))
  return unlisted.length ? [...known, ...unlisted].sort(byDate) : known
}

const byDate = oldestFirst(({ exDate }: HoldingDividend) => exDate)

/** The units held at the end of the day before the ex-dividend date, which get the dividend. */
export function heldBefore(steps: Valuation['steps'], exDate: string): number {
  let from = 0
  let to = steps.length
  while (from < to) {
    const middle = (from + to) >> 1
    if (steps[middle]!.date < exDate) from = middle + 1
    else to = middle
  }
  return round(steps[from - 1]?.quantity ?? 0, 4)
}

function fromMarketData(
  account: Account,
  holding: Holding,
  { exDate, payDate, perUnit }: DividendEvent,
  quantity: number,
): HoldingDividend {
  const { original_currency: currency } = holding
  const amount = round(perUnit * quantity, 2)
  return {
    id: dividendId(holding.id, exDate),
    holding,
    exDate,
    payDate,
    perUnit,
    currency,
    quantity,
    due: toMoney(account, holding, exDate, { amount, currency }),
    isManual: false,
    isListed: true,
  }
}

export function fromRecord(account: Account, holding: Holding, record: EnteredDividend): HoldingDividend {
  const { id, ex_date: exDate } = record
  const figures = enteredFigures(account, holding, record)
  return { id, holding, exDate, payDate: exDate, ...figures, record, isManual: true, isListed: false }
}

function enteredFigures(account: Account, holding: Holding, record: EnteredDividend) {
  const { ex_date, cash_div_tax: perUnit, currency, quantity, exchange_rate: rate } = record
  const amount = round(perUnit * quantity, 2)
  return { perUnit, currency, quantity, due: toMoney(account, holding, ex_date, { amount, currency, rate }) }
}

/** Whether the record has an id of its own; otherwise, it has its transaction's id and is deleted with it. */
const hasOwnId = ({ id, asset_id }: StoredDividend) => id.startsWith(`${asset_id}_`)

/**
 * The dividend that the user entered for a transaction. Undefined if the transaction was deleted or its amount has
 * changed.
 */
function fromTransactionRecord(
  account: Account,
  holding: Holding,
  record: EnteredDividend,
): HoldingDividend | undefined {
  const entry = account.book.entry(record.id)
  if (!entry) return undefined
  const own = fromRecord(account, holding, { ...record, ex_date: entry.date })
  const gross = statedMoney(holding, entry)
  // Use the exchange rate of the transaction, which may differ from the official one.
  return isSameMoney(own.due, gross) ? { ...own, due: gross } : undefined
}

/** Whether the amounts are equal in one currency, except for rounding. The exchange rates may differ. */
const isSameMoney = (one: Money, other: Money) =>
  [one.own - other.own, one.cny - other.cny].some((gap) => Math.abs(gap) < 0.02)

/**
 * Returns the correct dividend for an automatic transaction whose amount no longer fits the units held, as the user
 * has corrected earlier trades. Its `quantity` is 0 if none were held.
 */
export function findOutdated(account: Account, entry: Entry): HoldingDividend | undefined {
  const { book } = account
  const holding = requireHolding(account, entry.asset_id)
  const dividend = holdingDividends(account, holding).find((each) => each.entry?.id === entry.id)
  if (!dividend || dividend.isUncertain || hasEnteredFigures(dividend.record)) return undefined
  // After trades have been deleted, the user may be about to enter them again.
  const first = firstCount(book.entries(holding.id))
  if (!first || (isBaseline(first) && first.date >= dividend.exDate)) return undefined
  if (!heldBefore(book.valuation(holding).steps, dividend.exDate)) return { ...dividend, quantity: 0 }
  return isSameMoney(dividend.due, statedMoney(holding, entry)) ? undefined : dividend
}

/**
 * If the dividend's transaction contains the gross amount, uses that, and calculates the quantity from it. Not if the
 * app calculated the amount, as the user may have corrected the quantity since.
 */
function withStatedAmount({
  holding,
  entry,
  record,
  perUnit,
  quantity,
  isUncertain,
  due,
}: HoldingDividend): Partial<HoldingDividend> {
  if (!entry || entry.is_automatic || hasEnteredFigures(record)) return {}
  if (!entry.gross_amount && entry.sub_type !== 'reinvest' && !isUncertain) return {}
  const stated = statedMoney(holding, entry)
  if (!stated.own) return {}
  const isSame = isClose(stated.own, due.own)
  return { due: stated, quantity: isSame || !perUnit ? quantity : unitsPaid(stated.own, perUnit) }
}

/**
 * Calculates the number of units from the total. As the total is rounded to cents, a result close to a whole number
 * is rounded.
 */
function unitsPaid(sum: number, perUnit: number): number {
  const units = Math.round(sum / perUnit)
  return round(units * perUnit, 2) === sum ? units : round(sum / perUnit, 4)
}

/** A dividend that isn't in the market data, so all its data comes from the transaction. */
function fromTransaction(
  holding: Holding,
  steps: Valuation['steps'],
  entry: Entry,
  record: StoredDividend | undefined,
): HoldingDividend {
  const exDate = entry.date
  const due = statedMoney(holding, entry)
  // If the transaction is dated on the day of payment, all units may have been sold by then.
  const quantity = heldBefore(steps, exDate) || heldBefore(steps, shiftDays(exDate, -paidWithin))
  return {
    id: entry.id,
    holding,
    exDate,
    payDate: exDate,
    currency: holding.original_currency,
    quantity,
    perUnit: quantity > 0 ? perUnitOf(due.own, quantity) : 0,
    due,
    isManual: true,
    isListed: false,
    record,
    entry,
  }
}

/** The amount per unit, with as many decimals as needed to calculate the total from it. */
function perUnitOf(amount: number, quantity: number): number {
  const givesAmount = (decimals: number) => round(round(amount / quantity, decimals) * quantity, 2) === amount
  return round(amount / quantity, [4, 5, 6, 7].find(givesAmount) ?? 8)
}

/**
 * When the user corrects the total of a dividend's transaction, also corrects the dividend that the user entered. Not if
 * the two already differed, or have different currencies: then the exchange rate may have been wrong instead.
 */
export function correctRecord(account: Account, holding: Holding, before: Entry, entry: Entry): void {
  const dividend = holdingDividends(account, holding).find((each) => each.entry?.id === entry.id)
  const record = dividend?.record
  if (!dividend || !hasEnteredFigures(record)) return
  const former = statedMoney(holding, before)
  const { own } = statedMoney(holding, entry)
  const isForeign = record.currency !== holding.original_currency
  if (isForeign || isClose(former.own, own) || !isSameMoney(dividend.due, former)) return
  const { cash_div_tax, quantity, actual_amount, actual_currency } = record
  const received = actual_currency ? entry.amount : entry.original_amount
  saveRecord(account, holding, {
    ...record,
    // If the market data contains the amount per unit, the quantity was wrong.
    ...(dividend.isListed
      ? { quantity: unitsPaid(own, cash_div_tax) }
      : { cash_div_tax: perUnitOf(own, quantity) }),
    actual_amount: actual_amount && round(received ?? 0, 2),
  })
}

/** The amount received, if the user typed it, otherwise the amount due. */
export function receivedOf(account: Account, { holding, exDate, due, record }: HoldingDividend): Money {
  if (!hasEnteredFigures(record) || !record.actual_amount) return due
  const { actual_amount: amount, actual_currency, currency, exchange_rate } = record
  return toMoney(account, holding, exDate, {
    amount,
    currency: actual_currency ?? currency,
    rate: actual_currency ? null : exchange_rate,
  })
}

interface ForeignAmount {
  amount: number
  currency: string
  /** The rate to CNY, if it isn't the official one. */
  rate?: number | null
}

/** An amount in the holding's currency and in CNY. */
function toMoney(
  { today }: Account,
  { original_currency }: Holding,
  date: string,
  { amount, currency, rate }: ForeignAmount,
): Money {
  const day = date < today ? date : today
  const cny = round(amount * (rate || exchangeRate(currency, day)), 2)
  const isInHoldingCurrency = currency === original_currency
  return { own: isInHoldingCurrency ? amount : round(cny / exchangeRate(original_currency, day), 2), cny }
}

/** Lists of entries whose dividends are all linked. A changed holding gets a new list. */
const linked = new WeakSet<Entry[]>()

/**
 * Stores the id of the dividend in each new transaction. Otherwise, later changes could match it to another dividend:
 * a purchase changes the amount due, or a nearer dividend appears.
 */
export function linkDividends(account: Account): void {
  const { book } = account
  for (const holding of book.holdings()) {
    const entries = book.entries(holding.id)
    if (linked.has(entries)) continue
    const isUnlinked = ({ type, dividend_id }: Entry) => type === 'dividend' && !dividend_id
    const dividends = entries.some(isUnlinked) ? holdingDividends(account, holding) : []
    for (const { id, entry } of dividends) {
      if (!entry || !isUnlinked(entry)) continue
      // An unmatched transaction stays unlinked while no dividend is near its date, or one that has no transaction: it
      // may match once all trades are recorded.
      const near = dividends.filter((each) => each.id !== entry.id && isNear(entry, each))
      const isKnown = id !== entry.id || (near.length > 0 && near.every((each) => each.entry))
      if (isKnown) book.saveEntry({ ...entry, dividend_id: id })
    }
    linked.add(entries)
  }
}

/** In days. Dividends from this long before the first entry are listed, as users may remember them. */
const remembered = 5 * 365

/** Dividends from the market data that the user may have received while the held quantity is unknown. */
export function openDividends(account: Account, holding: Holding): DividendEvent[] {
  const instrument = pricedInstrument(holding)
  const entries = account.book.entries(holding.id)
  const first = firstCount(entries)
  const earlier = entries[0]?.is_simple ? entries[0].date : undefined
  if (!instrument || !(first || earlier)) return []
  const { unexplainedUntil } = account.book.valuation(holding)
  const until = unexplainedUntil ?? first?.date ?? account.today
  if (!earlier && !unexplainedUntil && !(first && isBaseline(first))) return []
  const exDates = new Set(holdingDividends(account, holding).map(({ exDate }) => exDate))
  return dividendsBetween(instrument, earlier ?? shiftDays(until, -remembered), until).filter(
    ({ exDate }) => !exDates.has(exDate),
  )
}
