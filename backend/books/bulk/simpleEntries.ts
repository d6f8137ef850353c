import { oldestFirst, toDate, toDay } from '../../../src/api/days'
import { isClose, round, sum } from '../../../src/api/numbers'
import type {
  BatchConflict,
  DuplicateHit,
  SimpleBatchResult,
  SkippedItem,
} from '../../../src/api/simpleTransactions'
import type { Account } from '../../accounts/account'
import { ApiError, fail } from '../../input/apiError'
import { oneOf, readDate, readNumber, readRecords, readText, type Body } from '../../input/body'
import { tradingDayAfter, tradingDayBefore } from '../../market/calendar'
import { exchangeRate } from '../../market/currencies'
import { publishedOn } from '../../market/prices'
import type { Holding } from '../../schema/assets'
import type { Entry } from '../../schema/trades'
import { recordsOfDividend } from '../dividends/holdingDividends'
import { pricedInstrument, requireHolding } from '../holding'
import { readWrittenTime } from '../imports/textValues'
import { bookBeforeBaselines } from '../trades/baselines'
import { readEntry } from '../trades/readEntry'
import { saveAllChecked, saveChecked } from '../trades/recording'

const directions = ['buy', 'sell', 'dividend'] as const

/** Validates an item and converts it: to a complete transaction, or to an entry with only an amount. */
function readItem(account: Account, holding: Holding, item: Body): Entry {
  const figures = readFigures(account.today, holding, item)
  const isFull = figures.value > 0 || figures.sub_type === 'cash'
  return isFull ? fullEntry(account, holding, figures) : amountOnly(account, holding, figures)
}

type ItemFigures = ReturnType<typeof readFigures>

function readFigures(today: string, holding: Holding, item: Body) {
  const type = oneOf(item.direction, directions, '方向')
  const date = readDate(item.tx_date)
  if (date > today) fail(422, '日期不能晚于今天')
  const sub_type =
    type === 'dividend' ? oneOf(item.sub_type ?? 'cash', ['cash', 'reinvest'], '分红方式') : null
  const price = readNumber(item.price, '价格') ?? 0
  const quantity = readNumber(item.quantity, '份额') ?? 0
  const fee = type === 'dividend' ? 0 : (readNumber(item.fee, '手续费') ?? 0)
  const amount = readNumber(item.amount, '金额') ?? 0
  const settled = settledAmount(holding, item)
  const remark = readText(item.remark, '备注')
  return {
    type,
    sub_type,
    date,
    price,
    quantity,
    fee,
    amount,
    settled,
    remark,
    value: round(price * quantity, 2),
  }
}

function fullEntry(account: Account, holding: Holding, figures: ItemFigures): Entry {
  const { type, sub_type, date, price, quantity, fee, amount, settled, remark, value } = figures
  // If a trade was paid in CNY, so was its fee. The exchange rate is calculated from the amount without the fee.
  const traded = type === 'buy' ? settled - fee : settled
  const impliesRate = type !== 'dividend' && value > 0 && traded > 0
  const rate = impliesRate ? traded / value : rateOf(holding, date)
  // If the amount is missing, it is calculated from price and quantity.
  const following = sub_type === 'cash' ? 0 : type === 'buy' ? round(value + fee, 2) : value
  const own = settled ? settled / rate : amount || following
  const inCny = settled
    ? { amount: settled, original_fee: fee / rate, fee }
    : { amount: round(own * rate, 2), fee: round(fee * rate, 2) }
  return readEntry(account, {
    asset_id: holding.id,
    type,
    sub_type,
    date,
    quantity,
    remark,
    original_amount: own,
    original_fee: fee,
    ...(holding.is_hk_connect && { ...inCny, exchange_rate: rate }),
    // Custom assets have no units, and so no price per unit.
    ...(price > 0 && holding.system_asset_id && { original_price: price, price: price * rate }),
  })
}

function amountOnly(account: Account, holding: Holding, figures: ItemFigures): Entry {
  const { type, sub_type, date, fee, amount, remark } = figures
  if (amount <= 0) fail(422, '金额须大于 0')
  if (fee < 0 || fee >= amount) fail(422, '手续费须小于金额')
  const rate = rateOf(holding, date)
  return {
    id: '',
    asset_id: holding.id,
    portfolio_id: holding.portfolio_id,
    date,
    type,
    sub_type,
    remark,
    is_simple: true,
    quantity: null,
    original_amount: amount,
    amount: round(amount * rate, 2),
    original_fee: fee,
    fee: round(fee * rate, 2),
    original_price: null,
    price: null,
    original_currency: holding.original_currency,
    exchange_rate: rate,
    create_time: account.clock.now().toISOString(),
  }
}

const rateOf = (holding: Holding, date: string) => exchangeRate(holding.original_currency, date)

function settledAmount(holding: Holding, { settled_amount }: Body): number {
  const settled = (holding.is_hk_connect && readNumber(settled_amount, '人民币金额')) || 0
  return settled >= 0 ? settled : fail(422, '金额须大于 0')
}

/**
 * The amount in the holding's currency. For a taxed dividend, also the gross amount, as imported lists may contain
 * either.
 */
function amountsOf({ original_amount, amount, gross_amount, settlement_currency }: Entry): number[] {
  const own = original_amount ?? 0
  const scale = settlement_currency === 'CNY' && amount ? own / amount : 1
  return gross_amount ? [own, gross_amount * scale] : [own]
}

const hasSameAmount = (one: Entry, other: Entry) =>
  amountsOf(one).some((amount) => amountsOf(other).some((otherAmount) => isClose(amount, otherAmount)))

/**
 * Whether two entries are the same trade: same day, type and quantity, and the same price or amount. If one has no
 * quantity, the amount is enough.
 */
export function isSame(one: Entry, other: Entry): boolean {
  if (one.date !== other.date || one.type !== other.type) return false
  if ((one.sub_type ?? 'cash') !== (other.sub_type ?? 'cash')) return false
  if (!one.quantity || !other.quantity) return hasSameAmount(one, other)
  if (!isClose(one.quantity, other.quantity)) return false
  const hasSamePrice = one.original_price && isClose(one.original_price, other.original_price ?? 0)
  return hasSamePrice || hasSameAmount(one, other)
}

/** The recorded entries on the same day, or in a range of days. Uses a binary search, as there may be thousands. */
export function recordedOn(
  { book }: Account,
  { id, asset_id, date }: Entry,
  [first, last]: string[] = [date, date],
): Entry[] {
  const entries = book.entries(asset_id)
  let from = 0
  let to = entries.length
  while (from < to) {
    const middle = (from + to) >> 1
    if (entries[middle]!.date < first!) from = middle + 1
    else to = middle
  }
  while (to < entries.length && entries[to]!.date <= last!) to++
  return entries.slice(from, to).filter((recorded) => recorded.id !== id)
}

const findDuplicate = (account: Account, entry: Entry) =>
  recordedOn(account, entry).find((recorded) => isSame(recorded, entry))

/**
 * Sorts the entries by time, so that a sale finds the units of an earlier purchase in the same batch. Most platforms
 * list the newest first. Trades on one day are sorted by time only if all of them have one.
 */
function inChronologicalOrder(entries: Entry[], times: Map<Entry, string>): Entry[] {
  const untimed = new Set(entries.flatMap((entry) => (times.get(entry) ? [] : entry.date)))
  const inTime = oldestFirst((entry: Entry) => entry.date + (untimed.has(entry.date) ? '' : times.get(entry)))
  const steps = entries.slice(1).map((entry, index) => inTime(entries[index]!, entry))
  const isNewestFirst = sum(steps) > 0
  return (isNewestFirst ? entries.toReversed() : entries).toSorted(inTime)
}

/** Books many past transactions. Duplicates are skipped or reject the whole batch, depending on `conflict_policy`. */
export function recordBatch(account: Account, body: Body): SimpleBatchResult {
  const holding = requireHolding(account, body.asset_id)
  const items = readRecords(body.items, '补录记录')
  if (!items.length) fail(422, '没有可保存的记录')
  const skips = body.conflict_policy === 'skip_conflicts'
  const skipped: SkippedItem[] = []
  const conflicts: BatchConflict[] = []
  const added: Entry[] = []
  const times = new Map<Entry, string>()
  // All entries get the same creation time, so those of one day keep the order in which they are booked.
  const create_time = account.clock.now().toISOString()
  const addedByDay = new Map<string, Entry[]>()
  items.forEach((item, index) => {
    const entry = readItem(account, holding, item)
    if (entry.is_simple && body.mode !== 'auto') fail(422, '请填写价格和份额')
    const { date: tx_date, type: direction } = entry
    const ofDay = addedByDay.get(tx_date) ?? []
    addedByDay.set(tx_date, ofDay)
    const inBatch = ofDay.some((other) => isSame(other, entry))
    if (item.allow_duplicate !== true && (inBatch || findDuplicate(account, entry))) {
      conflicts.push({ index, direction, tx_date })
      const reason = inBatch ? 'duplicate_in_batch' : 'duplicate'
      return void skipped.push({ tx_date, direction, sub_type: entry.sub_type ?? undefined, reason })
    }
    const stored = { ...entry, id: account.newId(), create_time }
    added.push(stored)
    times.set(stored, readWrittenTime(readText(item.tx_time, '时间')) ?? '')
    ofDay.push(entry)
  })
  if (conflicts.length && !skips) throw new ApiError(409, '有重复的记录', { conflicts })
  const listed = inChronologicalOrder(added, times)
  saveAllChecked(account, bookBeforeBaselines(account.book, holding, listed))
  const created = listed.map(({ id, is_simple }) => ({ id, full: !is_simple }))
  return { created: created.length, items: created, skipped }
}

/** Converts a possibly incomplete trade to an entry, for comparison with others. */
export function entryToCompare(holding: Holding, item: Body): Entry | undefined {
  if (!item.tx_date || !(item.amount || item.quantity)) return undefined
  const { price, quantity, fee, amount } = item
  const settled = item.sub_type === 'cash' ? settledAmount(holding, item) : 0
  const base = round((readNumber(price, '价格') ?? 0) * (readNumber(quantity, '份额') ?? 0), 2)
  const date = readDate(item.tx_date)
  const rate = rateOf(holding, date)
  const original_amount =
    round(settled / rate, 2) ||
    readNumber(amount, '金额') ||
    round(base + (item.direction === 'buy' ? (readNumber(fee, '手续费') ?? 0) : 0), 2)
  return {
    id: '',
    asset_id: holding.id,
    portfolio_id: '',
    date,
    type: String(item.direction),
    sub_type: item.sub_type ? String(item.sub_type) : null,
    quantity: readNumber(quantity, '份额') ?? null,
    original_price: readNumber(price, '价格') ?? null,
    original_amount,
    amount: round(original_amount * rate, 2),
  }
}

/**
 * Whether an entry is probably the same trade, although its amount or quantity differs by less than 5 %, as users often
 * forget the fee. If the asset has only one price per day, a different price is ignored, as users often round it.
 */
function isSimilar(recorded: Entry, entry: Entry, hasOnePrice: boolean): boolean {
  const isNear = (wanted: number | null | undefined, stored: number | null | undefined) =>
    !wanted || Math.abs((stored ?? 0) - wanted) < wanted * 0.05
  const { original_price, original_amount, amount, quantity } = recorded
  // For Hong Kong Connect, lists contain amounts in CNY, so compare with both stored amounts.
  const isNearAmount = [original_amount, amount].some((one) => isNear(entry.original_amount, one))
  const price = hasOnePrice ? original_price : entry.original_price || original_price
  return (
    (isNearAmount && isSame(recorded, { ...entry, original_price: price })) ||
    (isNear(entry.quantity, quantity) && isSame(recorded, { ...entry, quantity: null }))
  )
}

/**
 * For assets whose prices are published a day late, the ledger has the day of the price, but lists may have the day
 * of the order or the confirmation. Finds such entries by quantity and price.
 */
function findWithOtherDay(account: Account, entry: Entry): Entry[] {
  const instrument = pricedInstrument(requireHolding(account, entry.asset_id))
  const { date, quantity, original_price: price } = entry
  if (!instrument || !quantity || !price || publishedOn(instrument, date) === date) return []
  const days = [tradingDayBefore, tradingDayAfter].map((next) => toDate(next(instrument.market, toDay(date))))
  return recordedOn(account, entry, days).filter(
    (recorded) =>
      isSame(recorded, { ...entry, date: recorded.date }) &&
      Math.abs((recorded.original_price ?? 0) - price) < 0.00005,
  )
}

function findSimilar(account: Account, entry: Entry): Entry[] {
  const hasOnePrice = !pricedInstrument(requireHolding(account, entry.asset_id))?.exchangeTraded
  return recordedOn(account, entry).filter((recorded) => isSimilar(recorded, entry, hasOnePrice))
}

/** The ways to find the recorded entry of a trade, the most reliable first. */
export const duplicateFinders: ((account: Account, entry: Entry) => Entry[])[] = [
  (account, entry) => recordedOn(account, entry).filter((recorded) => isSame(recorded, entry)),
  findSimilar,
  (account, entry) => (entry.type === 'dividend' ? recordsOfDividend : findWithOtherDay)(account, entry),
  (account, entry) => (entry.type === 'dividend' ? recordsOfDividend(account, entry, true) : []),
]

export function findDuplicates(account: Account, body: Body): { items: DuplicateHit[] } {
  const holding = requireHolding(account, body.asset_id)
  const items = readRecords(body.items, '补录记录').flatMap((item, index): DuplicateHit[] => {
    const entry = entryToCompare(holding, item)
    const [duplicate] = entry ? duplicateFinders.flatMap((find) => find(account, entry)) : []
    if (!duplicate) return []
    return [
      {
        index,
        matched_date: duplicate.date,
        direction: duplicate.type,
        existing_amount: duplicate.original_amount ?? 0,
        existing_quantity: duplicate.quantity || null,
        existing_source: duplicate.is_simple ? 'simple' : 'full',
      },
    ]
  })
  return { items }
}

const requireSimple = (account: Account, id: string): Entry => {
  const entry = account.book.entry(id)
  return entry?.is_simple ? entry : fail(404, '记录不存在或已删除')
}

/** Changes an entry with only an amount. With price and quantity, it becomes a complete transaction. */
export function changeSimple(account: Account, id: string, body: Body) {
  const before = requireSimple(account, id)
  const holding = requireHolding(account, before.asset_id)
  const { original_fee: fee, sub_type } = before
  const unchanged = body.direction === before.type ? { fee, sub_type } : { fee }
  const read = readItem(account, holding, { ...unchanged, ...body })
  const entry = { ...read, id, create_time: before.create_time, update_time: read.create_time }
  const same = findDuplicate(account, entry)
  saveChecked(account, entry)
  return { duplicate_warning: same ? { direction: same.type, matched_date: same.date } : null }
}

export function removeSimple(account: Account, id: string): void {
  account.book.removeEntry(requireSimple(account, id).id)
}
