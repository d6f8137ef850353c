/**
 * Date arithmetic. Dates are texts in the form YYYY-MM-DD, which sort correctly. A day is a number, counted from 1
 * January 1970.
 */

const length = 24 * 60 * 60 * 1000
const dates = new Map<number, string>()
const days = new Map<string, number>()

/** Returns the number of the day. A time may follow the date. NaN if the text isn't a date. */
export function toDay(date: string): number {
  let day = days.get(date)
  if (day === undefined) {
    day = Math.floor(Date.parse(`${date.slice(0, 10)}T00:00:00Z`) / length)
    // Only cache valid dates: users type other texts, too, so the cache would keep growing.
    if (date.length === 10 && day === day) days.set(date, day)
  }
  return day
}

export function toDate(day: number): string {
  let date = dates.get(day)
  if (date === undefined) {
    date = new Date(day * length).toISOString().slice(0, 10)
    dates.set(day, date)
  }
  return date
}

export function isDate(text: unknown): text is string {
  if (typeof text !== 'string' || !/^\d{4}-\d{2}-\d{2}$/.test(text)) return false
  const day = toDay(text)
  return !Number.isNaN(day) && toDate(day) === text
}

/** Adds days to a date; a negative number subtracts them. */
export const shiftDays = (date: string, days: number): string => toDate(toDay(date) + days)

/** Negative if `to` is the earlier date. */
export const daysBetween = (from: string, to: string): number => toDay(to) - toDay(from)

const compare = (one: string, other: string) => (one < other ? -1 : one > other ? 1 : 0)

/** Comparators for `sort`, by a date or time of each item. Items with the same date or time keep their order. */
export const oldestFirst =
  <Item>(dateOf: (item: Item) => string) =>
  (one: Item, other: Item): number =>
    compare(dateOf(one), dateOf(other))
export const newestFirst =
  <Item>(dateOf: (item: Item) => string) =>
  (one: Item, other: Item): number =>
    compare(dateOf(other), dateOf(one))

/** Sunday is 0. */
export const weekday = (day: number): number => (((day + 4) % 7) + 7) % 7

/** The same day some months later or earlier; the last day of the month if it is too short. */
export function shiftMonths(date: string, months: number, day = Number(date.slice(8, 10))): string {
  const month = Number(date.slice(5, 7)) + months
  const lastOfMonth = new Date(Date.UTC(Number(date.slice(0, 4)), month, 0))
  const shown = Math.min(day, lastOfMonth.getUTCDate())
  return `${lastOfMonth.toISOString().slice(0, 8)}${String(shown).padStart(2, '0')}`
}

/** January is 1. */
export const daysInMonth = (year: number, month: number): number =>
  new Date(Date.UTC(year, month, 0)).getUTCDate()

/** The date and time in China, e.g. "2026-03-02T10:00:00". */
export const timeInChina = (moment: Date | string | number): string =>
  new Date(new Date(moment).getTime() + 8 * 60 * 60 * 1000).toISOString().slice(0, 19)

export const dayInChina = (moment: Date | string | number): string => timeInChina(moment).slice(0, 10)

/** Returns the moment of a date and time in China. */
export const momentInChina = (date: string, time: string): Date => new Date(`${date}T${time}+08:00`)
