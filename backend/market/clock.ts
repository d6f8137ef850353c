import { dayInChina, daysBetween, shiftDays } from '../../src/api/days'

export interface Clock {
  /** Always on the day that is today. */
  now(): Date
  /** The day in China as YYYY-MM-DD, or the day that the settings fixed. */
  today(): string
  /** Begins the next day; only where the settings fixed it, as it does so by itself otherwise. */
  moveOn?(): void
}

export function createClock(fixedDay?: string): Clock {
  if (!fixedDay) return { now: () => new Date(), today: () => dayInChina(new Date()) }
  let day = fixedDay
  return {
    // What is entered on that day was created on it, at this time of the day. At midnight it begins anew.
    now: () => new Date(Date.now() + daysBetween(dayInChina(Date.now()), day) * 86_400_000),
    today: () => day,
    moveOn: () => void (day = shiftDays(day, 1)),
  }
}
