import { shiftDays } from '../../src/api/days'
import { tradingDateUpTo } from '../market/calendar'
import { findInstrument } from '../market/instruments'
import { newestPrice } from '../market/prices'
import type { Holding } from '../schema/assets'
import type { Book } from './book'

/** Whether a market publishes the holding's prices. A user's own fund only has prices from imported files. */
export function hasMarket({ system_asset_id }: Holding): boolean {
  const instrument = findInstrument(system_asset_id)
  return instrument !== undefined && !instrument.knownPrices
}

const newestDay = (holding: Holding, today: string) =>
  newestPrice(findInstrument(holding.system_asset_id)!, today).date

/** The last day, up to `day`, on which the holding's market was open. */
const openDay = (holding: Holding, day: string) =>
  tradingDateUpTo(findInstrument(holding.system_asset_id)!.market, day)

const latest = (days: string[]) => days.reduce((one, other) => (one > other ? one : other), '')

/**
 * The day to which all totals of daily profit refer: today from its first closing prices on, otherwise the latest day
 * with all prices. Empty without listed holdings.
 */
export function profitDay(book: Book, today: string, hasClosed: boolean): string {
  const listed = book.holdings().filter((holding) => {
    if (!holding.system_asset_id) return false
    const { quantity, daily } = book.valuation(holding)
    return quantity > 0 || daily
  })
  const active = listed.filter(hasMarket)
  if (!active.length) return latest(listed.map((holding) => openDay(holding, newestDay(holding, today))))
  let day = latest(active.map((holding) => newestDay(holding, today)))
  if (day === today && hasClosed) return day
  const isComplete = () =>
    active.every((holding) => openDay(holding, day) <= newestDay(holding, today)) &&
    active.some((holding) => openDay(holding, day) === day)
  while (day && !isComplete()) day = shiftDays(day, -1)
  return day
}

/**
 * Why the holding has no daily profit yet: its price of the day isn't published, or it is new and has only one price.
 */
export function missingProfitReason(
  book: Book,
  holding: Holding,
  today: string,
): 'awaiting_quote' | 'new_asset' | undefined {
  if (!hasMarket(holding) || book.valuation(holding).quantity <= 0) return undefined
  const due = openDay(holding, book.profitDay)
  if (newestDay(holding, today) < due) return 'awaiting_quote'
  const day = book.countedDay(holding)
  return day?.date === due && day.daily ? undefined : 'new_asset'
}

/** How many holdings have their price of the day. */
export function priceProgress(book: Book, holdings: Holding[], today: string) {
  const active = holdings.filter((holding) => hasMarket(holding) && book.valuation(holding).quantity > 0)
  const waiting = active.flatMap((holding) => missingProfitReason(book, holding, today) ?? [])
  return {
    priced: active.length,
    updated: active.length - waiting.length,
    withoutBaseline: waiting.filter((reason) => reason === 'new_asset').length,
    priceDate: latest(active.map((holding) => newestDay(holding, today))),
  }
}
