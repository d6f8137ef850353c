import { daysInMonth } from '@/api/days'

/** In strings, dates are "YYYY-MM-DD", or "" for no date, so that they can be compared. */

export interface CalendarDay {
  year: number
  month: number
  day: number
}

const pad = (value: number, length: number) => String(value).padStart(length, '0')

export const dateText = ({ year, month, day }: CalendarDay) =>
  `${pad(year, 4)}-${pad(month, 2)}-${pad(day, 2)}`

export function readDate(text: string): CalendarDay | undefined {
  const [, year, month, day] = /^(\d{4})-(\d{2})-(\d{2})$/.exec(text) ?? []
  return year ? { year: Number(year), month: Number(month), day: Number(day) } : undefined
}

/** The first and last selectable day; by default from 20 years ago to 30 years ahead. */
export function selectableDays(
  minDate: string,
  maxDate: string,
  today: string,
): [first: string, last: string] {
  const thisYear = Number(today.slice(0, 4))
  return [minDate || `${thisYear - 20}-01-01`, maxDate || `${thisYear + 30}-12-31`]
}

/** The nearest selectable day that exists, e.g. the 28th instead of the 31st of February. */
export function nearestDay(day: CalendarDay, [first, last]: [first: string, last: string]): CalendarDay {
  const text = dateText({ ...day, day: Math.min(day.day, daysInMonth(day.year, day.month)) })
  return readDate(text < first ? first : text > last ? last : text)!
}

/** The first and last selectable year, month of the chosen year, and day of the chosen month. */
export function wheelSpans(chosen: CalendarDay, offered: [first: string, last: string]) {
  const first = readDate(offered[0])!
  const last = readDate(offered[1])!
  const { year, month } = chosen
  const isIn = (edge: CalendarDay) => edge.year === year && edge.month === month
  return {
    year: [first.year, last.year],
    month: [year === first.year ? first.month : 1, year === last.year ? last.month : 12],
    day: [isIn(first) ? first.day : 1, isIn(last) ? last.day : daysInMonth(year, month)],
  } as const
}
