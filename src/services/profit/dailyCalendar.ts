import { daysInMonth } from '@/api/days'
import { readFigure } from '@/api/numbers'
import type { ProfitMonth, ProfitMonths, ProfitOfPeriod, ProfitQuarters, ProfitYears } from '@/api/profit'
import type { CalendarMonth } from '@/services/assets/assetCalendar'
import { getCurrencySymbol } from '@/utils/currency'
import { formatSignedMoney, twoDigits } from '@/utils/format'
import {
  cellAmount,
  type PnlCalendarDay,
  type PnlCalendarFormat,
  type PnlCalendarGroup,
  type PnlCalendarSummary,
  type PnlCalendarView,
} from './pnlCalendar'
import { shownProfit } from './rankRows'

/** The calendar's data for the current view. */
export type CalendarResponses = {
  day?: ProfitMonth
  month?: ProfitMonths
  quarter?: ProfitQuarters
  year?: ProfitYears
}

/** All days of the month, also those without a profit. */
export function dayCells(
  { year, month }: CalendarMonth,
  today: string,
  profits?: ProfitMonth,
): PnlCalendarDay[] {
  const daysByDate = new Map(profits?.days.map((day) => [day.date, day]))
  return Array.from({ length: daysInMonth(year, month) }, (_, index) => {
    const dateStr = `${year}-${twoDigits(month)}-${twoDigits(index + 1)}`
    const day = daysByDate.get(dateStr)
    const pnl = day && shownProfit(day, profits?.display_currency)
    const hasFigure = pnl !== undefined
    return {
      day: index + 1,
      dateStr,
      pnl,
      rate: day?.return_rate,
      hasValue: hasFigure,
      hasData: hasFigure,
      isToday: dateStr === today,
      isFuture: dateStr > today,
    }
  })
}

export function groupCells(view: PnlCalendarView, data: CalendarResponses): PnlCalendarGroup[] {
  const cell = (part: ProfitOfPeriod, currency?: string) => {
    const pnl = shownProfit(part, currency)
    return { pnl, rate: part.return_rate, hasData: pnl !== undefined, clickable: true }
  }
  const { month, quarter, year } = data
  if (view === 'month' && month) {
    return month.months.map((part) => ({
      key: `m-${part.month}`,
      label: `${part.month}月`,
      month: part.month,
      ...cell(part, month.display_currency),
    }))
  }
  if (view === 'quarter' && quarter) {
    return quarter.quarters.map((part) => ({
      key: `q-${part.quarter}`,
      label: `Q${part.quarter}`,
      quarter: part.quarter,
      ...cell(part, quarter.display_currency),
    }))
  }
  if (view !== 'year' || !year) return []
  return year.years.map((part) => ({
    key: `y-${part.year}`,
    label: `${part.year}年`,
    year: part.year,
    ...cell(part, year.display_currency),
  }))
}

/** The total of the visible period. */
export function calendarTotal(
  view: PnlCalendarView,
  data: CalendarResponses,
): PnlCalendarSummary | undefined {
  const { day, year } = data
  if (view === 'day') {
    return (
      day && {
        label: '本月合计',
        pnl: shownProfit(
          { pnl: day.month_total, display_pnl: day.display_month_total },
          day.display_currency,
        ),
        rate: day.month_return_rate,
      }
    )
  }
  if (view === 'year') {
    const total = year && { pnl: year.total, display_pnl: year.display_total }
    return total && { label: '历年每日收益合计', pnl: shownProfit(total, year.display_currency) }
  }
  const fullPeriod = data[view]
  return (
    fullPeriod && {
      label: `${fullPeriod.year}年收益合计`,
      pnl: shownProfit(
        { pnl: fullPeriod.year_total, display_pnl: fullPeriod.display_year_total },
        fullPeriod.display_currency,
      ),
      rate: fullPeriod.year_return_rate,
    }
  )
}

export const calendarFormat = (currency = 'CNY'): PnlCalendarFormat => ({
  value(value) {
    const size = Math.abs(value)
    if (size < 1 || size >= 10_000) return cellAmount(value)
    const rounded = Math.round(value)
    return `${rounded > 0 ? '+' : ''}${rounded}`
  },
  total: (value) => formatSignedMoney(readFigure(value), getCurrencySymbol(currency)),
})
