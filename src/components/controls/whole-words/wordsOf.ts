const segmenter = 'Segmenter' in Intl ? new Intl.Segmenter('zh', { granularity: 'word' }) : undefined

/** What may not begin a line, and what may not end one. */
const closing = /^[\s，。、；：！？）】」』》”’%,.;:!?)\]}]/
const opening = /[（【「『《“‘([{¥$+-]$/
/** A figure and what it counts, such as 500 份. */
const figure = /\d\s?$/
const day = /-\d\d\s?$/
const unit = /^\p{Script=Han}/u
/** Words of investors that the phone's dictionary takes apart. */
const terms = new Set(
  '联接 纯债 大盘 中盘 港股 美股 A股 定投 再投 持仓 清仓 超配 市值 估值 年化 币种 到账 入账 补录 录入 补全 锚点 还款 房贷 保费 缴费 点击 拖动 勾选 置顶 截图 页面 供参考 交易日 交易日后 手动 收益率 计入 场外 除息 除息日'.split(
    ' ',
  ),
)

/** The pieces of a text between which a line may end: words with their punctuation; the whole text on older phones. */
export function wordsOf(text: string): string[] {
  const words: string[] = []
  for (const { segment, index } of segmenter?.segment(text) ?? [{ segment: text, index: 0 }]) {
    // A fund's name ends with the letter of its class.
    const isClass = /^[A-Z]$/.test(segment) && index === text.length - 1
    const last = words.at(-1)
    if (
      last !== undefined &&
      (isClass ||
        terms.has(last + segment) ||
        closing.test(segment) ||
        opening.test(last) ||
        (segment === '-' && /\d$/.test(last)) ||
        (figure.test(last) && !day.test(last) && unit.test(segment)))
    )
      words[words.length - 1] += segment
    else words.push(segment)
  }
  return words
}
