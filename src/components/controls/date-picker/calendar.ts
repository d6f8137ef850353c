import { shiftDays } from '@/records/days'
import { getTodayString } from '@/utils/format'

/** Dates travel as text "YYYY-MM-DD"; "" means no date. Texts compare like the dates they name. */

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

export const dayFromToday = (offset = 0): CalendarDay => readDate(shiftDays(getTodayString(), offset))!

/** First and last year that the wheel offers. */
export function yearSpan(minDate: string, maxDate: string, thisYear: number): [first: number, last: number] {
  const earliest = readDate(minDate)?.year ?? thisYear
  const latest = readDate(maxDate)?.year
  return [
    Math.min(earliest, thisYear - 20),
    latest === undefined ? thisYear + 30 : Math.max(latest, thisYear + 1),
  ]
}
