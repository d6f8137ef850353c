import { isDate, shiftDays } from '../../../src/api/days'
import { readFigure } from '../../../src/api/numbers'

/** Converts full-width characters and long dashes to normal ones. */
const normalize = (text: string) =>
  text
    .replace(/[\uff01-\uff5e]/g, (sign) => String.fromCharCode(sign.charCodeAt(0) - 0xfee0))
    .replace(/[\s\u3000]+/g, ' ')
    .replace(/[−–—]/g, '-')
    .trim()

const currency = /^([-+]?)(?:HK\$|US\$|[¥￥$€£]|CNY|RMB|HKD|USD)/i
const unit = /(?:元|份|股|CNY|HKD|USD|港元|美元)$/i

/**
 * Parses a number as written by users and platforms, e.g. "¥1,234.50元". Undefined unless the whole text is a number.
 */
export function readWrittenNumber(text: string): number | undefined {
  const plainText = normalize(text).replaceAll(' ', '')
  const inner = /^\((.+)\)$/.exec(plainText)?.[1]
  const bare = (inner ?? plainText).replace(currency, '$1').replace(unit, '')
  // In accounting, brackets mean a negative number.
  if (inner !== undefined && !/^\d/.test(bare)) return undefined
  const grouped = /^[-+]?\d{1,3}(,\d{3})+(\.\d+)?$/.test(bare)
  const number = readFigure(grouped ? bare.replaceAll(',', '') : bare)
  return inner !== undefined && number !== undefined ? -number || 0 : number
}

/**
 * Inserts the missing space between a date and a time. "2026-12-249:31" can only be the 24th. "2026-12-219:31" may be
 * the 2nd or the 21st, so it contains no valid date.
 */
export const withHourApart = (text: string): string =>
  text.replace(/((?:\d{4}[-/.])?\d{1,2}[-/.])(\d)(\d)(\d)(?=:\d\d)/g, (_, month, one, two, three) => {
    const readings = [
      [one, two + three],
      [one + two, three],
    ].filter(([day, hour]) => Number(day) > 0 && Number(day) <= 31 && Number(hour) < 24)
    return readings.length === 1 ? month + readings[0]!.join(' ') : ''
  })

/** The last time of day that a text contains. Undefined for a 12-hour clock. */
export function readWrittenTime(text: string): string | undefined {
  if (/\d ?[ap]m\b|[上下]午/i.test(text)) return undefined
  const times = withHourApart(normalize(text)).match(/([01]\d|2[0-3]|(?<!\d)\d):[0-5]\d(:[0-5]\d)?(?!\d)/g)
  return times?.at(-1)!.replace(/^\d:/, '0$&')
}

/** Spreadsheets store dates as days since 1899-12-30. Only numbers for the years 2000 to 2099 are read as dates. */
const firstDayNumber = 36_526
const lastDayNumber = 73_050

/** Parses a date as written by users and platforms, with or without a time. */
export function readWrittenDate(text: string): string | undefined {
  const plainText = withHourApart(normalize(text))
  const number = /^\d{5}(\.\d+)?$/.test(plainText) ? Math.floor(Number(plainText)) : 0
  if (number >= firstDayNumber && number <= lastDayNumber) return shiftDays('1899-12-30', number)
  const [, year, month = '', day = ''] =
    /^(\d{4}|\d\d) ?[-/.年] ?(\d{1,2}) ?[-/.月] ?(\d{1,2})日?(?:[T ]?\d{1,2}[:时].*|T.*| .*)?$/.exec(
      plainText,
    ) ??
    /^(\d{4})(\d\d)(\d\d)(?:\d{4}|\d{6}|[T ].*)?$/.exec(plainText) ??
    []
  if (!year) return undefined
  const date = `${year.padStart(4, '20')}-${month.padStart(2, '0')}-${day.padStart(2, '0')}`
  return isDate(date) ? date : undefined
}
