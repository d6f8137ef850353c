import { oldestFirst } from '@/api/days'
import type {
  DividendCalendar,
  DividendCalendarParams,
  DividendCalendarView,
  DividendEvent,
  DividendPeriod,
} from '@/api/dividends'
import { readFigure } from '@/api/numbers'
import { getCurrencySymbol } from '@/utils/currency'
import { exDateOf } from './dividendEvents'

/** The dividend calendar by month, quarter and year. */

export const calendarViews = [
  { value: 'month', label: '按月' },
  { value: 'quarter', label: '按季度' },
  { value: 'year', label: '按年' },
] as const

/** The year of the user's first dividend; 2020 if there is none. */
export const earliestYear = (firstDate: string | undefined): number =>
  Number(/^\d{4}/.exec(firstDate ?? '')?.[0] ?? 2020)

export const calendarParams = (
  view_type: DividendCalendarView,
  { year, first, last }: { year: number; first: number; last: number },
): DividendCalendarParams =>
  view_type === 'year' ? { view_type, start_year: first, end_year: last } : { view_type, year }

export interface CalendarCell {
  key: number
  label: string
  note: string
  period: DividendPeriod
}

const labels = {
  month: (month: number) => ({ label: `${month}月`, note: '' }),
  quarter: (quarter: number) => ({ label: `Q${quarter}`, note: `${quarter * 3 - 2}-${quarter * 3}月` }),
  year: (year: number) => ({ label: `${year}年`, note: '' }),
}

/** The cells of a view; undefined if the data belongs to another view. */
export function calendarCells(
  calendar: DividendCalendar | undefined,
  view: DividendCalendarView,
): CalendarCell[] | undefined {
  return calendar?.[`${view}s`]?.map((period) => {
    const key = period[view] ?? 0
    return { key, ...labels[view](key), period }
  })
}

export interface CalendarTotal {
  label: string
  amount: number
  display: number | undefined
  count: number
}

/** The total of the year, or of all years in the view by year; undefined without dividends. */
export function calendarTotal(
  calendar: DividendCalendar,
  view: DividendCalendarView,
): CalendarTotal | undefined {
  const total: CalendarTotal =
    view === 'year'
      ? {
          label: '累计分红合计',
          amount: calendar.total ?? 0,
          display: calendar.display_total,
          count: calendar.total_event_count ?? 0,
        }
      : {
          label: '全年分红合计',
          amount: calendar.year_total ?? 0,
          display: calendar.display_year_total,
          count: calendar.year_event_count ?? 0,
        }
  return total.amount ? total : undefined
}

/** A short amount for a cell: in 万 from 10,000 on, and without a symbol in CNY. The backend may not know it. */
export function compactMoney({ total, display_total }: DividendPeriod, currency: string): string {
  const isConverted = currency !== 'CNY' && typeof display_total === 'number'
  const amount = readFigure(isConverted ? display_total : total)
  if (amount === undefined) return '--'
  const symbol = isConverted ? getCurrencySymbol(currency) : currency === 'CNY' ? '' : '¥'
  return symbol + (Math.abs(amount) >= 10_000 ? `${(amount / 10_000).toFixed(1)}万` : amount.toFixed(2))
}

/** The dividends of a period, the oldest first, each with its portfolios, the largest part first. */
export const periodRecords = ({ records = [] }: DividendPeriod): DividendEvent[] =>
  records.toSorted(oldestFirst(exDateOf)).map(({ sub_holdings = [], ...event }) => ({
    ...event,
    sub_holdings: sub_holdings.toSorted((one, other) => other.earned - one.earned),
  }))
