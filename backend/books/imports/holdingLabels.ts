import type { Word } from '../../pictures/words'

/**
 * The labels of a holding's figures in Chinese and English. Some traditional characters are missing, as the text
 * recognition doesn't know them.
 */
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
export type Label = keyof typeof labels
export type Fact = Exclude<Label, 'other' | 'name'>

/** Splits labels such as "市值/盈亏", which stand above two figures. */
function labelsIn(text: string): Label[] {
  if (/[\u4e00-\u9fa5)] [\u4e00-\u9fa5]/.test(text)) return []
  const parts = text
    .replace(/\b(p\/l|(gain|profit)\/loss)\b/gi, 'p&l')
    // The day of a figure, e.g. "昨日收益 12-22".
    .replace(/(?<=[\u4e00-\u9fa5]) ?(20\d\d-)?\d\d-\d\d$/, '')
    // Small icons beside a label are recognised as letters.
    .replace(/\([^)]{1,12}\)|[:*↑↓▼▲]|(?<=[\u4e00-\u9fa5])[A-Za-z①-⑩]$/g, '')
    .split(/[/|]/)
    .map((part) => part.trim())
  const foundLabels = parts.map((part) =>
    (Object.keys(labels) as Label[]).find(
      (label) => part.length <= (/^[a-z]/i.test(part) ? 20 : 8) && labels[label].test(part),
    ),
  )
  // Next to a known label, an unknown word is a label, too.
  const hasKnownLabel =
    foundLabels.some((label) => label && label !== 'other') && parts.every((part) => part.length <= 8)
  return hasKnownLabel || foundLabels.every((label) => label !== undefined)
    ? foundLabels.map((label) => label ?? 'other')
    : []
}
export const labelsOf = ({ text, figure }: Word): Label[] => (figure ? [] : labelsIn(text))
export const isLabel = (text: string) => labelsIn(text).length > 0

export const figureLabels = (word: Word) =>
  labelsOf(word).filter((label): label is Exclude<Label, 'name'> => label !== 'name')
