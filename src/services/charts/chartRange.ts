import type { TimeRange } from '@/api/charts'
import { shiftDays } from '@/api/days'
import { timeRangeOptions } from './timeRange'

/** The period that the user's trend charts show. */
export type ChartRange =
  | { key: TimeRange; /** Chosen since the page was opened, not remembered. */ isNew?: boolean }
  | { key: 'custom'; from: string; to: string }

const days: Partial<Record<TimeRange, number>> = {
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

/** The first day of a period that ends today; "" for all time. */
export function startOfRange(key: TimeRange, today: string): string {
  if (key === 'ytd') return `${today.slice(0, 4)}-01-01`
  const length = days[key]
  return length ? shiftDays(today, -length) : ''
}

/** The parameter for the backend: two dates if the period was just chosen, the period's name if it was remembered. */
export function rangeQuery(range: ChartRange, today: string): string {
  if (range.key === 'custom') return `${range.from},${range.to}`
  const start = range.isNew && startOfRange(range.key, today)
  return start ? `${start},${today}` : range.key
}

export const rangeLabel = ({ key }: ChartRange): string =>
  key === 'custom' ? '自定义' : (timeRangeOptions.find(({ value }) => value === key)?.label ?? '近3月')
