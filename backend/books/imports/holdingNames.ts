import { isBeside, overlap } from '../../pictures/columns'
import { middle, type Word } from '../../pictures/words'
import { figureLabels, labelsOf } from './holdingLabels'
import { findNamed, instrumentsWithCode } from './namedInstrument'

/** Whether a text is the code of a known asset, not a quantity with as many digits. */
export const isListed = (text: string) => /^\d{5,6}$/.test(text) && instrumentsWithCode(text).length > 0

const codePattern = /(?<![\d.,])(?:(?:SH|SZ|HK)?(\d{5,6})(?:\.[A-Z]{2})?)(?![\d.,])/i
/** The name in a text that also contains the code. */
export const nameBeside = (text: string) =>
  text
    .replace(codePattern, '')
    .replace(/\(\W*\)|^[A-Z]{2,5}$/g, '')
    .trim()
const codeIn = (text: string) =>
  codePattern.exec(text)?.[1] ??
  (/^[A-Z]{2,5}$/.test(text) && instrumentsWithCode(text).length ? text : undefined)

/** Words that can't be part of an asset's name. */
const pageWords =
  /[:,，。;?!>》@]|详情|信息|收益|盈亏|净值|市值|份额|成本|现价|数量|记录|明细|交易|走势|规则|排序|更多|全部|首页|行情|自选|我的|合计|总计|资产|组合|币种|持有\d|^\d+$|%/
/** An asset's type, market and risk often stand beside or below its name. */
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

/** Whether two words are centred like the lines of a name in a table cell. */
const isCentred = ({ box: one }: Word, { box: other }: Word) =>
  Math.abs(one.x + one.width / 2 - other.x - other.width / 2) < one.height * 0.4

/** The name and code with which a holding starts in a picture. */
export interface Start {
  name: string
  code?: string
  /** The words that belong to the name and the code. */
  words: Word[]
}

/**
 * Recognises a name with its code, or one with figures beside or below it. `words`: those that don't belong to
 * another name.
 */
export function startAt(word: Word, words: Word[], heading: Word | undefined): Start | undefined {
  const within = codeIn(word.text)
  const name = within && !word.figure ? nameBeside(word.text) : word.text
  if (within && !name) return tickerAt(word, within, words)
  if (!isName({ ...word, text: name })) return undefined
  const isBracketed = /\(\D*\d{5,6}\D*\)/.test(word.text)
  if (within && !isBracketed && !findNamed({ name, code: within })) return undefined

  const start = joinName(word, name, words)
  if (within) return { ...start, code: within }
  const coded = codeFor(start, words, heading)
  if (coded) return { ...start, code: codeIn(coded.text), words: [...start.words, coded] }
  const isInTable = heading && middle(word) > middle(heading) && isAligned(word, heading)
  const hasLabels = words.some(
    (one) => labelsOf(one).length && isBelow(one, start.words.at(-1)!, 2.5) && isAligned(one, word),
  )
  return isInTable || hasLabels || findNamed(start) ? start : undefined
}

/** A ticker without a name nearby is used as the name. */
function tickerAt(word: Word, code: string, words: Word[]): Start | undefined {
  const isNamed = words.some((one) => isName(one) && (isBelow(one, word, 1.2) || isBeside(one, word)))
  const isTicker = !isNamed && instrumentsWithCode(code).length > 0 && /^[A-Z]/.test(code)
  return isTicker ? { name: code, code, words: [word] } : undefined
}

/** A long name continues on the next lines, unless the first line is a known name. */
function joinName(word: Word, name: string, words: Word[]): Start {
  const lines = [word]
  const isContinued = (one: Word) =>
    !one.figure && !labelsOf(one).length && !codeIn(one.text) && /[\u4e00-\u9fa5A-Za-z]/.test(one.text)
  for (;;) {
    const next = words.find(
      (one) =>
        !lines.includes(one) &&
        isBelow(one, lines.at(-1)!, 0.8) &&
        (isAligned(one, word) || isCentred(one, word)),
    )
    if (!next || !isContinued(next)) break
    lines.push(next)
  }
  const joined = lines.map(({ text }) => text).join('')
  const isOnlyFirst = lines.length === 1 || (findNamed({ name }) && !findNamed({ name: joined }))
  return isOnlyFirst ? { name, words: [word] } : { name: joined, words: lines }
}

/** The code is below or beside the name, or else above it. */
function codeFor(start: Start, words: Word[], heading: Word | undefined): Word | undefined {
  const first = start.words[0]!
  const last = start.words.at(-1)!
  const codes = words.filter((one) => one !== first && isCode(one, words, heading))
  const isNextTo = (one: Word) =>
    isBeside(one, first) &&
    (one.box.x - first.box.x - first.box.width < first.box.height || /^[A-Z]+$/.test(one.text))
  return (
    codes.find((one) => isBelow(one, last, 1.2) || isNextTo(one)) ??
    codes.find((one) => isBeside(one, first) && isCodeOf(start.name, one)) ??
    codes.find((one) => isBelow(first, one, 1.2) && isAligned(first, one))
  )
}

/** Whether a word is a code, not a quantity with as many digits. */
function isCode(word: Word, words: Word[], heading: Word | undefined): boolean {
  const code = codeIn(word.text)
  const isFigureOf = (label: Word) =>
    figureLabels(label).length > 0 && isBeside(label, word) && label.box.x < word.box.x
  if (!code || words.some(isFigureOf)) return false
  return instrumentsWithCode(code).length > 0 || !heading || /代码|代号/.test(heading.text)
}

const isCodeOf = (name: string, { text }: Word) => {
  const instrument = isListed(text) && findNamed({ name, code: text })
  return instrument && instrument !== 'ambiguous' && instrument.code === text
}
