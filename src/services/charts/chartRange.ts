import type { TimeRange } from '@/records/charts'
import { formatDate } from '@/utils/format'
import { timeRangeOptions } from './timeRange'

/** The time that the trends of one's own charts show. */
export type ChartRange =
  | { key: TimeRange; /** Chosen since the view was opened. */ isNew?: boolean }
  | { key: 'custom'; from: string; to: string }

const days: Partial<Record<TimeRange, number>> = {
  ...{ '7d': 7, '1m': 30, '3m': 90, '6m': 180 },
  ...{ '1y': 365, '2y': 730, '3y': 1095, '5y': 1825, '10y': 3650 },
}

/** The first day of a range that ends today; none for all time. */
export function startOfRange(key: TimeRange, now: Date): string {
  if (key === 'ytd') return `${now.getFullYear()}-01-01`
  const length = days[key]
  return length ? formatDate(new Date(now.getTime() - length * 86_400_000)) : ''
}

/** As the backend takes it: two dates for what was just chosen, the name of a range for what was remembered. */
export function rangeQuery(range: ChartRange, now: Date): string {
  if (range.key === 'custom') return `${range.from},${range.to}`
  const start = range.isNew && startOfRange(range.key, now)
  return start ? `${start},${formatDate(now)}` : range.key
}

export const rangeLabel = ({ key }: ChartRange): string =>
  key === 'custom' ? '自定义' : (timeRangeOptions.find(({ value }) => value === key)?.label ?? '近3月')
