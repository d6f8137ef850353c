import { isDate } from '../../../src/api/days'
import { round } from '../../../src/api/numbers'
import { headingsIn, isBeside, isCell, labelFor, overlap } from '../../pictures/columns'
import type { PlacedText } from '../../pictures/placedText'
import { isProduct, middle, twoFigures, wordsOf, type Figure, type Word } from '../../pictures/words'
import { instrumentsWithCode } from '../imports/namedInstrument'
import { readWrittenTime, withHourApart } from '../imports/textValues'

/** The labels of a trade's fields. "other" are labels that are ignored, e.g. ordered quantities. */
const labels = {
  other:
    /率$|编号$|^委托|余额|市值|盈亏|收益|可用|剩余|(日期|时间|状态)$|^(证券|股票|基金|产品)?(名称|代码|简称)$|^(方向|买卖|操作|业务|摘要)|^(order|filled\/|date|time|side|action|status)/i,
  /** A part of the fee. */
  charge: /^(佣金|印花税|过户费|经手费|证管费|规费|结算费|交易征费|平台使用费|其他费用?|commission|tax)$/i,
  fee: /费$|费用(合计)?$|^fees?$/i,
  amount: /金额$|成交[金额]$|发生额$|^(amount|total|value)$/i,
  price: /^(@|at)$|价$|价格$|净值$|^((avg|average|fill|trade)\.? )?price$/i,
  quantity: /数量$|份额$|股数$|^成交量$|^(qty|quantity|shares|units)$/i,
} as const
type Label = keyof typeof labels

function labelsIn(text: string): Label[] {
  if (/[\u4e00-\u9fa5)] [\u4e00-\u9fa5]/.test(text)) return []
  const parts = text
    .replace(/\([^)]{1,12}\)|:$/g, '')
    .split('/')
    // Completes shortened labels: "成交价/量" means "成交价" and "成交量", "委托/成交" two quantities.
    .map((part, _, [first]) =>
      (/^[价量额]$/.test(part)
        ? first!.slice(0, 2) + part
        : first === '委托' && part === '成交'
          ? '成交量'
          : part
      ).trim(),
    )
  const foundLabels = parts.map((part) =>
    (Object.keys(labels) as Label[]).find((label) => part.length <= 14 && labels[label].test(part)),
  )
  // Next to a known label, an unknown word is a label, too.
  const hasKnownLabel =
    foundLabels.some((label) => label && label !== 'other') && parts.every((part) => part.length <= 8)
  return hasKnownLabel || foundLabels.every((label) => label !== undefined)
    ? foundLabels.map((label) => label ?? 'other')
    : []
}
const labelsOf = ({ text, figure }: Word): Label[] => (figure ? [] : labelsIn(text))

const directions = [
  ['buy', /^买$|买入|申购|认购|定投|转入|\b(buy|bought)\b/i],
  ['sell', /^卖$|卖出|赎回|转出|沽出|\b(se[li1|]{2}|sold)\b/i],
  // 红利 within a text may belong to a fund's name.
  ['dividend', /分红(?!方式|型)|^红利$|红利(?=再投|转投|发放|派发|[到入]账)|股息|派息|\bdividend\b/i],
] as const
/** Transfers, interest and taxes. Account statements list them between the trades. */
const otherMoves =
  /^(银行转|银证|证券转|资金(转|划|存|取)|转账|充值|提现|存入|取出|入金|出金|利息|结息|批量利息|红利税|股息税)|归本$|^(deposit|withdrawal|interest|transfer|wire|fee|tax)\b/i
const directionsOf = (text: string) => directions.filter(([, words]) => words.test(text))
/** The type of a trade. Undefined if there are several, as "买入卖出" are the filters of a list. */
const directionOf = (text: string) => {
  const inText = directionsOf(text)
  return inText.length === 1 ? inText[0] : undefined
}
/** The asset's name in a text that also contains the trade's type or date. */
export const nameBeside = (text: string) =>
  directions
    .reduce(
      (rest, [, words]) => rest.replace(new RegExp(`(证券|基金|普通)?(${words.source})`, 'i'), ''),
      text,
    )
    .replace(/\d{4}[-/.年]\d{1,2}[-/.月]\d{1,2}日?|\d{1,2}:\d\d(:\d\d)?/g, '')
    .replace(/^[^\u4e00-\u9fa5\w]+/, '')

const isLabel = (text: string) => labelsIn(text).length > 0
const startsRow = (text: string) => isLabel(text) || (text.length <= 4 && directionsOf(text).length > 0)

/** Whether a text is a known code. A quantity may have as many digits. */
const isCode = (text: string) => /^\d{5,6}$/.test(text) && instrumentsWithCode(text).length > 0

export interface ReadTradeRow {
  /** The other texts in the row, e.g. the asset's name and code. */
  texts: string[]
  date: string
  time?: string
  /** Empty if unreadable. */
  direction: 'buy' | 'sell' | 'dividend' | ''
  raw_direction: string
  isReinvested: boolean
  /** "void": cancelled and failed orders. "waiting": not executed yet. */
  state: 'done' | 'waiting' | 'void'
  /** The row says that the order was executed. */
  isConfirmed: boolean
  figures: Partial<Record<Exclude<Label, 'other' | 'charge'>, Figure>>
  /** The figures contradict each other, so one was misread. */
  isRefuted: boolean
}

const months = ['jan', 'feb', 'mar', 'apr', 'may', 'jun', 'jul', 'aug', 'sep', 'oct', 'nov', 'dec']

/** Year, month and day. The year is often missing, and the hour may be read as part of the day. */
function partsOfDate(text: string): (string | undefined)[] {
  const compact = /(?<!\d)(20\d\d)([01]\d)([0-3]\d)(?!\d)/.exec(text)
  if (compact) return compact.slice(1)
  const [, before, name, after, year] =
    /(?:(\d{1,2}) ?)?\b([A-Z][a-z]{2})[a-z]*\.? ?(?:(\d{1,2}),? ?)?(20\d\d)/.exec(text) ?? []
  const month = months.indexOf(name?.toLowerCase() ?? '') + 1
  if (month && (before ?? after)) return [year, String(month), before ?? after]
  // After 月, the day must end with 日: otherwise, its second digit may be missing.
  const match =
    /(?:(\d{4})年)?(\d{1,2})月(\d{1,2})日/.exec(text) ??
    /(?:(\d{4})[-/.])?(\d{1,2})[-/.](\d{1,2})(?=\d\d:|[^\d.页]|$)/.exec(text)
  return match?.[1] || /[-/月]/.test(text) ? (match?.slice(1) ?? []) : []
}

/** `yearAbove`: the year in a heading, for dates without one. */
function dateIn(text: string, today: string, yearAbove?: string): string | undefined {
  const [year = yearAbove, month, day] = partsOfDate(withHourApart(text))
  if (!month || !day) return undefined
  const inYear = (each: string) => `${each}-${month.padStart(2, '0')}-${day.padStart(2, '0')}`
  const thisYear = inYear(year ?? today.slice(0, 4))
  const date = year || thisYear <= today ? thisYear : inYear(String(Number(today.slice(0, 4)) - 1))
  return isDate(date) ? date : undefined
}

/** A heading above the trades of a month, e.g. "2025年11月". */
const yearHeading = /^20\d\d(年(\d{1,2}月)?|[-/.]\d{1,2})$/

/** The middle of the widest vertical gap between these words; undefined if there is none. */
function widestGap(words: Word[]): number | undefined {
  let cut: number | undefined
  let widest = 0
  let bottom = -Infinity
  for (const { box } of words) {
    if (bottom > -Infinity && box.y - bottom > widest) [widest, cut] = [box.y - bottom, (box.y + bottom) / 2]
    bottom = Math.max(bottom, box.y + box.height)
  }
  return cut
}

/**
 * Splits the words into rows, one per mark: the word for a trade's type, e.g. "买入". The border is the widest gap
 * between two marks.
 */
function partRows(words: Word[], marks: Word[], top: number): Word[][] {
  const cuts = marks.map((mark, index) => {
    if (!index && top > -Infinity) return top
    const from = index ? middle(marks[index - 1]!) : -Infinity
    // Words in the same row aren't always at exactly the same height.
    const slack = mark.box.height / 2
    const between = words.filter((word) => middle(word) > from - slack && middle(word) < middle(mark) + slack)
    return widestGap(between) ?? (from + middle(mark)) / 2
  })
  return marks.map((_, index) =>
    words.filter((word) => middle(word) > cuts[index]! && middle(word) < (cuts[index + 1] ?? Infinity)),
  )
}

/** Identifies unlabelled figures: price times quantity is the amount. */
function identifyUnlabelled(unnamed: Figure[], labelled: ReadTradeRow['figures']): ReadTradeRow['figures'] {
  const prices = labelled.price ? [labelled.price] : unnamed
  const amounts = labelled.amount ? [labelled.amount] : unnamed
  const quantities = labelled.quantity ? [labelled.quantity] : unnamed.filter(({ unit }) => unit !== 'money')
  for (const quantity of quantities) {
    for (const price of prices) {
      // Price and quantity can be swapped without changing the product: the price is the number with more decimals.
      if (
        price === quantity ||
        (!labelled.quantity && !labelled.price && price.rounding >= quantity.rounding)
      )
        continue
      const amount = amounts.find(
        (one) =>
          one !== price && one !== quantity && one.rounding <= 0.005 && isProduct(quantity, price, one),
      )
      if (amount) return { price, quantity, amount }
    }
  }
  return {}
}

const withoutSign = (figure: Figure): Figure => ({ ...figure, value: Math.abs(figure.value) })

/**
 * A single unlabelled figure that can only be the amount: money has at most two decimals, and a price per unit isn't
 * close to zero.
 */
function loneAmount(unnamed: Figure[], direction: string, { quantity }: ReadTradeRow['figures']) {
  const [figure, ...more] = unnamed
  if (!figure || more.length || figure.unit === 'units' || figure.rounding < 0.005) return undefined
  // In a sale, a number with two decimals may be the quantity.
  const isMoney = figure.unit === 'money' || (direction !== 'sell' && figure.rounding === 0.005)
  return isMoney && !(quantity && figure.value < quantity.value / 10) ? figure : undefined
}

/** Whether the amount differs from price times quantity by more than a fee could explain. */
function isRefuted({ price, quantity, amount, fee }: ReadTradeRow['figures']): boolean {
  if (!price || !quantity || !amount) return false
  const rounding = amount.rounding + (fee ? fee.value + amount.value * 0.002 : amount.value * 0.02)
  return !isProduct(quantity, price, { ...amount, rounding })
}

/** Whether a word is below another one, within this many heights of it. */
const isBelow = ({ box }: Word, { box: above }: Word, heights: number) =>
  box.y > above.y && box.y - above.y < above.height * heights

/** Dates that are headings for all trades of a day, in lists where not every trade has a date. */
function dayHeadings(words: Word[], marks: Word[], today: string): Word[] {
  const dated = words.filter(({ text, figure }) => !figure && dateIn(text, today))
  const heads = dated.filter(
    (word) => !/至|~/.test(word.text) && !dated.some((one) => one !== word && isBeside(one, word)),
  )
  const first = marks[0]
  const last = marks.at(-1)
  if (!first || !last || !heads[0]) return []
  const isAbove = middle(heads[0]) < middle(first) && !isBeside(heads[0], first)
  return isAbove && !dated.some((word) => middle(word) > middle(last) || isBeside(word, last)) ? heads : []
}

/**
 * The start of rows whose type couldn't be read, so that their figures aren't assigned to other rows. Found by their
 * dates: in all rows, the date has the same distance from the word for the type. Not possible if most rows have
 * several dates.
 */
function unreadRows(words: Word[], marks: Word[], today: string): Word[] {
  const dated = words.filter(({ text, figure }) => !figure && !/至|~/.test(text) && dateIn(text, today))
  const lines = dated.filter((word, index) => !dated.slice(0, index).some((one) => isBeside(one, word)))
  const [first] = marks
  if (!first || lines.length <= marks.length) return []
  const isAtDistance = (word: Word, mark: Word, distance: number) =>
    Math.abs(middle(word) - middle(mark) - distance) < mark.box.height * 0.6
  const countPairsAt = (distance: number) =>
    marks.filter((mark) => lines.some((word) => isAtDistance(word, mark, distance))).length
  const nearestFirst = lines
    .map((word) => middle(word) - middle(first))
    .sort((one, other) => Math.abs(one) - Math.abs(other))
  const distance = nearestFirst.reduce((best, one) => (countPairsAt(one) > countPairsAt(best) ? one : best))
  const datesOf = (mark: Word, index: number) =>
    lines.filter((word) => {
      const top = middle(word) - distance + mark.box.height
      return top > middle(mark) && top < (marks[index + 1] ? middle(marks[index + 1]!) : Infinity)
    })
  if (marks.filter((mark, index) => datesOf(mark, index).length === 1).length * 2 < marks.length) return []
  return lines
    .filter((word) => !marks.some((mark) => isAtDistance(word, mark, distance)))
    .map((word) => ({ ...word, box: { ...word.box, y: word.box.y - distance } }))
}

function figuresIn(row: Word[], heads: Word[], direction: ReadTradeRow['direction']) {
  const labelled: ReadTradeRow['figures'] = {}
  const unnamed: Figure[] = []
  let charged = 0
  for (const word of row) {
    if (!word.figure || isCode(word.text)) continue
    const label = labelFor(word, row, heads, labelsOf)
    const { isChange, unit, value } = word.figure
    const figure = withoutSign(word.figure)
    // In a sale, a number with a plus sign is money, as units decrease.
    if (isChange && !unit && value > 0 && direction === 'sell') figure.unit = 'money'
    if (label === 'other') continue
    // A number's unit takes precedence over the label of its column, except for fees.
    if (label === 'charge') charged += figure.value
    else if (figure.unit === 'units') labelled.quantity ??= figure
    else if (!label || (label === 'quantity' && figure.unit === 'money')) unnamed.push(figure)
    else labelled[label] ??= figure
  }
  if (charged) labelled.fee ??= { value: round(charged, 2), rounding: 0.005 }
  return { labelled, unnamed }
}

function readRow(
  row: Word[],
  heads: Word[],
  mark: Word,
  today: string,
  yearAbove: string | undefined,
): ReadTradeRow {
  const rowText = row.map(({ text }) => text).join(' ')
  const dates = row.flatMap(({ text, figure }) => (!figure && dateIn(text, today, yearAbove)) || [])
  const [direction, words] = directionOf(mark.text) ?? ['' as const]
  const { labelled, unnamed } = figuresIn(row, heads, direction)
  // Two numbers that were read as one are split where price times quantity gives the amount.
  const splits = row.flatMap(({ text, figure }) => (figure ? [] : twoFigures(text)))
  const identified = splits
    .map((two) => identifyUnlabelled(two.map(withoutSign), labelled))
    .filter(({ amount }) => amount)
  const proved = identified.length === 1 ? identified[0] : identifyUnlabelled(unnamed, labelled)
  const figures: ReadTradeRow['figures'] = { ...proved, ...labelled }
  const amount = loneAmount(unnamed, direction, figures)
  if (amount) figures.amount ??= amount
  return {
    texts: row.filter(({ text, figure }) => !figure || isCode(text)).map(({ text }) => text),
    date: dates[0] ?? '',
    time: readWrittenTime(rowText),
    direction,
    raw_direction: words?.exec(mark.text)?.[0] ?? '',
    figures,
    isRefuted: isRefuted(figures),
    isReinvested: /再投|转投|reinvest/i.test(rowText),
    isConfirmed: /成功|已成|全部成交|已确认|已完成|filled|executed|completed/i.test(rowText),
    state: /撤|失败|废单|cancel|reject/i.test(rowText)
      ? 'void'
      : /确认中|待确认|处理中|已报|未成交|pending/i.test(rowText)
        ? 'waiting'
        : 'done',
  }
}

/** The headings directly above the first trade. If there are numbers in between, the headings belong to those. */
function tableHeads(words: Word[], first: Word): Word[] {
  const isAbove = (word: Word) => middle(word) < middle(first) && !isBeside(word, first)
  const headings = headingsIn(words, (word) => labelsOf(word).length > 0)
  const heads = headings.filter((heading) => heading.every(isAbove)).at(-1) ?? []
  const isBetween = (word: Word) =>
    middle(word) < first.box.y - first.box.height && heads.some((head) => middle(head) < middle(word))
  return words.some((word) => isCell(word) && isBetween(word)) ? [] : heads
}

/** The trades in one picture. Each row is found by the word for its type, e.g. "买入". */
export function readTradeTexts(texts: PlacedText[], today: string): ReadTradeRow[] {
  const words = wordsOf(texts, isLabel, startsRow)
  const labelled = words.filter((word) => labelsOf(word).length)
  // A setting for how dividends are paid isn't a dividend.
  const isChoice = (word: Word) =>
    words.some(
      (one) =>
        /分红方式$/.test(one.text) &&
        (isBeside(one, word) || (overlap(one, word) > 0 && isBelow(word, one, 2.5))),
    )
  const directed = words.filter((word) => directionOf(word.text) && word.text.length <= 40 && !isChoice(word))
  // "买入" next to "卖出" are the filters of a list.
  const isFilter = (mark: Word) =>
    directed.some((one) => isBeside(one, mark) && directionOf(one.text) !== directionOf(mark.text)) &&
    words.every((one) => !isBeside(one, mark) || (one.text.length <= 3 && !one.figure))
  const unfiltered = directed.filter((mark) => !isFilter(mark))
  // On the details page of a trade, the type has a label, and the title may repeat it.
  const named = unfiltered.filter((mark) =>
    words.some((one) => isBeside(one, mark) && /(类型|方向|业务名称|操作)$/.test(one.text)),
  )
  const types = named.length ? named : unfiltered
  // A row may name its type again further right, e.g. in the status "买入成功".
  const isStatus = ({ text }: Word) => /(成功|失败|现金分红|红利再投资?)$/.test(text)
  // A heading such as "买入记录" isn't the type of the row below it.
  const isHeading = (mark: Word) => !words.some((one) => one.figure && isBeside(one, mark))
  const isRepeated = (mark: Word) =>
    types.some(
      (one) =>
        directionOf(one.text) === directionOf(mark.text) &&
        one.box.x + one.box.width <= mark.box.x &&
        (isBeside(one, mark) ||
          (isStatus(mark) && !isStatus(one) && !isHeading(one) && isBelow(mark, one, 4))),
    )
  const marks = types.filter((mark) => !isRepeated(mark))
  const otherDirections = words.filter(
    (word) =>
      otherMoves.test(word.text) &&
      !labelsOf(word).length &&
      marks.some((mark) => Math.abs(mark.box.x - word.box.x) < mark.box.height * 0.6) &&
      !marks.some((mark) => isBeside(mark, word)),
  )
  const days = dayHeadings(words, marks, today)
  const inOrder = words.filter((word) => !days.includes(word))
  const fromTop = (one: Word, other: Word) => middle(one) - middle(other)
  const marked = [...marks, ...otherDirections].sort(fromTop)
  const all = [...marked, ...(days.length ? [] : unreadRows(inOrder, marked, today))].sort(fromTop)
  const table = all.map((first) => tableHeads(words, first)).find((heads) => heads.length) ?? []
  const top = Math.max(-Infinity, ...table.map(({ box }) => box.y + box.height))
  const starts = all.filter((word) => middle(word) > top)
  const read = partRows(inOrder, starts, top)
    .flatMap((row, index) => {
      const mark = starts[index]!
      if (otherDirections.includes(mark)) return []
      const day = days.findLast((word) => middle(word) < middle(mark))
      const within = [...table, ...labelled.filter((word) => row.includes(word))]
      const year = words.findLast((word) => yearHeading.test(word.text) && middle(word) < middle(mark))
      return readRow(day ? [day, ...row] : row, within, mark, today, year?.text.slice(0, 4))
    })
    .filter(({ date, figures }) => date || Object.keys(figures).length)
  // If most rows say that they were executed, an order without that word may have been cancelled.
  const confirmed = read.filter(({ isConfirmed }) => isConfirmed).length
  const isUnconfirmed = ({ isConfirmed, state, direction }: ReadTradeRow) =>
    !isConfirmed && state === 'done' && direction !== 'dividend'
  return read.map((row) =>
    confirmed > 1 && confirmed * 2 > read.length && isUnconfirmed(row)
      ? { ...row, state: 'waiting' as const }
      : row,
  )
}
