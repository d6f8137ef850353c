import { readFigure, round } from '@/api/numbers'
import { signClass, type SignClass } from '@/utils/figures'
import { formatAmount, shortenAmount, type Figure } from '@/utils/format'

export type PnlCalendarView = 'day' | 'month' | 'quarter' | 'year'
/** What the cells of the calendar show. */
export type PnlCalendarMetric = 'pnl' | 'rate'

export interface PnlCalendarDay {
  day: number
  dateStr: string
  pnl?: Figure
  rate?: Figure
  /** If false, the cell shows no figure, e.g. on weekends. */
  hasValue?: boolean
  /** Tapping the cell opens its details. */
  hasData?: boolean
  isToday?: boolean
  isFuture?: boolean
  hasBuy?: boolean
  hasSell?: boolean
}

/** A month, a quarter or a year. */
export interface PnlCalendarGroup {
  key: string
  label: string
  pnl?: Figure
  rate?: Figure
  hasData?: boolean
  clickable?: boolean
  month?: number
  quarter?: number
  year?: number
}

export interface PnlCalendarSummary {
  label: string
  pnl?: Figure
  rate?: Figure
}

/** Replaces the calendar's default formats for profits, rates and the total. */
export interface PnlCalendarFormat {
  value?(value: number): string
  rate?(value: number): string
  total?(value: number): string
}

const signed = (value: number, size: string) => (value > 0 ? '+' : value < 0 ? '-' : '') + size

const wholeAmount = (size: number) => (size < 1 ? round(size, 2).toFixed(2) : String(Math.round(size)))

/** Short enough for a narrow cell: without decimals from 1 on. */
export function shortCellAmount(value: number, wan: number): string {
  const size = Math.abs(value)
  return size < 0.005 ? '0' : signed(value, shortenAmount(size, { wan, yi: false, plain: wholeAmount }))
}
export const cellAmount = (value: number) => shortCellAmount(value, 2)

const defaults: Required<PnlCalendarFormat> = {
  value: cellAmount,
  rate(value) {
    const percent = round(value * 100, 2)
    return `${percent > 0 ? '+' : ''}${percent.toFixed(2)}%`
  },
  total: (value) => signed(value, formatAmount(round(Math.abs(value), 2))),
}

/** Returns functions that format the figures of a calendar. Missing figures result in an empty text. */
export function calendarTexts(format: PnlCalendarFormat = {}) {
  const text = (kind: keyof PnlCalendarFormat) => (value: Figure) => {
    const number = readFigure(value)
    return number === undefined ? '' : (format[kind] ?? defaults[kind])(number)
  }
  return { value: text('value'), rate: text('rate'), total: text('total') }
}

export const signOf = (value: Figure): SignClass | undefined =>
  readFigure(value) === undefined ? undefined : signClass(value)
