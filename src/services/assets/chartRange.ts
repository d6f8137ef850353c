import type { TimeRange } from '@/records/charts'
import type { TimeRangeOption } from '@/services/charts/timeRange'
import { formatDate, getTodayString } from '@/utils/format'

/** Which part of an asset's history a chart shows. Dates are texts "YYYY-MM-DD" and compared as such. */

export const assetRangeOptions: TimeRangeOption[] = [
  { label: '近1月', value: '1m' },
  { label: '近3月', value: '3m' },
  { label: '近6个月', value: '6m' },
  { label: '近1年', value: '1y' },
  { label: '今年', value: 'ytd' },
  { label: '近2年', value: '2y' },
  { label: '近3年', value: '3y' },
  { label: '近5年', value: '5y' },
  { label: '近10年', value: '10y' },
  { label: '全部', value: 'all' },
]
export const assetRanges = assetRangeOptions.map(({ value }) => value)

const rangeMonths: Partial<Record<TimeRange, number>> = { '1m': 1, '3m': 3, '6m': 6 }
const rangeYears: Partial<Record<TimeRange, number>> = { '1y': 1, '2y': 2, '3y': 3, '5y': 5, '10y': 10 }
const rangeDays: Partial<Record<TimeRange, number>> = {
  '7d': 7,
  '1m': 30,
  '3m': 90,
  '6m': 180,
  '1y': 365,
  '2y': 730,
  '3y': 1095,
  '5y': 1825,
  '10y': 3650,
}

/** The first day of a range that goes by the calendar: a month back from 31 March is the last of February. */
export function getCalendarRangeStart(range: TimeRange, endDate: string): string | undefined {
  const [year, month, day] = endDate.split('-').map(Number)
  if (range === 'all' || !year || !month || !day) return undefined
  if (range === 'ytd') return `${year}-01-01`
  const back = rangeMonths[range] ?? (rangeYears[range] ?? 0) * 12
  if (!back) return undefined
  const first = new Date(year, month - 1 - back, 1)
  const length = new Date(first.getFullYear(), first.getMonth() + 1, 0).getDate()
  return formatDate(new Date(first.getFullYear(), first.getMonth(), Math.min(day, length)))
}

/** The first day of a range that counts days, back from today unless a day is given. */
export function getDayRangeStart(range: TimeRange, baseDate?: string | null): string | undefined {
  if (range === 'all') return undefined
  const base = readDay(baseDate) ?? readDay(getTodayString())!
  if (range === 'ytd') return `${base.getFullYear()}-01-01`
  const days = rangeDays[range]
  return days === undefined
    ? undefined
    : formatDate(new Date(base.getFullYear(), base.getMonth(), base.getDate() - days))
}

function readDay(text?: string | null): Date | undefined {
  const [year, month, day, more] = (text ?? '').split('-').map(Number)
  if (!year || !month || !day || more !== undefined || month > 12 || day > 31) return undefined
  return new Date(year, month - 1, day)
}

interface Dated {
  date?: string | null
}

/** By the calendar, with one point before the start, so that the line reaches the edge. */
export function sliceSeriesByRange<Row extends Dated>(
  series: Row[],
  range: TimeRange,
  endDate?: string | null,
): Row[] {
  const start = getCalendarRangeStart(range, endDate || series.at(-1)?.date || '')
  if (!start) return series
  const first = series.findIndex(({ date }) => (date ?? '') >= start)
  if (first < 0) return []
  return series.slice(first > 0 && series[first]!.date! > start ? first - 1 : first)
}

/** By days, both ends included; without an end it reaches as far as there are rows. */
export function filterByRange<Row extends Dated>(
  rows: Row[],
  range: TimeRange,
  endDate?: string | null,
): Row[] {
  const start = getDayRangeStart(range, endDate)
  if (!start && !endDate) return rows
  return rows.filter(({ date }) => (!start || (date ?? '') >= start) && (!endDate || (date ?? '') <= endDate))
}
