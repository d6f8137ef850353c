import type { PlacedText } from '../../pictures/placedText'
import { headingsIn, isBeside, isCell, labelFor, overlap } from '../../pictures/columns'
import { currencyIn, isProduct, middle, wordsOf, type Figure, type Word } from '../../pictures/words'
import { findNamed, withCode } from './namedInstrument'

/** What a list says of a holding, in Chinese, of which the reader lacks some traditional characters, or in English. */
const labels = {
  other:
    /[昨今当每]日|日收益|涨跌|涨幅|仓位|[率比]$|比例$|[a-z] ?%$|可用|可卖|冻结|万份|年化|在途|待确认|排序|总资产|总市值|总盈亏|^(day|today|daily|total|net|available|cost basis|change)\b/i,
  total: /^累计(收益|盈亏)/,
  profit:
    /^((持仓|持有|浮动|参考|未实现)?(盈亏?|收益|浮盈亏?|浮亏)(金额|额)?|(unreali[sz]ed|open) ?(p&l|gain|profit|return)?|p&l|pnl|gain|profit)$/i,
  cost: /^((持仓|持有|买入|摊薄|单位|平均|参考)?(成本|均价|成本价)(价|单价|均价|净值)?|(avg|average|unit)\.? ?(cost|price)( price)?|cost( price)?)$/i,
  price:
    /^((最新|当前|单位|参考|基金)?(现价|市价|最新价|当前价|净值|价格)|((last|current|market|mkt) )?price|last|nav)$/i,
  worth:
    /^((最新|当前|参考|持仓|持有|资产|证券|股票|基金)?(市值|金额|资产情况)|资产|(mkt|market|current)?\.? ?value|amount)$/i,
  units:
    /^((持仓|持有|持股|证券|股票|股份|基金|当前|实际|总)?(数量|份额|股数|股份|持仓|余额|份数|克[重数])|持仓量|持股数?|qty|quantity|shares|units|position)$/i,
  name: /^((证券|股票|基金|产品|资产|名称?|代码|代号|简称|品种)+|symbol|name|ticker|security|stock|code)$/i,
} as const
type Label = keyof typeof labels
type Fact = Exclude<Label, 'other' | 'name'>

/** "市值/盈亏" stands above two figures. */
function labelsIn(text: string): Label[] {
  if (/[\u4e00-\u9fa5)] [\u4e00-\u9fa5]/.test(text)) return []
  const parts = text
    .replace(/\b(p\/l|(gain|profit)\/loss)\b/gi, 'p&l')
    // Small signs beside a label are read as letters.
    .replace(/\([^)]{1,12}\)|[:*↑↓▼▲]|(?<=[\u4e00-\u9fa5])[A-Za-z①-⑩]$/g, '')
    .split(/[/|]/)
    .map((part) => part.trim())
  const found = parts.map((part) =>
    (Object.keys(labels) as Label[]).find(
      (label) => part.length <= (/^[a-z]/i.test(part) ? 20 : 8) && labels[label].test(part),
    ),
  )
  // Beside a label an unknown word is a heading, too.
  const isKnown = found.some((label) => label && label !== 'other') && parts.every((part) => part.length <= 8)
  return isKnown || found.every((label) => label !== undefined) ? found.map((label) => label ?? 'other') : []
}
const labelsOf = ({ text, figure }: Word): Label[] => (figure ? [] : labelsIn(text))
const isLabel = (text: string) => labelsIn(text).length > 0
/** Units may be read as one with the code before them. */
const isListed = (text: string) => /^\d{5,6}$/.test(text) && withCode(text).length > 0

const figureLabels = (word: Word) =>
  labelsOf(word).filter((label): label is Exclude<Label, 'name'> => label !== 'name')

export interface ReadHolding {
  name: string
  code?: string
  currency?: string
  facts: Partial<Record<Fact, Figure>>
  /** An amount beside the name without a word: what all of it is worth, or one of it. */
  amount?: Figure
}

const codePattern = /(?<![\d.,])(?:(?:SH|SZ|HK)?(\d{5,6})(?:\.[A-Z]{2})?)(?![\d.,])/i
/** The name in a text that has the code, too. */
const nameBeside = (text: string) =>
  text
    .replace(codePattern, '')
    .replace(/\(\W*\)|^[A-Z]{2,5}$/g, '')
    .trim()
const codeIn = (text: string) =>
  codePattern.exec(text)?.[1] ?? (/^[A-Z]{2,5}$/.test(text) && withCode(text).length ? text : undefined)

/** Words that stand on such pages and name nothing that anyone holds. */
const pageWords =
  /[:,，。;?!>》@]|详情|信息|收益|盈亏|净值|市值|份额|成本|现价|数量|记录|明细|交易|走势|规则|排序|更多|全部|首页|行情|自选|我的|合计|总计|资产|组合|币种|持有\d|^\d+$|%/
/** The kind, market and risk of an asset often stand beside or below its name. */
const tag =
  /^(股票|混合|债券|指数|货币|商品|黄金|偏[股债]|灵活配置|被动指数|qdii|fof|reits?|etf|lof|沪深|港股通?|美股|[AB]股|科创板?|创业板?)(型|类|基金)?([-·]\S+)?$|^[中高低]+风险$/i
const isName = (word: Word) =>
  !word.figure &&
  word.text !== codeIn(word.text) &&
  !labelsOf(word).length &&
  !pageWords.test(word.text) &&
  !tag.test(word.text) &&
  /[\u4e00-\u9fa5]{2}|[A-Za-z]{3}/.test(word.text)

const isBelow = (below: Word, above: Word, lines: number) => {
  const gap = below.box.y - above.box.y - above.box.height
  return middle(below) > middle(above) && gap < above.box.height * lines && overlap(below, above) > 0
}
const isAligned = (one: Word, other: Word) => Math.abs(one.box.x - other.box.x) < one.box.height * 0.8

/** As the lines of a name in the middle of its cell. */
const isCentred = ({ box: one }: Word, { box: other }: Word) =>
  Math.abs(one.x + one.width / 2 - other.x - other.width / 2) < one.height * 0.4

interface Start {
  name: string
  code?: string
  /** The words that the name and the code take. */
  words: Word[]
}

const isCodeOf = (name: string, { text }: Word) => {
  const found = isListed(text) && findNamed({ name, code: text })
  return found && found !== 'ambiguous' && found.code === text
}

/** Where a holding begins: a name with its code, or one with figures in a table or below it. `words` are still free. */
function startAt(word: Word, words: Word[], heading: Word | undefined): Start | undefined {
  const within = codeIn(word.text)
  const name = within && !word.figure ? nameBeside(word.text) : word.text
  // Units below a name have as many digits as a code.
  const isCode = (one: Word) => {
    const code = codeIn(one.text)
    const isFigureOf = (label: Word) =>
      figureLabels(label).length > 0 && isBeside(label, one) && label.box.x < one.box.x
    if (!code || words.some(isFigureOf)) return false
    return withCode(code).length > 0 || !heading || /代码|代号/.test(heading.text)
  }
  const isNextTo = (one: Word, other: Word) =>
    isBeside(one, other) &&
    (one.box.x - other.box.x - other.box.width < other.box.height || /^[A-Z]+$/.test(one.text))
  if (within && !name) {
    // A ticker stands for itself where nothing names it.
    const isNamed = words.some((one) => isName(one) && (isBelow(one, word, 1.2) || isBeside(one, word)))
    const isTicker = !isNamed && withCode(within).length > 0 && /^[A-Z]/.test(within)
    return isTicker ? { name: within, code: within, words: [word] } : undefined
  }
  if (!isName({ ...word, text: name })) return undefined
  if (within && !findNamed({ name, code: within }) && !/\(\D*\d{5,6}\D*\)/.test(word.text)) return undefined

  // A long name goes on in the next line.
  const lines = [word]
  for (;;) {
    const next = words.find(
      (one) =>
        !lines.includes(one) &&
        isBelow(one, lines.at(-1)!, 0.8) &&
        (isAligned(one, word) || isCentred(one, word)),
    )
    if (
      !next ||
      next.figure ||
      labelsOf(next).length ||
      codeIn(next.text) ||
      !/[\u4e00-\u9fa5A-Za-z]/.test(next.text)
    )
      break
    lines.push(next)
  }
  const whole = lines.map(({ text }) => text).join('')
  const isWhole = lines.length > 1 && !(findNamed({ name }) && !findNamed({ name: whole }))
  const taken = isWhole ? lines : [word]
  const full = isWhole ? whole : name
  const last = taken.at(-1)!
  const codes = within ? [] : words.filter((one) => one !== word && isCode(one))
  const coded =
    codes.find((one) => isBelow(one, last, 1.2) || isNextTo(one, word)) ??
    codes.find((one) => isBeside(one, word) && isCodeOf(full, one)) ??
    codes.find((one) => isBelow(word, one, 1.2) && isAligned(word, one))
  const code = within ?? (coded && codeIn(coded.text))
  const isInTable = heading && middle(word) > middle(heading) && isAligned(word, heading)
  const hasLabels = words.some(
    (one) => labelsOf(one).length && isBelow(one, last, 2.5) && isAligned(one, word),
  )
  if (!code && !isInTable && !hasLabels && !findNamed({ name: full })) return undefined
  return { name: full, ...(code && { code }), words: coded ? [...taken, coded] : taken }
}

/** Worth less units times cost is the profit, as exactly as they were written; brokers count fees into one of them. */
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

function readRow(start: Start, row: Word[], heads: Word[]): ReadHolding {
  const facts: ReadHolding['facts'] = {}
  const unnamed: Figure[] = []
  const figures = row.filter((word) => !start.words.includes(word))
  for (const word of figures) {
    if (!word.figure) continue
    const label = labelFor(word, figures, heads, figureLabels)
    if (label && label !== 'other' && word.figure.isChange && !/profit|total/.test(label)) continue
    if (!label && word.figure.unit === 'units') facts.units ??= word.figure
    else if (!label) unnamed.push(word.figure)
    else if (label !== 'other') facts[label] ??= word.figure
  }
  const { units, price } = facts
  // The worth often stands beside the name without a word.
  const worth = units && price && unnamed.find((figure) => isProduct(units, price, figure))
  if (worth) facts.worth ??= worth
  const profits = facts.profit ? [] : unnamed.filter((profit) => provesProfit({ ...facts, profit }))
  if (profits.length === 1) facts.profit = profits[0]
  // A long name has several lines.
  const above = start.words[0]!
  const below = start.words.at(-1)!
  const isAmount = (word: Word) =>
    middle(word) > above.box.y &&
    middle(word) < below.box.y + below.box.height &&
    !word.figure!.isChange &&
    word.figure!.rounding === 0.005
  const amounts = figures.filter((word) => unnamed.includes(word.figure!) && isAmount(word))
  const amount = facts.worth || amounts.length > 1 ? undefined : amounts[0]?.figure
  const priced = facts.worth ?? figures.find(({ figure }) => figure?.currency)?.figure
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

/** Why a picture is no list of holdings; the app has a word for each. */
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

/** Something bought or sold, with its size. */
const dealt = /证券(买入|卖出)|(申购|赎回|买入|卖出|定投) ?[\d,.]+ ?[元份股](?!起)/g

const dealings = /买入|卖出|申购|赎回|定投|红利再投|现金分红|\b(buy|bought|sell|sold|dividend)\b/i
/** Every list of holdings has one of these words. */
const held = /持[仓有股]|市值|盈亏?|成本|收益|资产|positions?|holdings?|portfolio|value|cost|gain|p&l/i

interface ReadPicture {
  holdings: ReadHolding[]
  reason?: RejectReason
  /** The headings of its table, which the next picture of a long list lacks. */
  heads: Word[]
}

/** The headings of the list: those that name a column of names, else the last ones above the first name. */
function tableHeads(words: Word[]): Word[] {
  const headings = headingsIn(words, (word) => labelsOf(word).length > 0)
  const named = headings.find((heading) => heading.some((word) => labelsOf(word)[0] === 'name'))
  const first = words.find((word) => !labelsOf(word).length && findNamed({ name: nameBeside(word.text) }))
  if (named || !first) return named ?? []
  const above =
    headings.filter((heading) => heading.every((word) => middle(word) < middle(first))).at(-1) ?? []
  // Figures below them are the account's.
  const isTaken = words.some(
    (one) => isCell(one) && middle(one) < first.box.y && above.some((head) => middle(head) < middle(one)),
  )
  return isTaken ? [] : above
}

function readPicture(texts: PlacedText[], earlier: Word[]): ReadPicture {
  const words = wordsOf(texts, isLabel, (text) => isLabel(text) || isListed(text))
  const own = words.filter((word) => labelsOf(word).length)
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
  const rows = starts.map((start, place) => {
    const row = words.filter((word) => middle(word) > top(start) && middle(word) < top(starts[place + 1]))
    return readRow(start, row, [...table, ...own.filter((word) => row.includes(word))])
  })
  const all = words.map(({ text }) => text).join(' ')
  const isTrade =
    /(成交|委托)(价|量|数|额|金|时|日)|下单时间|确认(份额|净值|日期|成功)|交易(类型|状态)/.test(all) ||
    (all.match(dealt) ?? []).length > 1 ||
    (!held.test(all) && dealings.test(all) && /20\d\d[-/.年]\d{1,2}[-/.月]\d/.test(all))
  const hasFigures = ({ facts, amount }: ReadHolding) =>
    facts.units || facts.worth || facts.cost || (amount && facts.profit)
  // One whose figures couldn't be read is to be completed; a name that stands there twice isn't.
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
    const known = one.facts[fact]?.value
    const read = other.facts[fact]?.value
    return known === undefined || read === undefined || known === read
  })

/** The holdings of some pictures. Those of one long list overlap, and a row that one cuts off is whole in the next. */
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
      const place = holdings.slice(0, before).findIndex((known) => isSame(known, row))
      const known = holdings[place]
      if (known) holdings[place] = { ...row, ...known, facts: { ...row.facts, ...known.facts } }
      else holdings.push(row)
    }
  }
  return holdings.length ? { holdings } : { holdings, reason: reason ?? 'not_holdings' }
}
