import type { PlacedText } from './placedText'
import { simplified } from './simplifiedChinese'

/** A number in a picture. Its sign and factors such as "万" (10,000) are part of `value`. */
export interface Figure {
  value: number
  /** The largest possible rounding error of the written number. */
  rounding: number
  currency?: string
  /** What the number counts, if a unit follows it. */
  unit?: 'money' | 'units'
  /** Written with a plus or minus sign, like a profit. */
  isChange?: true
}

/** A word or number in a picture, in simplified characters. */
export interface Word extends PlacedText {
  figure?: Figure
  /** Part of a longer text, so its position is estimated. */
  isPart?: boolean
}

const currencies: [string, RegExp][] = [
  ['HKD', /HKD|HK\$|港[币元]/],
  ['USD', /USD|US\$|美元|^[+-]?\$/],
  ['CNY', /CNY|RMB|¥|人民币/],
]
export const currencyIn = (text: string) => currencies.find(([, sign]) => sign.test(text))?.[0]

/** Converts full-width characters to normal ones. */
const normalize = (text: string) =>
  text
    .replace(/[\uff01-\uff5e]/g, (sign) => String.fromCharCode(sign.charCodeAt(0) - 0xfee0))
    .replace(/[\u3000\s]+/g, ' ')
    .replaceAll('￥', '¥')
    .replace(/[−–—](?=[\d¥$])/g, '-')
    // Widely spaced words are recognised as single characters.
    .replace(/(?<=[\u4e00-\u9fa5]) (?=[\u4e00-\u9fa5]( |$))/g, '')
    .trim()

/** A written number. Doesn't match texts like "100140,000.00": two numbers that were read as one. */
const numberPattern =
  /^([+-]?)(?:HKD|USD|CNY|HK\$|US\$|[¥$])?([+-]?)(\d{1,3}(?:,\d{3})+|\d+)(\.\d+)?([万亿]?)(?:([股份克]|shares?|units?)|(元|HKD|USD|CNY|港元|美元))?$/i
const compactDate = /^20\d\d(0[1-9]|1[0-2])(0[1-9]|[12]\d|3[01])$/

function readWritten(text: string): Figure | undefined {
  const match = numberPattern.exec(text.replaceAll(' ', ''))
  // A number with a leading zero is a code.
  if (!match || compactDate.test(text) || /^0\d/.test(text)) return undefined
  const [, before, after, whole = '', part = '', size, units, money] = match
  const scale = size === '亿' ? 1e8 : size === '万' ? 1e4 : 1
  const sign = before === '-' || after === '-' ? -1 : 1
  const value = sign * Number(whole.replaceAll(',', '') + part) * scale
  const currency = currencyIn(text)
  const rounding = (scale * 10 ** -Math.max(0, part.length - 1)) / 2
  const unit = units ? 'units' : money || currency ? 'money' : undefined
  return {
    value: Number(value.toFixed(6)),
    rounding,
    ...(currency && { currency }),
    ...(unit && { unit }),
    ...((before || after) && { isChange: true }),
  }
}

/** All ways to split a text into two numbers that are too close together. */
export function twoFigures(text: string): [Figure, Figure][] {
  if (!/^[-+]?\d[\d.,]{5,}$/.test(text)) return []
  return Array.from(text.slice(1), (_, index) => {
    const figures = [text.slice(0, index + 1), text.slice(index + 1)].map(readWritten)
    return figures[0] && figures[1] ? [[figures[0], figures[1]] as [Figure, Figure]] : []
  }).flat()
}

/**
 * Where a text is split: between words, around the operators of a calculation, and between an amount and its change.
 */
const seams =
  /[ ·]+|(?<=\d.*)(?=[×=@])|(?<=[×=@])|(?<=\.\d+|%)(?=[+-][\d¥$H]|\([+-]?\d)|(?<=[\u4e00-\u9fa5:][A-Z]?)(?=[+-]?[¥$]?\d[\d,]*\.\d+%?$)|(?<=\d[元份股])(?=\d)|(?<=[\u4e00-\u9fa5])(?=\d[\d,.]*[股份克](?![\u4e00-\u9fa5]))/
/** Spaces that don't separate words: between date and time, and between a number and its unit. */
const inner =
  /(?<=\d[-/.月]\d{1,2}日?) (?=\d{1,2}:\d\d)|(?<=\d) (?=(?:shares?|units?|[元股份克万])(?![a-z\u4e00-\u9fa5]))|(?<=[¥$]|HKD|USD|CNY) (?=\d)/gi
/** Whether a text isn't split at its spaces: a name with a number, or a date such as "Mar 2, 2026". */
const isOneName = (text: string) => /[A-Za-z]{3,} \d+,? (?!shares?|units?)[A-Za-z\d]{3,}/.test(text)
const isFigure = (text: string) => /^\(?[+-]?[\d.,]+%\)?$/.test(text) || readWritten(text) !== undefined

/** The column names of brokers: a main word such as price, after words such as "latest". */
const column =
  '(?:[昨今当]日|持有|持仓|持股|浮动|参考|累计|最新|当前|买入|摊薄|单位|平均|成交|确认|交易|委托|发生|证券|股票|基金|产品|可用|剩余|合同|账户)*' +
  '(?:浮?盈亏(?:比例|金额)?|收益率?|涨跌?幅|仓位|占比|市值|金额|现价|市价|最新价|当前价|价格?|净值|成本(?:价|均价|净值)?|均价|单价|数量?|份额|股数|量|余额|额|持仓|可[用卖]|' +
  '日期|时间|状态|编号|名称|代码|方向|买卖|操作|业务|手续费|费用|佣金)(?:\\([^)]{1,12}\\))?'
const isHeading = (text: string) => headingPattern.test(text)
const headingPattern = new RegExp(`^${column}(?:/${column})*$`)

/** Splits headings that were read as one text into as few column names as possible. */
function partHeadings(text: string): string[] {
  if (text.length < 4 || !/^[\u4e00-\u9fa5][\u4e00-\u9fa5/()\d: -]+$/.test(text) || isHeading(text))
    return [text]
  /** The shortest list of words that ends at each position; undefined if no word ends there. */
  const best: (string[] | undefined)[] = [[]]
  for (let end = 1; end <= text.length; end++) {
    const ways = best.slice(0, end).flatMap((before, start) => {
      const word = text.slice(start, end).trim()
      return before && isHeading(word) ? [[...before, word]] : []
    })
    best[end] = ways.sort((one, other) => one.length - other.length)[0]
  }
  return best[text.length] ?? [text]
}

/** Splits a label and its number, or two labels, that were read as one text. */
function partLabel(text: string, isLabel: IsWord, isLead: IsWord): string[] {
  if (isLabel(text)) return [text]
  for (let end = 1; end < text.length; end++) {
    const label = text.slice(0, end)
    const rest = text.slice(end).trim()
    if (isFigure(rest) && isLead(label)) return [label, rest]
    const more = text[end] === ' ' && isLabel(label) ? partLabel(rest, isLabel, isLead) : []
    if (more.length && more.every(isLabel)) return [label, ...more]
  }
  return [text]
}

function partsOf(whole: string, isLabel: IsWord, isLead: IsWord): string[] {
  if (isOneName(whole)) return [whole]
  const headings = partHeadings(whole)
  if (headings.length > 1) return headings
  const parts = whole
    .replace(inner, '\u00a0')
    .split(seams)
    .filter(Boolean)
    .map((part) => part.replaceAll('\u00a0', ' '))
    .flatMap((part) => partLabel(part, isLabel, isLead))
  const areWords = parts.every((part) => /[\u4e00-\u9fa5]/.test(part)) && parts.some(isLabel)
  return parts.length > 1 && (areWords || parts.some(isFigure)) ? parts : partLabel(whole, isLabel, isLead)
}

/** Chinese characters are twice as wide as letters and digits. */
const widthOf = (text: string) => text.length + text.replace(/[^\u4e00-\u9fa5]/g, '').length

type IsWord = (text: string) => boolean

/**
 * The words of a picture, from top to bottom. Splits neighbours that were read as one text. `isLead` matches texts
 * that may stand directly before a number, in addition to labels.
 */
export function wordsOf(texts: PlacedText[], isLabel: IsWord, isLead = isLabel): Word[] {
  const words = texts.flatMap(({ text, box }) => {
    const whole = simplified(normalize(text))
    let from = 0
    return partsOf(whole, isLabel, isLead).map((part, _, parts): Word => {
      const start = whole.indexOf(part, from)
      from = start + part.length
      const unit = box.width / widthOf(whole)
      const position = { x: box.x + unit * widthOf(whole.slice(0, start)), width: unit * widthOf(part) }
      const figure = readWritten(part)
      const isPart = parts.length > 1
      return {
        text: part,
        box: { ...box, ...position },
        ...(figure && { figure }),
        ...(isPart && { isPart }),
      }
    })
  })
  return words
    .filter(({ text }) => text)
    .sort((one, other) => middle(one) - middle(other) || one.box.x - other.box.x)
}

export const middle = ({ box }: Word) => box.y + box.height / 2

/** Whether a number is too far from the market price to be one: a decimal point was lost, or it is another figure. */
export const isFarFrom = (price: number, reference: number) =>
  reference > 0 && (price > reference * 5 || price < reference / 5)

/** Whether quantity times price is the value, within the rounding of the written numbers. */
export const isProduct = (units: Figure, price: Figure, worth: Figure) =>
  Math.abs(units.value * price.value - worth.value) <=
  Math.abs(units.value) * price.rounding * 1.01 +
    Math.abs(price.value) * units.rounding * 0.02 +
    worth.rounding +
    0.01
