import { chinaDate, toDay, shiftDate } from './calendar'

export interface Clock {
  now(): Date
  /** The day in China as YYYY-MM-DD, or the day that the settings fixed. */
  today(): string
  /** Begins the next day; only where the settings fixed it, as it does so by itself otherwise. */
  moveOn?(): void
}

export function createClock(fixedDay?: string): Clock {
  const now = () => new Date()
  if (!fixedDay) return { now, today: () => chinaDate(now()) }
  let day = fixedDay
  // What is entered on that day was created on it, at this time of the day.
  const start = toDay(chinaDate(now()))
  return {
    now: () => new Date(Date.now() + (toDay(day) - start) * 86_400_000),
    today: () => day,
    moveOn: () => void (day = shiftDate(day, 1)),
  }
}
