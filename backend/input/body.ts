import { isDate } from '../../src/api/days'
import { maxFigure, readFigure } from '../../src/api/numbers'
import { fail } from './apiError'

export type Body = Record<string, unknown>

/** Parses a JSON object. An empty text is an empty object; an array becomes the field `list`. */
export function parseBody(text: string): Body {
  const isRecord = (value: unknown): value is Body => typeof value === 'object' && value !== null
  try {
    const body: unknown = text ? JSON.parse(text) : {}
    if (Array.isArray(body)) return { list: body }
    if (isRecord(body)) return body
  } catch {
    // Handled below, like other invalid bodies.
  }
  return fail(422, '请求内容不是有效的 JSON 对象')
}

export function readNumber(value: unknown, name: string): number | undefined {
  if (value === null || value === undefined || value === '') return undefined
  const number = readFigure(value)
  if (number === undefined || Math.abs(number) > maxFigure) fail(422, `${name}不是有效的数字`)
  return number
}

/** A whole number within these limits. */
export function readInteger(value: unknown, name: string, min: number, max: number): number | undefined {
  const number = readNumber(value, name)
  const isSound = number === undefined || (Number.isInteger(number) && number >= min && number <= max)
  return isSound ? number : fail(422, `${name}需为 ${min} 到 ${max} 的整数`)
}

export const readYear = (value: unknown): number =>
  readInteger(value, '年份', 1900, 9999) ?? fail(422, '请选择年份')

export const readText = (value: unknown, name: string, maxLength = 500): string => {
  if (value === null || value === undefined) return ''
  if (typeof value !== 'string') fail(422, `${name}格式有误`)
  if (value.length > maxLength) fail(422, `${name}不能超过${maxLength}个字`)
  return value
}

export function readRecords(value: unknown, name: string): Body[] {
  const isRecord = (item: unknown) => typeof item === 'object' && item !== null && !Array.isArray(item)
  return Array.isArray(value) && value.every(isRecord) ? (value as Body[]) : fail(422, `${name}格式有误`)
}

/** The position of each id, from a list of objects with id and order. */
export function readOrder(list: unknown): Map<string, number> {
  return new Map(
    readRecords(list, '顺序').map(({ id, order }, index) => [String(id), readNumber(order, '顺序') ?? index]),
  )
}

/** Many calculations go day by day between two dates, so a typing error in the year would block the backend. */
const earliestDate = '1900-01-01'
const latestDate = '2199-12-31'

/** The date of a text that may also contain a time. */
export function readDate(value: unknown, name = '日期'): string {
  const date = typeof value === 'string' ? value.slice(0, 10) : ''
  if (!isDate(date) || date < earliestDate || date > latestDate) fail(422, `请选择有效的${name}`)
  return date
}

export function oneOf<const Choice extends string>(
  value: unknown,
  choices: readonly Choice[],
  name: string,
): Choice {
  const known = choices.find((choice) => choice === value)
  return known ?? fail(422, `${name}无效`)
}
