import { toDate, toDay, weekday } from '../../src/api/days'
import type { MarketCode } from '../../src/api/market'

/** The minute of the day in China, from 0 to 1439. */
export const chinaMinute = (moment: Date) => Math.floor(moment.getTime() / 60_000 + 8 * 60) % (24 * 60)

/** The first day of each lunar year. */
const springFestivals = new Map(
  (
    '2014-01-31 2015-02-19 2016-02-08 2017-01-28 2018-02-16 2019-02-05 2020-01-25 2021-02-12 2022-02-01 ' +
    '2023-01-22 2024-02-10 2025-01-29 2026-02-17 2027-02-06 2028-01-26 2029-02-13 2030-02-03 2031-01-23 ' +
    '2032-02-11 2033-01-31 2034-02-19 2035-02-08 2036-01-28'
  )
    .split(' ')
    .map((date) => [date.slice(0, 4), toDay(date)]),
)

/** A market, or Hong Kong Connect, which is only open if both of its markets are. */
export type Calendar = MarketCode | 'connect'

/** Whether a day is e.g. the third Monday of its month. */
const isNthWeekday = (day: number, monthDay: number, weekdayWanted: number, nth: number) =>
  weekday(day) === weekdayWanted && Math.ceil(monthDay / 7) === nth

/** Approximates the real holidays, apart from weekends. */
function isHoliday(market: Calendar, day: number): boolean {
  if (market === 'connect') return isHoliday('a', day) || isHoliday('hk', day)
  const date = toDate(day)
  const monthDay = date.slice(5)
  const dayOfMonth = Number(date.slice(8))
  if (monthDay === '01-01') return true
  if (market === 'us') {
    const month = date.slice(5, 7)
    if (monthDay === '07-04' || monthDay === '12-25' || monthDay === '06-19') return true
    if (month === '01' || month === '02') return isNthWeekday(day, dayOfMonth, 1, 3)
    if (month === '05') return weekday(day) === 1 && dayOfMonth > 24
    if (month === '09') return isNthWeekday(day, dayOfMonth, 1, 1)
    return month === '11' && isNthWeekday(day, dayOfMonth, 4, 4)
  }
  const sinceFestival = day - (springFestivals.get(date.slice(0, 4)) ?? NaN)
  if (market === 'hk') {
    const fixed = ['04-05', '05-01', '07-01', '10-01', '12-25', '12-26']
    return (sinceFestival >= 0 && sinceFestival <= 2) || fixed.includes(monthDay)
  }
  const golden = monthDay >= '10-01' && monthDay <= '10-07'
  const labour = monthDay >= '05-01' && monthDay <= '05-05'
  return (sinceFestival >= -1 && sinceFestival <= 6) || golden || labour || monthDay === '04-05'
}

const cache: Record<Calendar, Map<number, boolean>> = {
  a: new Map(),
  hk: new Map(),
  us: new Map(),
  connect: new Map(),
}

export function isTradingDay(market: Calendar, day: number): boolean {
  let open = cache[market].get(day)
  if (open === undefined) {
    const weekdayNumber = weekday(day)
    open = weekdayNumber !== 0 && weekdayNumber !== 6 && !isHoliday(market, day)
    cache[market].set(day, open)
  }
  return open
}

/** The given day if the market is open, or else the last trading day before it. */
export function tradingDayUpTo(market: Calendar, day: number): number {
  while (!isTradingDay(market, day)) day--
  return day
}

export const tradingDayBefore = (market: Calendar, day: number) => tradingDayUpTo(market, day - 1)

export const tradingDateUpTo = (market: Calendar, date: string) => toDate(tradingDayUpTo(market, toDay(date)))
export const tradingDateBefore = (market: Calendar, date: string) =>
  toDate(tradingDayBefore(market, toDay(date)))

export function tradingDayAfter(market: Calendar, day: number): number {
  do day++
  while (!isTradingDay(market, day))
  return day
}
