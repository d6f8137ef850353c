import type { PlacedText } from '../../pictures/placedText'
import {
  currencyIn,
  isBeside,
  isProduct,
  labelFor,
  middle,
  overlap,
  wordsOf,
  type Figure,
  type Word,
} from '../../pictures/words'
import { findNamed, withCode } from './namedInstrument'

/** What a list says of a holding. */
const labels = {
  other:
    /[昨今当每]日|日收益|涨跌|涨幅|[率比]$|可用|可卖|冻结|万份|年化|在途|待确认|排序|总资产|总市值|总盈亏/,
  total: /^累计(收益|盈亏)/,
  profit: /^(持仓|持有|浮动|参考)?(盈亏|收益|浮盈)(金额|额)?$/,
  cost: /^(持仓|持有|买入|摊薄|单位|参考)?(成本|均价|成本价)(价|单价|均价|净值)?$/,
  price: /^(最新|当前|单位|参考)?(现价|市价|最新价|净值|价格)$/,
  worth: /^(最新|参考|持仓|持有|资产|证券)?(市值|金额|资产情况)$/,
  units: /^(持仓|持有|持股|证券|基金|当前|实际)?(数量|份额|股数|持仓|余额|份数)$|^持股$/,
  name: /^(证券|股票|基金|产品|资产|名称|代码|简称|品种)+$/,
} as const
type Label = keyof typeof labels
type Fact = Exclude<Label, 'other' | 'name'>

/** "市值/盈亏" stands above two figures. */
function labelsOf({ text, figure }: Word): Label[] {
  if (figure) return []
  // Small signs beside a label are read as letters.
  const parts = text.replace(/\(.{1,4}\)|[:*↑↓▼▲]|(?<=[\u4e00-\u9fa5])[A-Za-z①-⑩]$/g, '').split(/[/|]/)
  const found = parts.map((part) =>
    (Object.keys(labels) as Label[]).find((label) => part.length <= 8 && labels[label].test(part)),
  )
  return found.every((label) => label !== undefined) ? found : []
}

const figureLabels = (word: Word) =>
  labelsOf(word).filter((label): label is Exclude<Label, 'name'> => label !== 'name')

export interface ReadHolding {
  name: string
  code?: string
  currency?: string
  facts: Partial<Record<Fact, Figure>>
}

const codePattern = /(?<![\d.,])(?:(?:SH|SZ|HK)?(\d{5,6})(?:\.[A-Z]{2})?)(?![\d.,])/i
const codeIn = (text: string) =>
  codePattern.exec(text)?.[1] ?? (/^[A-Z]{2,5}$/.test(text) && withCode(text).length ? text : undefined)

/** Words that stand on such pages and name nothing that anyone holds. */
const pageWords =
  /[:,，。;?!>》@]|详情|信息|收益|盈亏|记录|明细|交易|走势|规则|排序|更多|全部|首页|行情|自选|我的|合计|总计|资产|组合|币种|持有\d|^\d+$|%/
const isName = (word: Word) =>
  !word.figure &&
  !labelsOf(word).length &&
  !pageWords.test(word.text) &&
  /[\u4e00-\u9fa5]{2}|[A-Za-z]{3}/.test(word.text)

const isBelow = (below: Word, above: Word, lines: number) => {
  const gap = below.box.y - above.box.y - above.box.height
  return middle(below) > middle(above) && gap < above.box.height * lines && overlap(below, above) > 0
}
const isAligned = (one: Word, other: Word) => Math.abs(one.box.x - other.box.x) < one.box.height * 0.8

interface Start {
  name: string
  code?: string
  /** The words that the name and the code take. */
  words: Word[]
}

/** Where a holding begins: a name with its code, or one with figures in a table or below it. */
function startAt(word: Word, words: Word[], heading: Word | undefined): Start | undefined {
  const within = codeIn(word.text)
  const name = within && !word.figure ? word.text.replace(codePattern, '').trim() : word.text
  if (!isName({ ...word, text: name })) return undefined
  if (within && !findNamed({ name })) return undefined

  // A long name goes on in the next line.
  const lines = [word]
  for (;;) {
    const next = words.find(
      (one) => !lines.includes(one) && isBelow(one, lines.at(-1)!, 0.8) && isAligned(one, word),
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
  // Units below a name have as many digits as a code.
  const isCode = ({ text }: Word) => {
    const code = codeIn(text)
    return code && (withCode(code).length > 0 || !heading || /代码/.test(heading.text))
  }
  const coded = within
    ? undefined
    : words.find(
        (one) =>
          one !== word &&
          isCode(one) &&
          (isBelow(one, last, 1.2) ||
            (isBeside(one, word) && one.box.x - word.box.x - word.box.width < word.box.height)),
      )
  const code = within ?? (coded && codeIn(coded.text))
  const isInTable = heading && middle(word) > middle(heading) && isAligned(word, heading)
  const hasLabels = words.some(
    (one) => labelsOf(one).length && isBelow(one, last, 2.5) && isAligned(one, word),
  )
  if (!code && !isInTable && !hasLabels && !findNamed({ name: full })) return undefined
  return { name: full, ...(code && { code }), words: coded ? [...taken, coded] : taken }
}

function readRow(start: Start, row: Word[], heads: Word[]): ReadHolding {
  const facts: ReadHolding['facts'] = {}
  const unnamed: Figure[] = []
  const figures = row.filter((word) => !start.words.includes(word))
  for (const word of figures) {
    if (!word.figure) continue
    const label = labelFor(word, figures, heads, figureLabels)
    if (!label) unnamed.push(word.figure)
    else if (label !== 'other') facts[label] ??= word.figure
  }
  const { units, price } = facts
  // The worth often stands beside the name without a word.
  const worth = units && price && unnamed.find((figure) => isProduct(units, price, figure))
  if (worth) facts.worth ??= worth
  const currency = currencyIn(row.map(({ text }) => text).join(' '))
  return { name: start.name, ...(start.code && { code: start.code }), ...(currency && { currency }), facts }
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

interface ReadPicture {
  holdings: ReadHolding[]
  reason?: RejectReason
  /** The headings of its table, which the next picture of a long list lacks. */
  heads: Word[]
}

function readPicture(texts: PlacedText[], earlier: Word[]): ReadPicture {
  const words = wordsOf(texts)
  const own = words.filter((word) => labelsOf(word).length)
  const heading = own.find(
    (word) => labelsOf(word)[0] === 'name' && own.some((one) => one !== word && isBeside(one, word)),
  )
  const table = heading ? own.filter((word) => isBeside(word, heading)) : earlier
  const nameHead = table.find((word) => labelsOf(word)[0] === 'name')
  const starts: Start[] = []
  for (const word of words) {
    if (starts.some((start) => start.words.includes(word))) continue
    const start = startAt(word, words, nameHead)
    if (start) starts.push(start)
  }
  const top = (start: Start | undefined) =>
    start ? start.words[0]!.box.y - start.words[0]!.box.height * 0.3 : Infinity
  const rows = starts.map((start, place) => {
    const row = words.filter((word) => middle(word) > top(start) && middle(word) < top(starts[place + 1]))
    return readRow(start, row, [...table, ...own.filter((word) => row.includes(word))])
  })
  const isTrade = /(成交|委托)(价|量|数|额|金|时|日)|下单时间|确认(份额|净值|日期|成功)|交易(类型|状态)/.test(
    words.map(({ text }) => text).join(' '),
  )
  const holdings = rows.filter(({ facts }) => facts.units || facts.worth)
  if (holdings.length && !isTrade) return { holdings, heads: table }
  return { holdings: [], reason: rejectReason(words, rows), heads: table }
}

const isSame = (one: ReadHolding, other: ReadHolding) =>
  (one.code && other.code ? one.code === other.code : one.name === other.name) &&
  (['units', 'worth', 'cost'] as const).every((fact) => {
    const [known, read] = [one.facts[fact]?.value, other.facts[fact]?.value]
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
