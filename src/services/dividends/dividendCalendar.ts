import { oldestFirst } from '@/api/days'
import type {
  DividendCalendar,
  DividendCalendarQuestion,
  DividendCalendarView,
  DividendEvent,
  DividendPeriod,
} from '@/api/dividends'
import { getCurrencySymbol } from '@/utils/currency'

/** Dividends by month, quarter and year. */

export const calendarViews = [
  { value: 'month', label: '按月' },
  { value: 'quarter', label: '按季度' },
  { value: 'year', label: '按年' },
] as const

/** Where the user's dividends begin; without any the calendar still offers some years. */
export const earliestYear = (firstDate: string | undefined): number =>
  Number(/^\d{4}/.exec(firstDate ?? '')?.[0] ?? 2020)

export const calendarQuestion = (
  view_type: DividendCalendarView,
  { year, first, last }: { year: number; first: number; last: number },
): DividendCalendarQuestion =>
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

/** The cells of a view; nothing where the answer is one of another view. */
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

/** Nothing without dividends. */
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

/** Short enough for a cell: from ten thousand on in 万, without a symbol in CNY. */
export function compactMoney({ total, display_total }: DividendPeriod, currency: string): string {
  const hasTwin = currency !== 'CNY' && typeof display_total === 'number'
  const amount = hasTwin ? display_total : total
  const symbol = hasTwin ? getCurrencySymbol(currency) : currency === 'CNY' ? '' : '¥'
  return symbol + (Math.abs(amount) >= 10_000 ? `${(amount / 10_000).toFixed(1)}万` : amount.toFixed(2))
}

/** Earliest first. */
export const periodRecords = ({ records = [] }: DividendPeriod): DividendEvent[] =>
  records.toSorted(oldestFirst(({ ex_date }) => ex_date))
