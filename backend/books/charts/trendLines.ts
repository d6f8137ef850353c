import type { ChartData, ChartSeries } from '../../../src/api/charts'
import { isDate } from '../../../src/api/days'
import { round, sum } from '../../../src/api/numbers'
import type { TagValue } from '../../../src/api/tags'
import type { Account } from '../../accounts/account'
import { fail } from '../../input/apiError'
import { fromCny } from '../display'
import { rangeStart, trendDays, trendParts } from '../trend'
import type { ChartPart } from './parts'

/** Parses a named period, or two dates separated by a comma. */
function readSpan(range: string, today: string): [from: string, to: string] {
  if (!range.includes(',')) return [rangeStart(range, today), today]
  const [from, to] = range.split(',').sort()
  if (!isDate(from) || !isDate(to)) fail(422, '时间范围无效')
  return [from, to < today ? to : today]
}

/**
 * For each tag, the total value of its holdings over time. Past values are calculated from the transactions; the last
 * one is the current value.
 */
export function trendLines(
  account: Account,
  parts: ChartPart[],
  { tags, range, currency }: { tags: TagValue[]; range: string; currency: string },
): ChartData | undefined {
  const { today } = account
  const shownKeys = new Set(
    parts.flatMap((part) => (tags.some(({ id }) => part.valueIds.includes(id)) ? part.keys : [])),
  )
  const trends = trendParts(account, true).filter(({ key }) => shownKeys.has(key))
  const span = readSpan(range, today)
  const xAxis = trendDays(trends, span)
  if (!trends.some(({ since }) => since <= span[1])) return undefined

  const isUpToNow = span[1] === today
  // `on` needs today as the last date, even if the chart ends earlier.
  const dates = isUpToNow ? xAxis : [...xAxis, today]
  const valuesByKey = new Map(trends.map(({ key, on }) => [key, on(dates)]))
  const series = tags.map(({ id, value: name }): ChartSeries => {
    const tagged = parts.filter((part) => part.valueIds.includes(id))
    const keys = tagged.flatMap((part) => part.keys)
    const data = xAxis.map((_, index) =>
      round(
        keys.reduce((total, key) => total + (valuesByKey.get(key)?.[index] ?? 0), 0),
        2,
      ),
    )
    const display_data = data.map((value, index) => fromCny(value, currency, xAxis[index]!))
    if (isUpToNow) {
      data[data.length - 1] = sum(tagged.map(({ value }) => value.cny))
      display_data[display_data.length - 1] = sum(tagged.map(({ value }) => value.display))
    }
    return { name, data, display_data }
  })
  return { xAxis, series }
}
