import { dayInChina } from '@/api/days'
import { round } from '@/api/numbers'
import { getCurrencySymbol } from './currency'
import { getTodayString } from './serviceDay'

export { getTodayString }

/** Formats amounts, quantities and dates for all screens. The functions never throw. */

export type Figure = number | string | null | undefined | false

/** The number at the start of a text, without grouping commas; undefined if there is none. */
function leadingNumber(value: Figure): number | undefined {
  if (value === undefined || value === null || value === '' || value === false) return undefined
  const number = typeof value === 'number' ? value : Number.parseFloat(String(value).replaceAll(',', ''))
  return Number.isNaN(number) ? undefined : number
}

export function formatAmount(value: Figure, decimals = 2): string {
  const number = leadingNumber(value) || 0
  if (Math.abs(number) >= 1e21) return String(number)
  const [integer = '', fraction] = number.toFixed(decimals).split('.')
  const grouped = integer.replace(/\B(?=(\d{3})+$)/g, ',')
  return fraction ? `${grouped}.${fraction}` : grouped
}

export function formatMoney(value: Figure, currency?: string | null, decimals = 2): string {
  return getCurrencySymbol(currency) + formatAmount(value, decimals)
}

/** An amount in the user's display currency; in CNY if it couldn't be converted. 0 needs no conversion. */
export function formatConverted(currency: string | undefined, converted: Figure, cny: Figure, decimals = 2) {
  const isConverted = leadingNumber(converted) !== undefined || !leadingNumber(cny)
  const isForeign = currency && currency !== 'CNY' && isConverted
  return isForeign ? formatMoney(converted, currency, decimals) : formatMoney(cny, 'CNY', decimals)
}

export function formatSignedMoney(value: Figure, symbol = '¥', decimals = 2): string {
  const number = leadingNumber(value)
  if (number === undefined) return '--'
  const sign = number > 0 ? '+' : number < 0 ? '-' : ''
  return sign + symbol + formatAmount(Math.abs(number), decimals)
}

/** A percentage of a total with one decimal. */
export const formatShare = (percent: Figure) => round(leadingNumber(percent) ?? 0, 1).toFixed(1)

/** Removes trailing zeros after the second decimal. */
function trimDecimals(text: string): string {
  const [integer = '', fraction = ''] = text.split('.')
  return `${integer}.${fraction.replace(/0+$/, '').padEnd(2, '0')}`
}

export function formatTrimmedNumber(value: Figure, decimals = 4): string {
  const text = trimDecimals(formatAmount(value, decimals))
  return /^-0\.0+$/.test(text) ? text.slice(1) : text
}

/** Doesn't round the price. Shows at least two decimals, without further zeros. */
export function formatPrice(value: Figure): string {
  const text = String(value ?? '').trim()
  if (Number.isNaN(Number.parseFloat(text))) return '0.00'
  return text.includes('.') ? trimDecimals(text) : `${text}.00`
}

export function formatGroupedPrice(value: Figure): string {
  return trimDecimals(formatAmount(value, 4))
}

export function toRoundedString(value: Figure, decimals = 4): string {
  const number = leadingNumber(value)
  return number === undefined ? '' : String(Number(number.toFixed(decimals)) || 0)
}

interface Shortening {
  /** Decimals if the amount is shown in 万. */
  wan?: number
  /** Decimals if the amount is shown in 亿; `false` never uses 亿. */
  yi?: number | false
  /** Formats amounts below 10,000. */
  plain?: (amount: number) => string
}

/** Shortens an amount, e.g. to "1.23亿", "1.2万" or "123". */
export function shortenAmount(
  amount: number,
  { wan = 1, yi = 2, plain = (small) => small.toFixed(0) }: Shortening = {},
): string {
  const size = Math.abs(amount)
  const inUnit = (unit: number, decimals: number) => round(amount / unit, decimals).toFixed(decimals)
  if (yi !== false && size >= 100_000_000) return `${inUnit(100_000_000, yi)}亿`
  return size >= 10_000 ? `${inUnit(10_000, wan)}万` : plain(amount)
}

export function formatWan(value: Figure): string {
  return shortenAmount(leadingNumber(value) ?? 0, { yi: false, plain: (small) => toRoundedString(small, 0) })
}

export const weekdayNames = ['周日', '周一', '周二', '周三', '周四', '周五', '周六']

export type DateInput = Date | number | string | null | undefined

/** Parses a date. One without a time is read in the phone's time zone, not in UTC. */
export function readDate(value: DateInput): Date | undefined {
  if (!value) return undefined
  const isBareDate = typeof value === 'string' && /^\d{4}-\d{2}-\d{2}$/.test(value)
  const date = new Date(isBareDate ? `${value}T00:00:00` : value)
  return Number.isNaN(date.getTime()) ? undefined : date
}

export const twoDigits = (value: number) => String(value).padStart(2, '0')
const monthDay = (date: Date) => `${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`
const dayOf = (date: Date) => `${date.getFullYear()}-${monthDay(date)}`
const timeOf = (date: Date) => `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`

export function formatDate(value: DateInput): string {
  const date = readDate(value)
  return date ? dayOf(date) : '--'
}

export function formatDateTime(value: DateInput): string {
  const date = readDate(value)
  return date ? `${dayOf(date)} ${timeOf(date)}` : '--'
}

export function formatMonthDay(value: DateInput): string {
  const date = readDate(value)
  return date ? monthDay(date) : ''
}

/** The month and day, e.g. "03-05", of a date with or without a time. Other texts stay unchanged. */
export function monthDayOf(text: string | null | undefined): string {
  return /^(?:\d{4}-)?(\d{2}-\d{2})(?!\d)/.exec(text ?? '')?.[1] ?? text ?? ''
}

/** Drops the year if it is the current one. */
export function formatShortDate(text: string | null | undefined): string {
  const day = (text ?? '').slice(0, 10)
  const [year, month, date] = day.split('-')
  return year === getTodayString().slice(0, 4) && month && date ? `${month}-${date}` : day
}

export function formatDateTag(text: string | null | undefined): string {
  if (!text) return ''
  return text.length === 10 && text.includes('-') ? `(${text.slice(5)})` : `(${text})`
}

export function formatRelativeTime(value: DateInput): string {
  const date = readDate(value)
  if (!date) return '--'
  const now = new Date()
  const yesterday = new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1)
  if (dayOf(date) === dayOf(now)) return `今天 ${timeOf(date)}`
  if (dayOf(date) === dayOf(yesterday)) return `昨天 ${timeOf(date)}`
  const day = date.getFullYear() === now.getFullYear() ? monthDay(date) : dayOf(date)
  return `${day} ${timeOf(date)}`
}

export function formatHoldingDays(value: number | string | null | undefined): string {
  const days = Number.parseInt(String(value ?? ''), 10)
  if (Number.isNaN(days) || days < 0) return ''
  if (days < 365) return `${days} 天`
  // At most 11, as twelve months of 30 days end before the year does.
  const months = Math.min(11, Math.floor((days % 365) / 30))
  return `${Math.floor(days / 365)} 年${months ? ` ${months} 个月` : ''}`
}

export function formatDuration(value: number | string | null | undefined): string {
  if (value === null || value === undefined || value === '' || Number.isNaN(Number(value))) return ''
  const ms = Math.floor(Math.max(0, Number(value)))
  if (ms < 1000) return `${ms}毫秒`
  if (ms < 60_000) return `${Math.floor(ms / 100) / 10}秒`
  const seconds = Math.floor(ms / 1000)
  if (seconds < 3600) return `${Math.floor(seconds / 60)}分${twoDigits(seconds % 60)}秒`
  const minutes = Math.floor(seconds / 60)
  if (seconds < 86_400) return `${Math.floor(minutes / 60)}小时${twoDigits(minutes % 60)}分`
  const hours = Math.floor(minutes / 60)
  return `${Math.floor(hours / 24)}天${twoDigits(hours % 24)}小时`
}

/** Parses a time from the backend, which is in China's time zone if it names none. */
export function parseServerDate(text: string | null | undefined): Date | null {
  const iso = (text ?? '').trim().replace(' ', 'T')
  const hasZone = /Z$|T.*[+-]\d{2}:?\d{2}$/i.test(iso)
  return readDate(iso.includes('T') && !hasZone ? `${iso}+08:00` : iso) ?? null
}

/** The calendar day in China of a time from the backend; "" without one. */
export function serverDay(text: string | null | undefined): string {
  if (text?.length === 10) return text
  const moment = parseServerDate(text)?.getTime()
  return moment === undefined ? '' : dayInChina(moment)
}

/** Formats with up to two more decimals if needed, so that a rate of 1.755 % isn't rounded. */
export function withDecimals(value: number, decimals: number): string {
  const exact = round(value, decimals + 2)
  return exact === round(value, decimals) ? exact.toFixed(decimals) : String(exact)
}

/** Formats an annual rate that is stored as a fraction. */
export const formatYearlyRate = (rate: unknown) => `${withDecimals(Number(rate) * 100, 2)}%`
