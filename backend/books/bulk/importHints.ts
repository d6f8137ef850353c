import { shiftDays } from '../../../src/api/days'
import type { StatementParseRow } from '../../../src/api/imports'
import { sum } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { findInstrument } from '../../market/instruments'
import { pricingDay } from '../../market/prices'
import type { Holding } from '../../schema/assets'
import type { Entry } from '../../schema/trades'
import { groupBy } from '../groupBy'
import { duplicateFinders, entryToCompare, isSame, recordedOn } from './simpleEntries'
import { takeWaiting, waitingTrades } from './waitingTrades'

type ReadTrade = Pick<
  StatementParseRow,
  'trade_date' | 'trade_time' | 'direction' | 'sub_type' | 'amount' | 'price' | 'quantity' | 'fee'
>
interface ListedTrade {
  holding: Holding
  trade: ReadTrade
  /** The list contains an equal trade, e.g. another part of the same order, but this one isn't a duplicate. */
  isSeparate?: boolean
}

/**
 * The day on which a fund order gets its price, and which the ledger stores: for an order of an evening or a holiday,
 * the next trading day.
 */
function pricedOn({ holding, trade: { trade_date: date, trade_time: time = '', direction } }: ListedTrade) {
  const instrument = findInstrument(holding.system_asset_id)
  if (!date || !instrument || instrument.exchangeTraded || direction === 'dividend') return date
  return pricingDay(instrument, time > '15:00:00' ? shiftDays(date, 1) : date)
}

/** The date with which a trade is offered for import. If its price isn't listed, the one of this day will be used. */
const importDate = (listed: ListedTrade) => (listed.trade.price ? listed.trade.trade_date : pricedOn(listed))

function toEntry(listed: ListedTrade): Entry | undefined {
  const { direction, sub_type, ...figures } = listed.trade
  const item = { ...figures, tx_date: importDate(listed), direction, sub_type: sub_type || undefined }
  return direction ? entryToCompare(listed.holding, { ...item, settled_amount: figures.amount }) : undefined
}

/**
 * Finds the recorded entry of each trade. An entry is matched to one trade only, except for the parts of an order.
 * Exact matches come first: users who invest the same amount every day have equal entries on neighbouring days.
 */
function findKnown(
  account: Account,
  list: ListedTrade[],
  entries: (Entry | undefined)[],
): (Entry | undefined)[] {
  const duplicates: (Entry | undefined)[] = list.map(() => undefined)
  const matched = new Set<string>()
  // The user may have recorded a fund order on the day of the order or on that of its price.
  const onOtherDay = entries.map((entry, index) => {
    const { trade_date } = list[index]!.trade
    return entry && { ...entry, date: entry.date === trade_date ? pricedOn(list[index]!) : trade_date }
  })
  for (const candidates of [entries, onOtherDay]) {
    for (const find of duplicateFinders) {
      for (const [index, entry] of candidates.entries()) {
        if (!entry || duplicates[index]) continue
        const duplicate = find(account, entry).find(({ id }) => !matched.has(id))
        if (duplicate) matched.add(duplicate.id)
        duplicates[index] = duplicate
      }
    }
  }
  matchSplitOrders(account, entries, duplicates, matched)
  return duplicates
}

/**
 * Brokers list the parts in which an order was filled, but the user may have recorded the order as one trade, or the
 * reverse. The parts are recognised by their total quantity.
 */
function matchSplitOrders(
  account: Account,
  entries: (Entry | undefined)[],
  duplicates: (Entry | undefined)[],
  matched: Set<string>,
) {
  const total = (trades: Entry[]) =>
    sum(
      trades.map(({ quantity }) => quantity),
      4,
    )
  const unmatched = (entry: Entry | undefined, index: number) =>
    entry?.quantity && entry.type !== 'dividend' && !duplicates[index] ? entry : []
  const days = groupBy(
    entries.flatMap(unmatched),
    ({ asset_id, date, type }) => `${asset_id} ${date} ${type}`,
  )
  for (const listed of days.values()) {
    const { type } = listed[0]!
    const recorded = recordedOn(account, listed[0]!).filter(
      (one) => one.type === type && !matched.has(one.id),
    )
    if (listed.length + recorded.length < 3 || total(listed) !== total(recorded)) continue
    for (const entry of listed) duplicates[entries.indexOf(entry)] = recorded[0]
  }
}

/**
 * Reports with which date to import the trades of a list, and which are recorded already, wait for their price or
 * repeat an earlier one in the list. The user decides whether these are duplicates.
 */
export function importHints(account: Account, list: ListedTrade[]): Partial<StatementParseRow>[] {
  const entries = list.map(toEntry)
  const duplicates = findKnown(account, list, entries)
  const waiting = waitingTrades(account)
  const earlier = new Map<string, { entry: Entry; listedOn: string }[]>()
  return list.map((listed, index) => {
    const { holding, trade } = listed
    const { trade_date: listedOn } = trade
    const trade_date = importDate(listed)
    const day = `${holding.id} ${trade_date}`
    const ofDay = earlier.get(day) ?? []
    earlier.set(day, ofDay)
    const entry = entries[index]
    const equal = ofDay.filter((one) => entry && isSame(one.entry, entry))
    if (entry) ofDay.push({ entry, listedOn })
    const isSeparate =
      listed.isSeparate || (equal.length > 0 && equal.every((one) => one.listedOn !== listedOn))
    const duplicate = duplicates[index]
    const known = duplicate ?? (entry && takeWaiting(waiting, entry))
    return {
      // An order of the evening before comes before those of the day.
      ...(trade_date !== listedOn && { trade_date, trade_time: '00:00:00' }),
      ...(isSeparate && { is_separate: true }),
      ...((known || (equal.length > 0 && !isSeparate)) && { duplicate_level: 'same' }),
      ...(known && { duplicate_hint_date: known.date }),
      ...(duplicate && {
        duplicate_hint: {
          date: duplicate.date,
          direction: duplicate.type,
          sub_type: duplicate.sub_type ?? trade.sub_type,
          amount: duplicate.original_amount ?? 0,
          price: duplicate.original_price || null,
          quantity: duplicate.quantity || null,
          fee: duplicate.original_fee || null,
        },
      }),
    }
  })
}
