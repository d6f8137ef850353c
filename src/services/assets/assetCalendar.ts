import type { HistoryDay } from '@/api/assetHistory'
import { daysInMonth } from '@/api/days'
import { readFigure, round, sum } from '@/api/numbers'
import { shortCellAmount, type PnlCalendarView } from '@/services/profit/pnlCalendar'
import { twoDigits } from '@/utils/format'
import { isReinvested, type Trade } from './assetTrades'
import { tradesByDay } from './tradeMarkers'

/** The data of an asset's profit calendar. */

export interface CalendarMonth {
  year: number
  /** January is 1. */
  month: number
}

export interface AssetCalendarSource {
  series: HistoryDay[]
  trades: Trade[]
  /** The asset is traded through Hong Kong Connect, so profits are in CNY. */
  isConnect: boolean
  /** YYYY-MM-DD. */
  today: string
}

const dayProfit = (day: HistoryDay, isConnect: boolean) =>
  readFigure(isConnect ? day.daily_pnl : day.daily_pnl_original)

/** The time-weighted return: the daily returns multiplied, so that later purchases don't affect it. */
export function linkedReturn(days: HistoryDay[]): number | undefined {
  const returns = days.flatMap(({ daily_return }) => readFigure(daily_return) ?? [])
  if (!returns.length) return undefined
  return round((returns.reduce((product, each) => product * (1 + each / 100), 1) - 1) * 100, 2)
}

const profitOf = (days: HistoryDay[], isConnect: boolean) => sum(days.map((day) => dayProfit(day, isConnect)))

export function calendarDays(
  { series, trades, isConnect, today }: AssetCalendarSource,
  shown: CalendarMonth,
) {
  const daysByDate = new Map(series.map((day) => [day.date.slice(0, 10), day]))
  const traded = tradesByDay(trades)
  const count = daysInMonth(shown.year, shown.month)
  return Array.from({ length: count }, (_, index) => {
    const dateStr = `${shown.year}-${twoDigits(shown.month)}-${twoDigits(index + 1)}`
    const record = daysByDate.get(dateStr)
    const weekday = new Date(shown.year, shown.month - 1, index + 1).getDay()
    const entries = traded.get(dateStr) ?? []
    const pnl = record && dayProfit(record, isConnect)
    const rate = record && readFigure(record.daily_return)
    return {
      day: index + 1,
      dateStr,
      pnl,
      rate,
      hasData: record !== undefined,
      hasValue: (pnl !== undefined || rate !== undefined) && weekday !== 0 && weekday !== 6,
      isToday: dateStr === today,
      isFuture: dateStr > today,
      hasBuy: entries.some((trade) => trade.type === 'buy' || isReinvested(trade)),
      hasSell: entries.some(({ type }) => type === 'sell'),
    }
  })
}

/** The column of the month's first day, starting at 1 for Sunday. */
export const firstColumn = ({ year, month }: CalendarMonth) => new Date(year, month - 1, 1).getDay() + 1

export function calendarGroups(
  { series, isConnect }: AssetCalendarSource,
  view: PnlCalendarView,
  year: number,
) {
  const group = (key: string, label: string, belongs: (date: string) => boolean) => {
    const days = series.filter(({ date }) => belongs(date))
    const hasData = days.length > 0
    const pnl = hasData ? profitOf(days, isConnect) : undefined
    return { key, label, pnl, rate: linkedReturn(days), hasData, clickable: false }
  }
  const monthOf = (date: string) => Number(date.slice(5, 7))
  const inYear = (date: string) => date.startsWith(`${year}-`)
  const numbers = (count: number) => Array.from({ length: count }, (_, index) => index + 1)
  if (view === 'month') {
    return numbers(12).map((month) =>
      group(`m-${month}`, `${month}月`, (date) => inYear(date) && monthOf(date) === month),
    )
  }
  if (view === 'quarter') {
    return numbers(4).map((quarter) =>
      group(
        `q-${quarter}`,
        `Q${quarter}`,
        (date) => inYear(date) && Math.ceil(monthOf(date) / 3) === quarter,
      ),
    )
  }
  const years = [...new Set(series.map(({ date }) => date.slice(0, 4)))].sort()
  return years.map((each, index) => group(`y-${index}`, `${each}年`, (date) => date.startsWith(each)))
}

export function calendarSummary(
  { series, isConnect }: AssetCalendarSource,
  view: PnlCalendarView,
  { year, month }: CalendarMonth,
) {
  const period = { day: `${year}-${twoDigits(month)}`, month: `${year}-`, quarter: `${year}-`, year: '' }[
    view
  ]
  const label = { day: '本月每日收益合计', year: '全部收益合计' }[view as 'day'] ?? `${year}年收益合计`
  const days = series.filter(({ date }) => date.startsWith(period))
  const isKnown =
    view === 'day' ? days.some((day) => dayProfit(day, isConnect) !== undefined) : days.length > 0
  return isKnown ? { label, pnl: profitOf(days, isConnect), rate: linkedReturn(days) } : undefined
}

export const periodName = (view: PnlCalendarView, { year, month }: CalendarMonth) =>
  view === 'day' ? `${year}年${month}月` : view === 'year' ? '' : `${year}年`

/** Moves by a month in the view of days, by a year in the others. */
export function stepPeriod(
  view: PnlCalendarView,
  { year, month }: CalendarMonth,
  step: number,
): CalendarMonth {
  if (view === 'year') return { year, month }
  if (view !== 'day') return { year: year + step, month }
  const date = new Date(year, month - 1 + step, 1)
  return { year: date.getFullYear(), month: date.getMonth() + 1 }
}

export const cellAmount = (value: number) => shortCellAmount(value, 1)
