import type { TimeRange } from '@/api/charts'
import { isDate, shiftMonths } from '@/api/days'
import { startOfRange } from '@/services/charts/chartRange'
import type { TimeRangeOption } from '@/services/charts/timeRange'
import { getTodayString } from '@/utils/format'

/** Selects the part of an asset's history that a chart shows. Dates are texts in the form YYYY-MM-DD. */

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

/** The first day of a range in calendar months: one month before 31 March is the last day of February. */
export function getCalendarRangeStart(range: TimeRange, endDate: string): string | undefined {
  if (!isDate(endDate)) return undefined
  if (range === 'ytd') return startOfRange(range, endDate)
  const back = rangeMonths[range] ?? (rangeYears[range] ?? 0) * 12
  return back ? shiftMonths(endDate, -back) : undefined
}

/** The first day of a range in days, counted back from `baseDate` or today. */
export const getDayRangeStart = (range: TimeRange, baseDate?: string | null): string | undefined =>
  startOfRange(range, isDate(baseDate) ? baseDate : getTodayString()) || undefined

interface Dated {
  date?: string | null
}

/** Selects a range in calendar months, and one point before its start, so that the line reaches the edge. */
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

/** Selects a range in days, both ends included. Without `endDate`, the range has no last day. */
export function filterByRange<Row extends Dated>(
  rows: Row[],
  range: TimeRange,
  endDate?: string | null,
): Row[] {
  const start = getDayRangeStart(range, endDate)
  if (!start && !endDate) return rows
  return rows.filter(({ date }) => (!start || (date ?? '') >= start) && (!endDate || (date ?? '') <= endDate))
}
