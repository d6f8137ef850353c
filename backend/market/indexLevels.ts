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
  let own = closes.get(index.code)
  if (!own) closes.set(index.code, (own = new Map()))
  let found = own.get(day)
  if (!found) {
    const leader = findInstrument(index.trackers[0])!
    found = { date: toDate(day), close: round(index.level * Math.exp(logGrowth(leader, day)), 2) }
    own.set(day, found)
  }
  return found
}

/** The level on a date, or on the last trading day before it. */
export function levelOn(index: Index, date: string): IndexDay | undefined {
  const day = toDay(date)
  return day < firstDay ? undefined : closingLevel(index, Math.max(firstDay, tradingDayUpTo('a', day)))
}

export const latestLevel = (index: Index, today: string): IndexDay => levelOn(index, today)!

/** The level for an order of this date: on a holiday, that of the next trading day, once published. */
export function tradingLevel(index: Index, date: string, today: string): IndexDay | undefined {
  const day = toDay(date)
  const next = isTradingDay('a', day) ? day : tradingDayAfter('a', day)
  return levelOn(index, next <= toDay(today) ? toDate(next) : date)
}

/** All levels from the one that applies on `date`, oldest first. */
export function levelsSince(index: Index, date: string, today: string): IndexDay[] {
  const last = toDay(today)
  const days: IndexDay[] = []
  // The range "all" has no valid first date.
  const from = toDay(date)
  let day = from > firstDay ? tradingDayUpTo('a', from) : firstDay
  for (; day <= last; day = tradingDayAfter('a', day)) days.push(closingLevel(index, day))
  return days
}
