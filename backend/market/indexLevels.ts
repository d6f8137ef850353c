import { toDate, toDay } from '../../src/api/days'
import { round } from '../../src/api/numbers'
import { isTradingDay, tradingDayAfter, tradingDayUpTo } from './calendar'
import type { Index } from './indexes'
import { findInstrument } from './instruments'
import { logGrowth } from './prices'

/** The closing level of an index on a trading day. */
export interface IndexDay {
  date: string
  close: number
}

/** The first day with a level. */
const firstDay = toDay('2015-01-05')

const closes = new Map<string, Map<number, IndexDay>>()

function closingLevel(index: Index, day: number): IndexDay {
  let ofThisIndex = closes.get(index.code)
  if (!ofThisIndex) closes.set(index.code, (ofThisIndex = new Map()))
  let cached = ofThisIndex.get(day)
  if (!cached) {
    const leader = findInstrument(index.trackers[0])!
    cached = { date: toDate(day), close: round(index.level * Math.exp(logGrowth(leader, day)), 2) }
    ofThisIndex.set(day, cached)
  }
  return cached
}

/** The level on a date, or on the last trading day before it. */
export function levelOn(index: Index, date: string): IndexDay | undefined {
  const day = toDay(date)
  return day < firstDay ? undefined : closingLevel(index, Math.max(firstDay, tradingDayUpTo('a', day)))
}

export const latestLevel = (index: Index, today: string): IndexDay => levelOn(index, today)!

/**
 * The level for an order of this date. On a holiday, that is the level of the next trading day, or the last known one
 * until then.
 */
export function tradingLevel(index: Index, date: string, today: string): IndexDay | undefined {
  const day = toDay(date)
  const next = isTradingDay('a', day) ? day : tradingDayAfter('a', day)
  return levelOn(index, next <= toDay(today) ? toDate(next) : date)
}

/** All levels from the one that applies on `date`, oldest first. */
export function levelsSince(index: Index, date: string, today: string): IndexDay[] {
  const last = toDay(today)
  const days: IndexDay[] = []
  // For the range "all", `date` is invalid, so the levels start with the first day.
  const from = toDay(date)
  let day = from > firstDay ? tradingDayUpTo('a', from) : firstDay
  for (; day <= last; day = tradingDayAfter('a', day)) days.push(closingLevel(index, day))
  return days
}
