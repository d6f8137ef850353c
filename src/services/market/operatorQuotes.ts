import { marketStatusTexts, type DailyQuoteHolding, type DailyQuotes, type MarketSession } from '@/api/market'
import { formatShortDate } from '@/utils/format'
import { isFiniteNumber } from './dailyQuotes'

/**
 * Today's quotes on the page for operators: with the gain in money, and with estimates until the official figures are
 * published.
 */

export type QuoteOrder = 'desc' | 'asc'

export const quoteViews = [
  { value: 'pct', label: '按涨跌' },
  { value: 'category', label: '按类别' },
  { value: 'amount', label: '按市值' },
] as const
export type QuoteView = (typeof quoteViews)[number]['value']

export const isValued = ({ kind }: DailyQuoteHolding) => kind !== 'none'

const quoteDirection = ({ change_pct, direction = 0 }: DailyQuoteHolding) =>
  Math.sign(change_pct ?? direction)

/**
 * Sorts gains first, then unchanged rows, then losses, or the reverse. In each group, rows without a figure come
 * last.
 */
export function compareQuoteChange(one: DailyQuoteHolding, other: DailyQuoteHolding, order: QuoteOrder) {
  const sign = order === 'asc' ? -1 : 1
  const turns = quoteDirection(other) - quoteDirection(one)
  if (turns) return turns * sign
  const firstChange = one.change_pct ?? undefined
  const secondChange = other.change_pct ?? undefined
  if (firstChange === undefined || secondChange === undefined)
    return Number(firstChange === undefined) - Number(secondChange === undefined)
  return (secondChange - firstChange) * sign
}

const typeNames: Record<string, string> = { stock: '股票', fund: '基金', gold: '黄金', bond_cb: '可转债' }
const marketNames: Record<string, string> = { a: 'A股', hk: '港股', us: '美股', hk_us: '港美股' }

export function getQuoteCategory({
  type = 'fund',
  market = '',
  is_exchange_traded: isTraded,
}: Partial<DailyQuoteHolding>): { key: string; title: string } {
  const venue = isTraded ? '场内' : '场外'
  const isOfMarket = type !== 'fund' && marketNames[market] !== undefined
  return {
    key: `${type}_${isOfMarket ? market : isTraded ? 'ex' : 'otc'}`,
    title: `${typeNames[type] ?? '其他'} · ${isOfMarket ? marketNames[market] : venue}`,
  }
}

export interface QuoteGroup {
  key: string
  title: string
  rows: DailyQuoteHolding[]
  count: string
  /** Today's total gain of the rows, in the display currency; null if unknown or not shown. */
  sum: number | null
  collapsible: boolean
  startsCollapsed: boolean
  /** The text in place of collapsed rows. */
  expandText: string
  /** Some rows have a figure and others don't, so a filter makes sense. */
  offersFilter: boolean
}

function sumOf(rows: DailyQuoteHolding[]): number | null {
  const gains = rows.flatMap(({ gain_display: gain }) => (isFiniteNumber(gain) ? [gain] : []))
  return gains.length ? gains.reduce((sum, gain) => sum + gain, 0) : null
}

const amountOf = (rows: DailyQuoteHolding[]) => rows.reduce((sum, { amount }) => sum + (amount || 0), 0)

/** The rows of a view. Equal rows keep their order. */
export function groupQuotes(
  holdings: DailyQuoteHolding[],
  { view, order, onlyValued }: { view: QuoteView; order: QuoteOrder; onlyValued: boolean },
): QuoteGroup[] {
  const byChange = (rows: DailyQuoteHolding[]) =>
    rows.sort((one, other) => compareQuoteChange(one, other, order))
  const group = (key: string, title: string, rows: DailyQuoteHolding[], more: Partial<QuoteGroup> = {}) => ({
    key,
    title,
    rows,
    count: String(rows.length),
    sum: null,
    collapsible: true,
    startsCollapsed: false,
    expandText: `展开 ${rows.length} 只`,
    offersFilter: false,
    ...more,
  })
  const valued = holdings.filter(isValued)
  const empty = holdings.filter((one) => !isValued(one))

  if (view === 'amount') {
    const isFiltered = onlyValued && valued.length > 0
    const sign = order === 'asc' ? -1 : 1
    const rows = (isFiltered ? valued : [...holdings]).sort(
      (one, other) => ((other.amount || 0) - (one.amount || 0)) * sign,
    )
    const offersFilter = valued.length > 0 && empty.length > 0
    const count = isFiltered ? `${rows.length} / ${holdings.length}` : String(rows.length)
    return [group('amount', '全部资产', rows, { count, collapsible: false, offersFilter })]
  }
  if (view === 'pct') {
    return [
      group('pct', '有涨跌', byChange(valued), { sum: sumOf(valued) }),
      group('none', '暂无预估', empty, { startsCollapsed: valued.length > 0 }),
    ].filter(({ rows }) => rows.length)
  }
  const categories = new Map<string, { title: string; members: DailyQuoteHolding[] }>()
  for (const holding of holdings) {
    const { key, title } = getQuoteCategory(holding)
    const category = categories.get(key)
    if (category) category.members.push(holding)
    else categories.set(key, { title, members: [holding] })
  }
  return [...categories]
    .map(([key, { title, members }]) => {
      const withValue = members.filter(isValued)
      const rest = members.filter((one) => !isValued(one))
      const expandText = `展开 ${members.length} 只${rest.length ? `（${withValue.length} 只有预估）` : ''}`
      return group(key, title, [...byChange(withValue), ...rest], { sum: sumOf(withValue), expandText })
    })
    .sort(
      (one, other) =>
        Number(other.rows.some(isValued)) - Number(one.rows.some(isValued)) ||
        amountOf(other.rows) - amountOf(one.rows),
    )
}

/** Describes which part of the holdings the gain includes. */
export function coverageText(holdings: DailyQuoteHolding[], summary: DailyQuotes['summary'] = {}): string {
  const isFromOtherDay = ({ gain, gain_display }: DailyQuoteHolding) =>
    isFiniteNumber(gain) && !isFiniteNumber(gain_display)
  const isCounted = (one: DailyQuoteHolding) => isValued(one) && !isFromOtherDay(one)
  const all = holdings.length
  const valued = holdings.filter(isCounted).length
  if (valued === all) return ''
  if (!valued) return `${all} 只均未算出今日涨跌`
  const { covered_amount = 0, total_amount = 0 } = summary
  const text = `${all} 只中 ${valued} 只有数`
  if (total_amount <= 0) return text
  const part = Math.min(99.9, (covered_amount / total_amount) * 100)
  return `${text} · 金额占 ${part.toFixed(1).replace('.0', '')}%`
}

/** Before the market opens, the figures are those of the last trading day. */
export function gainLabel({ market_status: status, ref_date }: DailyQuotes, hasEstimate: boolean): string {
  const isOfLastDay = status === 'pre_market' || status === 'closed'
  const label = isOfLastDay ? `${formatShortDate(ref_date)} 盈亏`.trim() : '今日盈亏'
  return label + (hasEstimate ? '（含估算）' : '')
}

const sessionText = ({ label, text }: MarketSession) => `${label} ${text}`

/** The status of the trading day, beside the gain. If there are several markets, they have a line of their own. */
export function statusText(quotes: DailyQuotes): string {
  const { market_sessions: sessions = [], market_status: status, data_time = '', holdings = [] } = quotes
  const [only] = sessions
  if (sessions.length > 1) return ''
  if (only)
    return [only.market === 'a' ? only.text : sessionText(only), only.time].filter(Boolean).join(' · ')
  if (!status || !marketStatusTexts[status]) return ''
  const isAbroad = holdings.some(
    ({ is_exchange_traded, market }) => is_exchange_traded && /^(us|hk)$/.test(market),
  )
  const isTrading = status === 'intraday' || status === 'lunch_break'
  const text = (isAbroad ? 'A股 ' : '') + marketStatusTexts[status]
  return [text, isTrading && data_time.slice(11, 16)].filter(Boolean).join(' · ')
}

/** Also adds a plus sign to 0: "+0.00%". */
export function percentText(value: number): string {
  const text = value.toFixed(2).replace('-0.00', '0.00')
  return `${text.startsWith('-') ? '' : '+'}${text}%`
}

export const operatorGuide = {
  汇总: '只包含能算出今天涨跌的资产；「暂不支持预估」的不计入，也不算进涨跌幅。场外基金为估算值，净值公布后变实际值。',
  日期: '这个数字对应的净值/行情日。QDII 的净值日可能比页面的收益归属日早 1 天。暂无预估的资产显示的是它最新一期的净值日（历史数据），不是今天的。',
  估: '这个数是估算的（例如按跟踪指数推算），不是官方数据；官方数据出来后「估」会自动消失。左边小圆点表示预估可信度：绿=高、黄=中、红=低。',
  金额: '该资产在你全部组合里的合计，按资产本位币显示（港美股用原币、港股通按人民币记账）。顶部汇总按你设置的「汇总币种」显示。',
  价格: '基金为单位净值，股票/ETF 为成交价；外币会带币种符号。暂无预估的资产显示的是最新一期已披露净值（灰色），不是今天的估值。',
  页头: '列出你实际持有的市场（A股/港股/美股）；标题的「今日」仍按 A 股收益归属日，和收益页一致。其它市场以行内数据日为准。',
}
