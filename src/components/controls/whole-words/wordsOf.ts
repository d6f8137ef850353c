const segmenter = 'Segmenter' in Intl ? new Intl.Segmenter('zh', { granularity: 'word' }) : undefined

/**
 * Characters that mustn't begin a line, and characters that mustn't end one. A line break is a word of its own, as it
 * has no effect within a date or a figure with its unit.
 */
const closing = /^(?!\n)[\s，。、；：！？）】」』》”’%,.;:!?)\]}]/
const opening = /[（【「『《“‘([{¥$+-]$/
/** A number stays with its unit, e.g. "500 份". */
const figure = /\d\s?$/
const day = /-\d\d\s?$/
const unit = /^\p{Script=Han}/u
/** Investment terms that the browser's dictionary would split. */
const terms = new Set(
  '买入 卖出 上传 跳转 联接 纯债 大盘 中盘 港股 美股 A股 定投 再投 持仓 清仓 超配 市值 估值 年化 币种 到账 入账 补录 录入 补全 锚点 还款 房贷 保费 缴费 点击 拖动 勾选 置顶 截图 页面 供参考 交易日 交易日后 手动 收益率 计入 场外 除息 除息日'.split(
    ' ',
  ),
)

/**
 * Splits a text into words with their punctuation, between which a line may break. In old browsers, returns the whole
 * text.
 */
export function wordsOf(text: string): string[] {
  const words: string[] = []
  for (const { segment, index } of segmenter?.segment(text) ?? [{ segment: text, index: 0 }]) {
    // The letter at the end of a fund's name is its share class: keep it with the word before.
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
