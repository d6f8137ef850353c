import { dayInChina, daysBetween, shiftDays } from '../../src/api/days'

export interface Clock {
  /** The current time; its date is always `today`. */
  now(): Date
  /** Today's date in China as YYYY-MM-DD, or the fixed date of APP_TODAY. */
  today(): string
  /** Starts the next day. Only available if the date is fixed. */
  moveOn?(): void
}

export function createClock(fixedDay?: string): Clock {
  if (!fixedDay) return { now: () => new Date(), today: () => dayInChina(new Date()) }
  let day = fixedDay
  return {
    // Combines the fixed date with the real time of day.
    now: () => new Date(Date.now() + daysBetween(dayInChina(Date.now()), day) * 86_400_000),
    today: () => day,
    moveOn: () => void (day = shiftDays(day, 1)),
  }
}
