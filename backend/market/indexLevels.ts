import { toDate, toDay } from '../../src/api/days'
import { round } from '../../src/api/numbers'
import { isTradingDay, tradingDayAfter, tradingDayUpTo } from './calendar'
import type { Index } from './indexes'
import { findInstrument } from './instruments'
import { logGrowth } from './prices'

/** Where an index closed on a trading day. */
export interface IndexDay {
  date: string
  close: number
}

/** No earlier level is on record. */
const firstDay = toDay('2015-01-05')

const closes = new Map<string, Map<number, IndexDay>>()

function closeOf(index: Index, day: number): IndexDay {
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

/** The level in force on a date: that of the date, or of the last trading day before it. */
export function levelOn(index: Index, date: string): IndexDay | undefined {
  const day = toDay(date)
  return day < firstDay ? undefined : closeOf(index, Math.max(firstDay, tradingDayUpTo('a', day)))
}

export const latestLevel = (index: Index, today: string): IndexDay => levelOn(index, today)!

/** The level at which an order of this date trades: a holiday gets the next one, as soon as it is out. */
export function tradingLevel(index: Index, date: string, today: string): IndexDay | undefined {
  const day = toDay(date)
  const next = isTradingDay('a', day) ? day : tradingDayAfter('a', day)
  return levelOn(index, next <= toDay(today) ? toDate(next) : date)
}

/** All levels from the one in force on a date, oldest first. */
export function levelsSince(index: Index, date: string, today: string): IndexDay[] {
  const last = toDay(today)
  const days: IndexDay[] = []
  // Of all times there is no first date.
  const from = toDay(date)
  let day = from > firstDay ? tradingDayUpTo('a', from) : firstDay
  for (; day <= last; day = tradingDayAfter('a', day)) days.push(closeOf(index, day))
  return days
}
