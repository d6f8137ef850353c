import type { HistoryDay } from '@/api/assetHistory'
import { daysInMonth } from '@/api/days'
import { readFigure, round, sum } from '@/api/numbers'
import { rateOfReturn, type InvestedDay } from '@/api/rateOfReturn'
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

/** The money invested on a day: the value at the end of the previous day, plus purchases. */
function openingOf(day: HistoryDay, before: number, value: number, profit = 0): number {
  // A value that was neither there before nor earned was bought.
  const opening = Math.max(before, value && value - profit)
  // Units that were bought and sold on the same day are in neither value, but the day's return refers to them, too.
  const percent = Math.abs(readFigure(day.daily_return) ?? 0)
  const isMore = percent > 0 && Math.abs(profit / opening) * 100 > percent + 0.01
  return isMore ? (Math.abs(profit) / percent) * 100 : opening
}

type Period = Pick<AssetCalendarSource, 'series' | 'isConnect'> & { belongs(date: string): boolean }

/** The rate of return of a period in percent, as in the profit calendar of all holdings. */
function returnOf({ series, isConnect, belongs }: Period): number | undefined {
  const days: InvestedDay[] = []
  let before = 0
  for (const day of series) {
    const price = readFigure(isConnect ? day.price_cny : day.price)
    const value = round((readFigure(day.quantity) ?? 0) * (price ?? 0), 2)
    const profit = dayProfit(day, isConnect)
    const opening = openingOf(day, before, value, profit)
    if (profit !== undefined && belongs(day.date)) days.push({ before, opening, profit })
    before = value
  }
  const rate = days.length ? rateOfReturn(days) : null
  return rate === null ? undefined : round(rate * 100, 2)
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
    return { key, label, pnl, rate: returnOf({ series, isConnect, belongs }), hasData, clickable: false }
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
  const belongs = (date: string) => date.startsWith(period)
  const days = series.filter(({ date }) => belongs(date))
  const isKnown =
    view === 'day' ? days.some((day) => dayProfit(day, isConnect) !== undefined) : days.length > 0
  if (!isKnown) return undefined
  return { label, pnl: profitOf(days, isConnect), rate: returnOf({ series, isConnect, belongs }) }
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
