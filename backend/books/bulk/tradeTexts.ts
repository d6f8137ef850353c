import { isDate } from '../../../src/records/days'
import type { PlacedText } from '../../pictures/placedText'
import { isProduct, labelFor, middle, wordsOf, type Figure, type Word } from '../../pictures/words'
import { withCode } from '../imports/namedInstrument'

const labels = {
  other: /率$|余额|市值|盈亏|收益/,
  fee: /费$|费用/,
  amount: /金额$|成交额$|发生额$/,
  price: /价$|价格$|净值$/,
  quantity: /数量$|份额$|股数$|^成交量$/,
} as const
type Label = keyof typeof labels

const labelsOf = ({ text, figure }: Word): Label[] => {
  if (figure) return []
  const found = text
    .replace(/\(.{1,4}\)|:$/g, '')
    .split('/')
    .map((part) =>
      (Object.keys(labels) as Label[]).find((label) => part.length <= 6 && labels[label].test(part)),
    )
  return found.every((label) => label !== undefined) ? found : []
}

const directions = [
  ['buy', /买入|申购|认购|定投|转入/],
  ['sell', /卖出|赎回|转出/],
  ['dividend', /分红|红利/],
] as const
const directionOf = (text: string) => directions.find(([, words]) => words.test(text))

/** Units may have as many digits as a code. */
const isCode = (text: string) => /^\d{5,6}$/.test(text) && withCode(text).length > 0

/** A trade as its row tells it. */
export interface ReadTradeRow {
  /** What else stands in the row, such as the asset's name and code. */
  texts: string[]
  date: string
  direction: 'buy' | 'sell' | 'dividend'
  raw_direction: string
  isReinvested: boolean
  /** Withdrawn and failed orders are no trades; one that is still waiting isn't complete. */
  state: 'done' | 'waiting' | 'void'
  figures: Partial<Record<Exclude<Label, 'other'>, Figure>>
}

/** A date of this year is often written without it, and the hour is read as a part of it. */
function dateIn(text: string, today: string): string | undefined {
  const [, year, month, day] =
    /(?:(\d{4})[-/.年])?(\d{1,2})[-/.月](\d{1,2})(?=\d\d:|[^\d.]|$)/.exec(text) ?? []
  if (!month || !day || (!year && !/[-/月]/.test(text))) return undefined
  const inYear = (each: string) => `${each}-${month.padStart(2, '0')}-${day.padStart(2, '0')}`
  const own = inYear(year ?? today.slice(0, 4))
  const date = year || own <= today ? own : inYear(String(Number(today.slice(0, 4)) - 1))
  return isDate(date) ? date : undefined
}

/** The rows around these words, parted where the gap between two lines is widest. */
function partRows(words: Word[], marks: Word[]): Word[][] {
  const cuts = marks.slice(1).map((mark, place) => {
    const between = words.filter(
      (word) => middle(word) >= middle(marks[place]!) && middle(word) <= middle(mark),
    )
    let cut = 0
    let widest = -Infinity
    let bottom = -Infinity
    for (const { box } of between) {
      if (bottom > -Infinity && box.y - bottom > widest)
        [widest, cut] = [box.y - bottom, (box.y + bottom) / 2]
      bottom = Math.max(bottom, box.y + box.height)
    }
    return cut
  })
  return marks.map((_, place) =>
    words.filter(
      (word) => middle(word) > (cuts[place - 1] ?? -Infinity) && middle(word) < (cuts[place] ?? Infinity),
    ),
  )
}

function readRow(row: Word[], heads: Word[], mark: Word, today: string): ReadTradeRow {
  const whole = row.map(({ text }) => text).join(' ')
  const dates = row.flatMap(({ text, figure }) => (!figure && dateIn(text, today)) || [])
  const figures: ReadTradeRow['figures'] = {}
  const unnamed: Figure[] = []
  for (const word of row) {
    if (!word.figure || isCode(word.text)) continue
    const unit = /元$/.test(word.text) ? 'amount' : /[份股]$/.test(word.text) ? 'quantity' : undefined
    const label = unit ?? labelFor(word, row, heads, labelsOf)
    const size = { ...word.figure, value: Math.abs(word.figure.value) }
    if (!label) unnamed.push(size)
    else if (label !== 'other') figures[label] ??= size
  }
  const { price, quantity } = figures
  const product = price && quantity && unnamed.find((figure) => isProduct(quantity, price, figure))
  if (product) figures.amount ??= product
  const [direction, words] = directionOf(mark.text)!
  return {
    texts: row.filter(({ text, figure }) => !figure || isCode(text)).map(({ text }) => text),
    date: dates[0] ?? '',
    direction,
    raw_direction: words.exec(mark.text)![0],
    figures,
    isReinvested: /再投|转投/.test(whole),
    state: /撤|失败|废单/.test(whole)
      ? 'void'
      : /确认中|待确认|处理中|已报|未成交/.test(whole)
        ? 'waiting'
        : 'done',
  }
}

/** The trades of one picture, each around the word that says whether it was bought or sold. */
export function readTradeTexts(texts: PlacedText[], today: string): ReadTradeRow[] {
  const words = wordsOf(texts)
  const first = words.findIndex((word) => word.figure || dateIn(word.text, today))
  const labelled = words.filter((word) => labelsOf(word).length)
  // What stands above all dates and figures are headings and filters.
  const heads = labelled.filter((word) => words.indexOf(word) < first)
  const lowestHead = Math.max(0, ...heads.map(({ box }) => box.y + box.height))
  const rows = words.filter((word) => middle(word) > lowestHead)
  const marks = rows.filter(({ text }) => directionOf(text) && text.length <= 20)
  return partRows(rows, marks)
    .map((row, place) =>
      readRow(row, [...heads, ...labelled.filter((word) => row.includes(word))], marks[place]!, today),
    )
    .filter(({ date, figures }) => date && Object.keys(figures).length)
}
