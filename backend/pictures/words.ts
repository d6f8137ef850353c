import type { PlacedText } from './placedText'
import { simplified } from './simplified'

/** A figure as it was written: its sign, "万" and currency are part of it. */
export interface Figure {
  value: number
  /** How far the written number may be from the exact one. */
  rounding: number
  currency?: string
  /** What it counts, where that stands behind it. */
  unit?: 'money' | 'units'
  /** Written with a sign, as profits are. */
  isChange?: true
}

/** A part of a picture's text that says one thing, in simplified characters. */
export interface Word extends PlacedText {
  /** As the picture has it. */
  written: string
  figure?: Figure
  /** A part of a text, so that its place is estimated. */
  isPart?: boolean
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
    // A word that is set widely comes in pieces.
    .replace(/(?<=[\u4e00-\u9fa5]) (?=[\u4e00-\u9fa5]( |$))/g, '')
    .trim()

/** Nobody writes "100140,000.00": those are two figures, and where one ends can't be told. */
const written =
  /^([+-]?)(?:HKD|USD|CNY|HK\$|US\$|[¥$])?([+-]?)(\d{1,3}(?:,\d{3})+|\d+)(\.\d+)?([万亿]?)(?:([股份]|shares?|units?)|(元|HKD|USD|CNY|港元|美元))?$/i
const compactDate = /^20\d\d(0[1-9]|1[0-2])(0[1-9]|[12]\d|3[01])$/

function readWritten(text: string): Figure | undefined {
  const found = written.exec(text.replaceAll(' ', ''))
  // What begins with a nought is a code.
  if (!found || compactDate.test(text) || /^0\d/.test(text)) return undefined
  const [, before, after, whole = '', part = '', size, units, money] = found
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

/** Between words, around the signs of a sum, and between an amount and the change behind it. */
const seams =
  /[ ·]+|(?<=\d.*)(?=[×=@])|(?<=[×=@])|(?<=\.\d+|%)(?=[+-][\d¥$H]|\([+-]?\d)|(?<=[\u4e00-\u9fa5:][A-Z]?)(?=[+-]?[¥$]?\d[\d,]*\.\d+%?$)|(?<=\d[元份股])(?=\d)/
/** A blank that parts nothing: between a day and its hour, a figure and its unit. */
const inner =
  /(?<=\d[-/.月]\d{1,2}日?) (?=\d{1,2}:\d\d)|(?<=\d) (?=(?:shares?|units?|[元股份万])(?![a-z\u4e00-\u9fa5]))|(?<=[¥$]|HKD|USD|CNY) (?=\d)/gi
/** Some names have a number in them, and dates of one form have blanks. */
const isOneName = (text: string) => /[A-Za-z]{3,} \d+,? (?!shares?|units?)[A-Za-z\d]{3,}/.test(text)
const isFigure = (text: string) => /^\(?[+-]?[\d.,]+%\)?$/.test(text) || readWritten(text) !== undefined

/** What platforms call their columns: what is told, and before it of what or when. */
const column =
  '(?:[昨今当]日|持有|持仓|持股|浮动|参考|累计|最新|当前|买入|摊薄|单位|平均|成交|确认|交易|委托|发生|证券|股票|基金|产品|可用|剩余|合同|账户)*' +
  '(?:浮?盈亏(?:比例|金额)?|收益率?|涨跌?幅|仓位|占比|市值|金额|现价|市价|最新价|当前价|价格?|净值|成本(?:价|均价|净值)?|均价|单价|数量?|份额|股数|量|余额|额|持仓|可[用卖]|' +
  '日期|时间|状态|编号|名称|代码|方向|买卖|操作|业务|手续费|费用|佣金)(?:\\([^)]{1,12}\\))?'
const isHeading = (text: string) => headingPattern.test(text)
const headingPattern = new RegExp(`^${column}(?:/${column})*$`)

/** Headings that stand close together are read as one text: the fewest columns that it can be. */
function partHeadings(text: string): string[] {
  if (text.length < 4 || !/^[\u4e00-\u9fa5][\u4e00-\u9fa5/()\d: -]+$/.test(text) || isHeading(text))
    return [text]
  const best: (string[] | undefined)[] = [[]]
  for (let end = 1; end <= text.length; end++) {
    for (let start = 0; start < end; start++) {
      const before = best[start]
      const word = text.slice(start, end).trim()
      if (!before || (best[end] && best[end].length <= before.length + 1) || !isHeading(word)) continue
      best[end] = [...before, word]
    }
  }
  return best[text.length] ?? [text]
}

/** A label and its figure are often read as one text, and so are two labels. */
function partLabel(text: string, isLabel: IsWord, isLead: IsWord): string[] {
  if (isLabel(text)) return [text]
  for (let end = 1; end < text.length; end++) {
    const [label, rest] = [text.slice(0, end), text.slice(end).trim()]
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

/** Chinese signs are twice as wide as letters and digits. */
const widthOf = (text: string) => text.length + text.replace(/[^\u4e00-\u9fa5]/g, '').length

type IsWord = (text: string) => boolean

/**
 * The words of a picture from top to bottom. Neighbours that were read as one text are parted; `isLead` tells what, beside
 * labels, may stand right before a figure.
 */
export function wordsOf(texts: PlacedText[], isLabel: IsWord, isLead = isLabel): Word[] {
  const words = texts.flatMap(({ text, box }) => {
    const original = plain(text)
    const whole = simplified(original)
    let from = 0
    return partsOf(whole, isLabel, isLead).map((part, _, parts): Word => {
      const start = whole.indexOf(part, from)
      from = start + part.length
      const unit = box.width / widthOf(whole)
      const place = { x: box.x + unit * widthOf(whole.slice(0, start)), width: unit * widthOf(part) }
      const figure = readWritten(part)
      const written = original.slice(start, from)
      const isPart = parts.length > 1
      return {
        text: part,
        written,
        box: { ...box, ...place },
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
export const isBeside = (one: Word, other: Word) =>
  Math.abs(middle(one) - middle(other)) < Math.min(one.box.height, other.box.height) * 0.6

/** How far two words stand in one column; negative when they don't. */
export const overlap = ({ box: one }: Word, { box: other }: Word) =>
  Math.min(one.x + one.width, other.x + other.width) - Math.max(one.x, other.x)

/** A figure, or what stands in its place: one that couldn't be read, or the dash for none. */
export const isCell = ({ text, figure }: Word) => Boolean(figure) || /%$|^[-+*.,\d]+$/.test(text)

/**
 * The headings of tables from top to bottom: lines of several labels without figures, each with what stands close above
 * or below it.
 */
export function headingsIn(words: Word[], isLabel: (word: Word) => boolean): Word[][] {
  const free = words.filter(
    (word) => isLabel(word) && !words.some((one) => isCell(one) && isBeside(one, word)),
  )
  const headings: Word[][] = []
  for (const word of free) {
    const line = free.filter((one) => isBeside(one, word))
    if (line.length < 2 || headings.some((heading) => heading.includes(word))) continue
    for (const one of free)
      if (!line.includes(one) && line.some((known) => isClose(known, one))) line.push(one)
    headings.push(line)
  }
  return headings
}
const isClose = ({ box: one }: Word, { box: other }: Word) =>
  Math.max(one.y, other.y) - Math.min(one.y + one.height, other.y + other.height) < one.height * 0.8

/** The headings above a word, one for each line of the heading; its lines stand close together. */
function headingOf(word: Word, heads: Word[]): Word[] {
  const above = heads.filter((one) => middle(one) < middle(word) && !isBeside(one, word))
  const nearest = above.filter((one) => overlap(one, word) > 0).sort((a, b) => middle(b) - middle(a))[0]
  if (!nearest) return []
  const lines = [above.filter((one) => one === nearest || isBeside(one, nearest))]
  for (;;) {
    const [below] = lines[0]!
    const next = above.find(
      (one) =>
        middle(one) < middle(below!) &&
        !isBeside(one, below!) &&
        below!.box.y - one.box.y - one.box.height < below!.box.height * 0.8,
    )
    if (!next) break
    lines.unshift(above.filter((one) => one === next || isBeside(one, next)))
  }
  return lines.flatMap((line) => {
    const best = line.reduce((one, other) => (overlap(other, word) > overlap(one, word) ? other : one))
    const isOver = best === nearest || overlap(best, word) > Math.min(best.box.width, word.box.width) / 2
    return isOver && overlap(best, word) > 0 ? [best] : []
  })
}

/**
 * Some apps put the labels in small signs right below their figures, nearer than the one `above` it. There the first
 * figure comes before the first label.
 */
function labelBelow<Label>(
  word: Word,
  row: Word[],
  labelsOf: (word: Word) => Label[],
  above: Word | undefined,
): Label | undefined {
  const below = row.filter(
    (one) => middle(one) > middle(word) && !isBeside(one, word) && overlap(one, word) > 0,
  )
  const [label] = below
  const gap = label ? label.box.y - word.box.y - word.box.height : Infinity
  const gapAbove = above ? word.box.y - above.box.y - above.box.height : Infinity
  const first = row.find((one) => isCell(one) || labelsOf(one).length)
  const isNext = label && first && isCell(first) && gap < word.box.height * 1.2 && gap < gapAbove * 0.7
  // Beside a figure it is the label of that one.
  const isFree = isNext && !row.some((one) => isCell(one) && isBeside(one, label) && one.box.x > label.box.x)
  return isFree && labelsOf(label).length === 1 ? labelsOf(label)[0] : undefined
}

/** Where places are only estimated, the order tells the column, if every column has its word on this line. */
function labelByOrder<Label>(
  word: Word,
  row: Word[],
  heading: Word[],
  labelsOf: (word: Word) => Label[],
): Label | undefined {
  const leftFirst = (one: Word, other: Word) => one.box.x - other.box.x
  const lowest = Math.max(...heading.map(middle))
  const words = row.filter((one) => middle(one) > lowest && !labelsOf(one).length)
  const above = words.filter((one) => middle(one) < middle(word) && !isBeside(one, word))
  const lines = above.filter(
    (one, place) => !above.slice(0, place).some((known) => isBeside(known, one)),
  ).length
  const line = words.filter((one) => one === word || isBeside(one, word)).sort(leftFirst)
  const columns = heading.filter((one) => labelsOf(one).length > lines).sort(leftFirst)
  const isEstimated = [...line, ...heading].some(({ isPart }) => isPart)
  if (!isEstimated || columns.length < 2 || columns.length !== line.length) return undefined
  return labelsOf(columns[line.indexOf(word)]!)[lines]
}

/** The label that a figure answers: left of it on its line, else the one above in its column, else below. */
export function labelFor<Label>(
  word: Word,
  row: Word[],
  heads: Word[],
  labelsOf: (word: Word) => Label[],
): Label | undefined {
  const [beside] = row
    .filter((one) => isBeside(one, word) && one.box.x < word.box.x)
    .sort((one, other) => other.box.x - one.box.x)
  if (beside && labelsOf(beside).length === 1) return labelsOf(beside)[0]
  const labelsAbove = (one: Word) => headingOf(one, heads).flatMap(labelsOf)
  const heading = headingOf(word, heads)
  const below = labelBelow(word, row, labelsOf, heading.at(-1))
  if (below) return below
  const labels = heading.flatMap(labelsOf)
  if (!labels.length) return undefined
  const ordered = labelByOrder(
    word,
    row,
    heads.filter((one) => one === heading[0] || isBeside(one, heading[0]!)),
    labelsOf,
  )
  if (ordered) return ordered
  const lowest = Math.max(...heading.map(middle))
  const cells = row.filter((one) => middle(one) > lowest && !labelsOf(one).length)
  const isEarlier = (one: Word) => middle(one) < middle(word) && !isBeside(one, word)
  // Where an upper cell is empty, the other columns of two lines tell which line this is.
  const lines: Word[] = []
  for (const one of cells) {
    if (lines.some((line) => isBeside(line, one)) || labelsAbove(one).length !== labels.length) continue
    lines.push(one)
  }
  if (labels.length > 1 && lines.length === labels.length)
    return labels[lines.findIndex((line) => line === word || isBeside(line, word))]
  return labels[cells.filter((one) => isEarlier(one) && overlap(one, word) > 0).length]
}

/** No price moves that far while its picture is of use: a point was lost, or it is another figure. */
export const isFarFrom = (price: number, known: number) =>
  known > 0 && (price > known * 5 || price < known / 5)

/** Whether a product of two written figures is the third, as exactly as they were written. */
export const isProduct = (units: Figure, price: Figure, worth: Figure) =>
  Math.abs(units.value * price.value - worth.value) <=
  Math.abs(units.value) * price.rounding * 1.01 +
    Math.abs(price.value) * units.rounding * 0.02 +
    worth.rounding +
    0.01
