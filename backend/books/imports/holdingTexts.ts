import { headingsIn, isCell, labelFor } from '../../pictures/columns'
import type { PlacedText } from '../../pictures/placedText'
import { currencyIn, isProduct, middle, wordsOf, type Figure, type Word } from '../../pictures/words'
import { figureLabels, isLabel, labelsOf, type Fact } from './holdingLabels'
import { isListed, nameBeside, startAt, type Start } from './holdingNames'
import { findNamed } from './namedInstrument'

export interface ReadHolding {
  name: string
  code?: string
  currency?: string
  facts: Partial<Record<Fact, Figure>>
  /** An unlabelled amount beside the name: the total value or the price. */
  amount?: Figure
}

/**
 * Whether value minus quantity times cost is the profit, within the rounding of the numbers. Brokers may include fees
 * in the cost or in the profit.
 */
export function provesProfit(
  { units, worth, cost, profit }: ReadHolding['facts'],
  fees = 0.002,
): boolean | undefined {
  if (!units || !worth || !cost || !profit) return undefined
  const paid: Figure = {
    value: worth.value - profit.value,
    rounding: worth.rounding + profit.rounding + Math.abs(worth.value) * fees,
  }
  return isProduct(units, cost, paid)
}

function figuresIn(words: Word[], heads: Word[]) {
  const facts: ReadHolding['facts'] = {}
  const unnamed: Figure[] = []
  for (const word of words) {
    if (!word.figure) continue
    const label = labelFor(word, words, heads, figureLabels)
    if (label && label !== 'other' && word.figure.isChange && !/profit|total/.test(label)) continue
    if (!label && word.figure.unit === 'units') facts.units ??= word.figure
    else if (!label) unnamed.push(word.figure)
    else if (label !== 'other') facts[label] ??= word.figure
  }
  return { facts, unnamed }
}

/** Value and profit are often unlabelled. Identifies them with the help of the other figures. */
function identifyUnlabelled(facts: ReadHolding['facts'], unnamed: Figure[]): ReadHolding['facts'] {
  const { units, price } = facts
  const worth = facts.worth ?? (units && price && unnamed.find((figure) => isProduct(units, price, figure)))
  const labelled = { ...facts, ...(worth && { worth }) }
  const profits = facts.profit ? [] : unnamed.filter((profit) => provesProfit({ ...labelled, profit }))
  return profits.length === 1 ? { ...labelled, profit: profits[0] } : labelled
}

/** The only unlabelled amount between the first and the last line of a name. */
function amountBeside({ words }: Start, row: Word[], unnamed: Figure[]): Figure | undefined {
  const above = words[0]!
  const below = words.at(-1)!
  const amounts = row.flatMap((word) => {
    const { figure } = word
    if (!figure || !unnamed.includes(figure) || figure.isChange || figure.rounding !== 0.005) return []
    return middle(word) > above.box.y && middle(word) < below.box.y + below.box.height ? [figure] : []
  })
  return amounts.length === 1 ? amounts[0] : undefined
}

function readRow(start: Start, row: Word[], heads: Word[]): ReadHolding {
  const words = row.filter((word) => !start.words.includes(word))
  const { facts: labelled, unnamed } = figuresIn(words, heads)
  const facts = identifyUnlabelled(labelled, unnamed)
  const amount = facts.worth ? undefined : amountBeside(start, words, unnamed)
  const priced = facts.worth ?? words.find(({ figure }) => figure?.currency)?.figure
  const currency = priced?.currency ?? currencyIn(row.map(({ text }) => text).join(' '))
  const name = start.name.replace(/[.…]+$/, '')
  return {
    name,
    ...(start.code && { code: start.code }),
    ...(currency && { currency }),
    facts,
    ...(amount && { amount }),
  }
}

/** Why a picture isn't a list of holdings. The app has a message for each reason. */
export type RejectReason = 'trade_record' | 'watchlist' | 'total_assets' | 'chart' | 'not_holdings' | 'empty'

function rejectReason(words: Word[], rows: ReadHolding[]): RejectReason {
  const all = words.map(({ text }) => text).join(' ')
  if (/(暂无|没有|无)(持仓|资产|数据)|空仓/.test(all)) return 'empty'
  if (/成交|委托|下单|确认(份额|日期|成功|中)|交易(类型|状态|详情|记录)|买入.*卖出|申购|赎回/.test(all))
    return 'trade_record'
  if (/涨跌|涨幅|最新价|自选/.test(all) && rows.length) return 'watchlist'
  if (/走势|曲线|近(一|1|三|3|六|6)个?[月年]/.test(all)) return 'chart'
  if (/总资产|净资产|总市值/.test(all)) return 'total_assets'
  return 'not_holdings'
}

/** A purchase or sale, e.g. "买入 1000元". */
const tradeWithSize = /证券(买入|卖出)|(申购|赎回|买入|卖出|定投) ?[\d,.]+ ?[元份股](?!起)/g

const tradeWords = /买入|卖出|申购|赎回|定投|红利再投|现金分红|\b(buy|bought|sell|sold|dividend)\b/i
/** Every list of holdings contains one of these words. */
const held = /持[仓有股]|市值|盈亏?|成本|收益|资产|positions?|holdings?|portfolio|value|cost|gain|p&l/i

interface ReadPicture {
  holdings: ReadHolding[]
  reason?: RejectReason
  /** The headings of the picture's table. In screenshots of a long list, only the first picture has them. */
  heads: Word[]
}

/** The headings of the list: those with a column of names, or else the last ones above the first name. */
function tableHeads(words: Word[]): Word[] {
  const headings = headingsIn(words, (word) => labelsOf(word).length > 0)
  const named = headings.find((heading) => heading.some((word) => labelsOf(word)[0] === 'name'))
  const first = words.find((word) => !labelsOf(word).length && findNamed({ name: nameBeside(word.text) }))
  if (named || !first) return named ?? []
  const above =
    headings.filter((heading) => heading.every((word) => middle(word) < middle(first))).at(-1) ?? []
  // Numbers between the headings and the first name belong to the account's totals.
  const hasFiguresBelow = words.some(
    (one) => isCell(one) && middle(one) < first.box.y && above.some((head) => middle(head) < middle(one)),
  )
  return hasFiguresBelow ? [] : above
}

function readPicture(texts: PlacedText[], earlier: Word[]): ReadPicture {
  const words = wordsOf(texts, isLabel, (text) => isLabel(text) || isListed(text))
  const labelledWords = words.filter((word) => labelsOf(word).length)
  const heads = tableHeads(words)
  const table = heads.length ? heads : earlier
  const nameHead = table.find((word) => labelsOf(word)[0] === 'name')
  const starts: Start[] = []
  for (const word of words) {
    const free = words.filter((one) => !starts.some((start) => start.words.includes(one)))
    const start = free.includes(word) && !table.includes(word) && startAt(word, free, nameHead)
    if (start) starts.push(start)
  }
  const top = (start: Start | undefined) =>
    start ? Math.min(...start.words.map(({ box }) => box.y - box.height * 0.3)) : Infinity
  const rows = starts.map((start, index) => {
    const row = words.filter((word) => middle(word) > top(start) && middle(word) < top(starts[index + 1]))
    return readRow(start, row, [...table, ...labelledWords.filter((word) => row.includes(word))])
  })
  const all = words.map(({ text }) => text).join(' ')
  const isTrade =
    /(成交|委托)(价|量|数|额|金|时|日)|下单时间|确认(份额|净值|日期|成功)|交易(类型|状态)/.test(all) ||
    (all.match(tradeWithSize) ?? []).length > 1 ||
    (!held.test(all) && tradeWords.test(all) && /20\d\d[-/.年]\d{1,2}[-/.月]\d/.test(all))
  const hasFigures = ({ facts, amount }: ReadHolding) =>
    facts.units || facts.worth || facts.cost || (amount && facts.profit)
  // Keep holdings without readable figures, for the user to complete, unless the name is only a repetition.
  const holdings = rows.filter(
    (row) =>
      hasFigures(row) ||
      (findNamed(row) && !rows.some((one) => one !== row && findNamed(one) === findNamed(row))),
  )
  if (rows.some(hasFigures) && !isTrade) return { holdings, heads: table }
  return { holdings: [], reason: isTrade ? 'trade_record' : rejectReason(words, rows), heads: table }
}

const isSame = (one: ReadHolding, other: ReadHolding) =>
  (one.code && other.code ? one.code === other.code : one.name === other.name) &&
  (['units', 'worth', 'cost'] as const).every((fact) => {
    const value = one.facts[fact]?.value
    const read = other.facts[fact]?.value
    return value === undefined || read === undefined || value === read
  })

/**
 * Reads the holdings in several pictures. Screenshots of a long list overlap: a row that is cut off in one is
 * complete in the next.
 */
export function readHoldingTexts(pictures: PlacedText[][]): {
  holdings: ReadHolding[]
  reason?: RejectReason
} {
  const holdings: ReadHolding[] = []
  let reason: RejectReason | undefined
  let heads: Word[] = []
  for (const texts of pictures) {
    const read = readPicture(texts, heads)
    heads = read.heads.map((word) => ({ ...word, box: { ...word.box, y: -word.box.height } }))
    reason ??= read.reason
    const before = holdings.length
    for (const row of read.holdings) {
      const index = holdings.slice(0, before).findIndex((earlier) => isSame(earlier, row))
      const earlier = holdings[index]
      if (earlier) holdings[index] = { ...row, ...earlier, facts: { ...row.facts, ...earlier.facts } }
      else holdings.push(row)
    }
  }
  return holdings.length ? { holdings } : { holdings, reason: reason ?? 'not_holdings' }
}
