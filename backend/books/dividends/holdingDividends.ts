import { shiftDays, toDay } from '../../../src/records/days'
import { round } from '../../../src/records/numbers'
import type { Account } from '../../accounts/account'
import type { Holding } from '../../kept/assets'
import type { StoredDividend } from '../../kept/dividends'
import type { Entry } from '../../kept/trades'
import { exchangeRate } from '../../market/currencies'
import { findInstrument, type Instrument } from '../../market/instruments'
import { dividendsBetween, isMoneyMarketFund, type DividendEvent } from '../../market/prices'
import { groupBy } from '../display'
import { isBaseline, type Money } from '../ledger'
import { statedAmount } from '../trades/recording'
import type { Valuation } from '../valuation'

export const dividendId = (assetId: string, exDate: string) => `${assetId}_${exDate}`

/** One dividend that a holding got or will get. */
export interface HoldingDividend {
  holding: Holding
  exDate: string
  payDate: string
  /** In `currency`; 0 where only the amount is known. */
  perUnit: number
  currency: string
  quantity: number
  /** Before tax, in the holding's own currency and at the rate of the ex-dividend date in CNY. */
  due: Money
  isManual: boolean
  record?: StoredDividend
  /** The transactions that record it. */
  entries: Entry[]
}

/** Dividends are announced so many days ahead. */
const announced = 45

/** Those of a holding stand as long as its figures do, which are replaced when it changes or a day begins. */
const known = new WeakMap<Valuation, HoldingDividend[]>()

/** All dividends of all holdings up to those that are announced. */
export function allDividends(account: Account): HoldingDividend[] {
  const { book } = account
  let records: Map<string, StoredDividend[]> | undefined
  return book.holdings().flatMap((holding) => {
    const figures = book.valuation(holding)
    let own = known.get(figures)
    if (!own) {
      records ??= groupBy(account.list('dividend_records'), ({ asset_id }) => asset_id)
      known.set(figures, (own = dividendsOf(account, holding, records.get(holding.id) ?? [])))
    }
    return own
  })
}

/** The book learns of it too, since what follows from it is kept until it changes. */
export function saveRecord(account: Account, holding: Holding, record: StoredDividend): void {
  account.put('dividend_records', record.id, record)
  account.book.saveHolding(holding)
}

export function removeRecord(account: Account, holding: Holding, id: string): void {
  account.remove('dividend_records', id)
  account.book.saveHolding(holding)
}

/** From here on the books know how many units there are. A dividend from before, entered later, doesn't tell. */
const firstCount = (entries: Entry[]) =>
  entries.find(({ is_simple, type }) => !is_simple && type !== 'dividend')

/** Oldest first. */
export function holdingDividends(account: Account, holding: Holding): HoldingDividend[] {
  const records = account.list('dividend_records').filter(({ asset_id }) => asset_id === holding.id)
  return dividendsOf(account, holding, records)
}

function dividendsOf(account: Account, holding: Holding, records: StoredDividend[]): HoldingDividend[] {
  const { book, today } = account
  const { steps } = book.valuation(holding)
  const instrument = payingInstrument(holding)
  const corrections = new Map(records.map((record) => [record.ex_date, record]))
  const found: HoldingDividend[] = []
  const first = firstCount(book.entries(holding.id))
  if (instrument && first) {
    for (const event of dividendsBetween(instrument, first.date, shiftDays(today, announced))) {
      const quantity = heldBefore(steps, event.exDate)
      if (quantity <= 0) continue
      found.push(ofMarket(account, holding, instrument, event, quantity, corrections.get(event.exDate)))
      corrections.delete(event.exDate)
    }
  }
  for (const record of corrections.values()) found.push(ofRecord(account, holding, record))
  found.sort(byDate)
  const others = assignEntries(
    book.entries(holding.id).filter(({ type }) => type === 'dividend'),
    found,
  )
  const own = [...groupBy(others, ({ date }) => date).values()].map((entries) =>
    ofEntries(holding, steps, entries),
  )
  return own.length ? [...found, ...own].sort(byDate) : found
}

const byDate = (one: HoldingDividend, other: HoldingDividend) =>
  one.exDate < other.exDate ? -1 : one.exDate > other.exDate ? 1 : 0

/** Money-market funds pay day by day, in units that the ledger counts by itself. */
export function payingInstrument({ system_asset_id }: Holding): Instrument | undefined {
  const instrument = findInstrument(system_asset_id)
  return instrument && !isMoneyMarketFund(instrument) ? instrument : undefined
}

/** Whoever held units at the end of the day before the ex-dividend date gets their dividend. */
function heldBefore(steps: Valuation['steps'], exDate: string): number {
  let [from, to] = [0, steps.length]
  while (from < to) {
    const middle = (from + to) >> 1
    if (steps[middle]!.date < exDate) from = middle + 1
    else to = middle
  }
  return round(steps[from - 1]?.quantity ?? 0, 4)
}

function ofMarket(
  account: Account,
  holding: Holding,
  instrument: Instrument,
  { exDate, payDate, perUnit }: DividendEvent,
  quantity: number,
  record: StoredDividend | undefined,
): HoldingDividend {
  const { currency } = instrument
  const known = record
    ? ofRecord(account, holding, record)
    : {
        holding,
        exDate,
        perUnit,
        currency,
        quantity,
        entries: [],
        due: moneyOn(account, holding, exDate, { amount: round(perUnit * quantity, 2), currency }),
      }
  return { ...known, payDate, isManual: false }
}

function ofRecord(account: Account, holding: Holding, record: StoredDividend): HoldingDividend {
  const { ex_date: exDate, cash_div_tax: perUnit, currency, quantity, exchange_rate } = record
  const amount = round(perUnit * quantity, 2)
  return {
    holding,
    exDate,
    payDate: exDate,
    perUnit,
    currency,
    quantity,
    record,
    due: moneyOn(account, holding, exDate, { amount, currency, rate: exchange_rate }),
    isManual: true,
    entries: [],
  }
}

/** A dividend that the market doesn't know: its transactions say all that there is to know. */
function ofEntries(holding: Holding, steps: Valuation['steps'], entries: Entry[]): HoldingDividend {
  const exDate = entries[0]!.date
  const due = entries.map((entry) => grossOf(holding, entry)).reduce(add)
  const quantity = heldBefore(steps, exDate)
  return {
    holding,
    exDate,
    payDate: exDate,
    currency: holding.original_currency,
    quantity,
    perUnit: quantity > 0 ? round(due.own / quantity, 4) : 0,
    due,
    isManual: true,
    entries,
  }
}

const add = (one: Money, other: Money): Money => ({
  own: round(one.own + other.own, 2),
  cny: round(one.cny + other.cny, 2),
})

/** Stated in CNY through Hong Kong Connect, else in the holding's own currency. */
function grossOf(holding: Holding, entry: Entry): Money {
  const stated = statedAmount(holding, entry)
  const rate = entry.exchange_rate || exchangeRate(holding.original_currency, entry.date)
  return holding.is_hk_connect
    ? { own: round(stated / rate, 2), cny: round(stated, 2) }
    : { own: round(stated, 2), cny: round(stated * rate, 2) }
}

interface Foreign {
  amount: number
  currency: string
  /** To CNY, where it isn't that of the day. */
  rate?: number | null
}

/** An amount in the holding's own currency and in CNY. */
export function moneyOn(
  { today }: Account,
  { original_currency }: Holding,
  date: string,
  { amount, currency, rate }: Foreign,
): Money {
  const day = date < today ? date : today
  const cny = round(amount * (rate || exchangeRate(currency, day)), 2)
  const isOwn = currency === original_currency
  return { own: isOwn ? amount : round(cny / exchangeRate(original_currency, day), 2), cny }
}

/** So many days before its ex-dividend date and after its payment a transaction still records a dividend. */
const [early, late] = [10, 20]

/** Gives each transaction to the nearest dividend, and returns those that belong to none. */
function assignEntries(entries: Entry[], dividends: HoldingDividend[]): Entry[] {
  return entries.filter((entry) => {
    const day = toDay(entry.date)
    let nearest: HoldingDividend | undefined
    for (const dividend of dividends) {
      if (day < toDay(dividend.exDate) - early || day > toDay(dividend.payDate) + late) continue
      const distance = ({ exDate }: HoldingDividend) => Math.abs(day - toDay(exDate))
      if (!nearest || distance(dividend) < distance(nearest)) nearest = dividend
    }
    nearest?.entries.push(entry)
    // An amount alone counts towards the annual return, and nowhere else.
    return !nearest && !entry.is_simple
  })
}

/** So far back people remember what they were paid before they kept books. */
const remembered = 5 * 365

/** What the market paid while the user may have held the asset, but before the books know how much of it. */
export function openDividends(account: Account, holding: Holding): DividendEvent[] {
  const instrument = payingInstrument(holding)
  const entries = account.book.entries(holding.id)
  const first = firstCount(entries)
  const earlier = entries[0]?.is_simple ? entries[0].date : undefined
  if (!instrument || !(first || earlier)) return []
  const until = first?.date ?? account.today
  if (!earlier && !(first && isBaseline(first))) return []
  const counted = new Set(holdingDividends(account, holding).map(({ exDate }) => exDate))
  return dividendsBetween(instrument, earlier ?? shiftDays(until, -remembered), until).filter(
    ({ exDate }) => !counted.has(exDate),
  )
}
