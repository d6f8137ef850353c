import type { PlacedText } from './placedText'

/** A figure as it was written: its sign, "万" and currency are part of it. */
export interface Figure {
  value: number
  /** How far the written number may be from the exact one. */
  rounding: number
  currency?: string
}

/** A part of a picture's text that says one thing. */
export interface Word extends PlacedText {
  figure?: Figure
}

const currencies: [string, RegExp][] = [
  ['HKD', /HKD|HK\$|港[币元]/],
  ['USD', /USD|US\$|美元|^[+-]?\$/],
  ['CNY', /CNY|RMB|¥|人民币/],
]
export const currencyIn = (text: string) => currencies.find(([, sign]) => sign.test(text))?.[0]

/** Signs in full width are the same signs. */
const plain = (text: string) =>
  text
    .replace(/[\uff01-\uff5e]/g, (sign) => String.fromCharCode(sign.charCodeAt(0) - 0xfee0))
    .replace(/[\u3000\s]+/g, ' ')
    .replaceAll('￥', '¥')
    .replace(/[−–—](?=[\d¥$])/g, '-')
    .trim()

const written =
  /^([+-]?)(?:HKD|USD|CNY|HK\$|US\$|[¥$])?([+-]?)(\d[\d,]*)(\.\d+)?([万亿]?)(?:[元股份]|HKD|USD|CNY|港元|美元)?$/

function readWritten(text: string): Figure | undefined {
  const found = written.exec(text.replaceAll(' ', ''))
  if (!found) return undefined
  const [, before, after, whole = '', part = '', unit] = found
  const size = unit === '亿' ? 1e8 : unit === '万' ? 1e4 : 1
  const sign = before === '-' || after === '-' ? -1 : 1
  const value = sign * Number(whole.replaceAll(',', '') + part) * size
  const currency = currencyIn(text)
  const rounding = (size * 10 ** -Math.max(0, part.length - 1)) / 2
  return { value: Number(value.toFixed(6)), rounding, ...(currency && { currency }) }
}

/** Between words, and between an amount and the change behind it. */
const seams = / |(?<=\.\d+|%)(?=[+-][\d¥$H])|(?<=[\u4e00-\u9fa5:])(?=[+-]?[¥$]?\d[\d,]*\.\d+%?$)/

/** The words of a picture from top to bottom. Neighbours that were read as one text are parted. */
export function wordsOf(texts: PlacedText[]): Word[] {
  const words = texts.flatMap(({ text, box }) => {
    const whole = plain(text)
    const parts = /\d{4}-\d/.test(whole) ? [whole] : whole.split(seams).filter(Boolean)
    const isMixed = parts.length > 1 && parts.some((part) => readWritten(part) || part.endsWith('%'))
    let from = 0
    return (isMixed ? parts : [whole]).map((part): Word => {
      const start = whole.indexOf(part, from)
      from = start + part.length
      const place = {
        x: box.x + (box.width * start) / whole.length,
        width: (box.width * part.length) / whole.length,
      }
      const figure = readWritten(part)
      return { text: part, box: { ...box, ...place }, ...(figure && { figure }) }
    })
  })
  return words
    .filter(({ text }) => text)
    .sort((one, other) => middle(one) - middle(other) || one.box.x - other.box.x)
}

export const middle = ({ box }: Word) => box.y + box.height / 2
export const isBeside = (one: Word, other: Word) =>
  Math.abs(middle(one) - middle(other)) < Math.min(one.box.height, other.box.height) * 0.6

/** How far two words stand in one column; negative when they don't. */
export const overlap = ({ box: one }: Word, { box: other }: Word) =>
  Math.min(one.x + one.width, other.x + other.width) - Math.max(one.x, other.x)

/** The label that a figure answers: left of it on its line, else the nearest one above in its column. */
export function labelFor<Label>(
  word: Word,
  row: Word[],
  heads: Word[],
  labelsOf: (word: Word) => Label[],
): Label | undefined {
  const left = row
    .filter((one) => isBeside(one, word) && one.box.x < word.box.x)
    .sort((one, other) => other.box.x - one.box.x)
  const [beside] = left
  if (beside && labelsOf(beside).length === 1) return labelsOf(beside)[0]
  const above = heads.filter(
    (one) => middle(one) < middle(word) && !isBeside(one, word) && overlap(one, word) > 0,
  )
  const lowest = Math.max(...above.map(middle))
  const [head] = above
    .filter((one) => lowest - middle(one) < one.box.height / 2)
    .sort((one, other) => overlap(other, word) - overlap(one, word))
  if (!head) return undefined
  const before = row.filter(
    (one) =>
      one !== word &&
      (one.figure || one.text.endsWith('%')) &&
      middle(one) > middle(head) &&
      middle(one) < middle(word) &&
      !isBeside(one, word) &&
      overlap(one, word) > 0,
  )
  return labelsOf(head)[before.length]
}

/** Whether a product of two written figures is the third, as exactly as they were written. */
export const isProduct = (units: Figure, price: Figure, worth: Figure) =>
  Math.abs(units.value * price.value - worth.value) <=
  Math.abs(units.value) * price.rounding * 1.01 +
    Math.abs(price.value) * units.rounding * 0.02 +
    worth.rounding +
    0.01
