import { isDate, shiftDays } from '../../../src/records/days'
import { readFigure } from '../../../src/records/numbers'

/** Signs in full width are the same signs, and longer dashes the same dash. */
const plain = (text: string) =>
  text
    .replace(/[\uff01-\uff5e]/g, (sign) => String.fromCharCode(sign.charCodeAt(0) - 0xfee0))
    .replace(/[\s\u3000]+/g, ' ')
    .replace(/[−–—]/g, '-')
    .trim()

const currency = /^([-+]?)(?:HK\$|US\$|[¥￥$€£]|CNY|RMB|HKD|USD)/i
const unit = /(?:元|份|股|CNY|HKD|USD|港元|美元)$/i

/** A number as people and their platforms write it, such as "¥1,234.50元"; whole, or not at all. */
export function readWrittenNumber(text: string): number | undefined {
  const whole = plain(text).replaceAll(' ', '')
  const inner = /^\((.+)\)$/.exec(whole)?.[1]
  const bare = (inner ?? whole).replace(currency, '$1').replace(unit, '')
  // Accountants put what is less than nothing in brackets.
  if (inner !== undefined && !/^\d/.test(bare)) return undefined
  const grouped = /^[-+]?\d{1,3}(,\d{3})+(\.\d+)?$/.test(bare)
  const number = readFigure(grouped ? bare.replaceAll(',', '') : bare)
  return inner !== undefined && number !== undefined ? -number || 0 : number
}

/** The time of day in a text, the last one of several; none where it may be of either half of the day. */
export function readWrittenTime(text: string): string | undefined {
  if (/\d ?[ap]m\b|[上下]午/i.test(text)) return undefined
  const times = plain(text).match(/([01]\d|2[0-3]|(?<!\d)\d):[0-5]\d(:[0-5]\d)?(?!\d)/g)
  return times?.at(-1)!.replace(/^\d:/, '0$&')
}

/** Spreadsheets count days since the last one of 1899; these stand for 2000 to 2099. */
const firstDayNumber = 36_526
const lastDayNumber = 73_050

/** The day of a date as people and their platforms write it, with or without a time behind it. */
export function readWrittenDate(text: string): string | undefined {
  const whole = plain(text)
  const number = /^\d{5}(\.\d+)?$/.test(whole) ? Math.floor(Number(whole)) : 0
  if (number >= firstDayNumber && number <= lastDayNumber) return shiftDays('1899-12-30', number)
  const [, year, month = '', day = ''] =
    /^(\d{4}|\d\d) ?[-/.年] ?(\d{1,2}) ?[-/.月] ?(\d{1,2})日?(?:[T ]?\d{1,2}[:时].*|T.*| .*)?$/.exec(whole) ??
    /^(\d{4})(\d\d)(\d\d)(?:\d{4}|\d{6}|[T ].*)?$/.exec(whole) ??
    []
  if (!year) return undefined
  const date = `${year.padStart(4, '20')}-${month.padStart(2, '0')}-${day.padStart(2, '0')}`
  return isDate(date) ? date : undefined
}
