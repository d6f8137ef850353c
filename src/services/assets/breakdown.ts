import type { FlowAnalysis } from '@/api/assetHistory'
import { readFigure, round } from '@/api/numbers'
import { currencyNames, getCurrencySymbol } from '@/utils/currency'
import { isGiven, signClass, type SignClass } from '@/utils/figures'
import { formatAmount, formatGroupedPrice, formatPrice, formatSignedMoney } from '@/utils/format'
import { formatQuantity } from './holdingUnits'

/** The texts for the breakdown of an asset's profit. All figures come from the backend. */

type Figure = number | string | null | undefined
const orDashes = (format: (value: number | string) => string) => (value: Figure) =>
  isGiven(value) ? format(value) : '--'

export const amountText = orDashes((value) => formatAmount(value))
export const priceText = orDashes(formatPrice)
export const unitCostText = orDashes(formatGroupedPrice)
export const signedText = (value: Figure, symbol = '') => formatSignedMoney(readFigure(value), symbol)
export const quantityText = (value: Figure, type?: string | null) =>
  isGiven(value) ? formatQuantity(value, { type }) : '--'

/** Formats a fraction, e.g. "+12.34%" for 0.1234. */
export function percentText(value: Figure): string {
  const number = readFigure(value)
  if (number === undefined) return '--'
  return `${number > 0 ? '+' : ''}${(number * 100).toFixed(2).replace('-0.00', '0.00')}%`
}

export const bookCurrency = (analysis: FlowAnalysis) => analysis.asset.book_currency || 'CNY'
export const quoteCurrency = (analysis: FlowAnalysis) =>
  analysis.asset.quote_currency || bookCurrency(analysis)
export const bookSymbol = (analysis: FlowAnalysis) => getCurrencySymbol(bookCurrency(analysis))
export const currencyName = (code: string) => (currencyNames as Record<string, string>)[code] ?? code

/** The difference of the rounded values, so that it matches what is shown. */
export function diffRounded(one: Figure, other: Figure, decimals = 2): number | null {
  const first = readFigure(one)
  const second = readFigure(other)
  if (first === undefined || second === undefined) return null
  return round(round(first, decimals) - round(second, decimals), decimals)
}

export interface DifferenceRow {
  label: string
  baseline: Figure
  flows: Figure
  difference: number
}

/**
 * The differences between the figures with calibrations (the user's corrections), shown in the rest of the app, and
 * those from transactions alone.
 */
export function differencesOf({ before_drop: before, after_drop: after }: FlowAnalysis) {
  return {
    position: diffRounded(before?.position_pnl, after?.position_pnl),
    cumulative: diffRounded(before?.cumulative_pnl, after?.cumulative_pnl),
  }
}

export function differenceRows(analysis: FlowAnalysis): DifferenceRow[] {
  const { available, has_anchor, before_drop: before, after_drop: after } = analysis
  if (!available || !has_anchor || !before || !after) return []
  const { position, cumulative } = differencesOf(analysis)
  const row = (label: string, key: 'position_pnl' | 'cumulative_pnl', difference: number | null) =>
    difference ? [{ label, baseline: before[key], flows: after[key], difference }] : []
  return [...row('持仓收益', 'position_pnl', position), ...row('累计收益', 'cumulative_pnl', cumulative)]
}

export interface DropRow {
  label: string
  before: string
  after: string
  tone?: SignClass
  changed: boolean
  delta: string
}

/** How deleting the calibrations changes each figure. */
export function dropPreview(analysis: FlowAnalysis): DropRow[] {
  const { before_drop: before, after_drop: after, asset } = analysis
  const symbol = bookSymbol(analysis)
  const quantity = (value: Figure) => quantityText(value, asset.type)
  const signed = (value: Figure) => signedText(value)
  const bySign = (format: (value: number) => string) => (value: number) =>
    (value > 0 ? '+' : '-') + format(Math.abs(value))
  const inMoney = (value: number) => signedText(value, symbol)

  function row(
    label: string,
    key: 'quantity' | 'market_value' | 'cost_price' | 'position_pnl' | 'cumulative_pnl',
    format: (value: Figure) => string,
    change: (value: number) => string,
    decimals = 2,
  ): DropRow {
    const from = before?.[key]
    const to = after?.[key]
    const difference = diffRounded(to, from, decimals)
    // A figure that becomes available or unavailable also counts as a change.
    const appears = (readFigure(from) === undefined) !== (readFigure(to) === undefined)
    const words = appears ? (readFigure(to) === undefined ? '不再可算' : '变为可算') : '--'
    return {
      label,
      before: format(from),
      after: format(to),
      tone: key.endsWith('pnl') ? signClass(to) : undefined,
      changed: appears || Boolean(difference),
      delta: difference === null ? words : difference ? change(difference) : '无变化',
    }
  }
  return [
    row('持仓数量', 'quantity', quantity, bySign(quantity), 4),
    row('持仓市值', 'market_value', amountText, inMoney),
    row('单位成本', 'cost_price', unitCostText, bySign(unitCostText), 4),
    row('持仓收益', 'position_pnl', signed, inMoney),
    row('累计收益', 'cumulative_pnl', signed, inMoney),
  ]
}

export interface RateShown {
  text: string
  tone?: SignClass
  /** The investment has been paid back completely, so there is no basis for a rate. */
  returned?: boolean
}

/** Without any remaining investment there is no rate: the loss of a closed position isn't −100 %. */
export function cumulativeRate({ conclusion, composition }: FlowAnalysis): RateShown {
  const invested = readFigure(conclusion?.net_invested)
  const returned = invested !== undefined && invested <= 0
  const rate = conclusion?.cumulative_pnl_rate
  const isHeld = readFigure(composition?.shares?.held) !== 0
  if (isGiven(rate) && isHeld) return { text: percentText(rate), tone: signClass(rate), returned }
  return returned ? { text: '已回本', returned } : { text: '--' }
}

export const rateCases = [
  { key: 'loss', label: '小于 0', text: '亏掉一部分没收回的本金' },
  { key: 'under', label: '0 ~ 100%', text: '赚的钱还没超过没收回的本金' },
  { key: 'equal', label: '等于 100%', text: '赚的钱刚好等于没收回的本金' },
  { key: 'over', label: '大于 100%', text: '赚的钱已经超过没收回的本金' },
] as const

export function rateCase(rate: Figure): (typeof rateCases)[number]['key'] | undefined {
  const number = readFigure(rate)
  if (number === undefined) return undefined
  const shown = round(number, 4)
  if (shown < 0) return 'loss'
  return shown < 1 ? 'under' : shown === 1 ? 'equal' : 'over'
}

/** Selects the text for a gain, a loss or neither. `profit` is the figure beside the text, dividends included. */
export function verdict(profit: Figure, [gain, loss, even]: [string, string, string]) {
  const number = readFigure(profit)
  if (number === undefined) return { text: '暂无法比较', tone: undefined }
  const tone = signClass(round(number, 2))
  return { text: tone === 'up' ? gain : tone === 'down' ? loss : even, tone }
}

export function annualNote({ efficiency, composition }: FlowAnalysis): string {
  switch (efficiency?.annualized_unavailable_reason) {
    case 'holding_less_than_one_year':
      return (readFigure(composition?.shares?.held) ?? 0) > 0
        ? '持有满 1 年后显示'
        : '持有不足 1 年，年化不适用'
    case 'insufficient_cashflows':
      return '现金流不足，暂不可算'
    case 'no_market_value':
      return '缺少最新市值，暂不可算'
    default:
      return '暂不可算'
  }
}

export function holdingRate(method: NonNullable<FlowAnalysis['cost_methods']>['average_buy']) {
  if (isGiven(method?.rate)) return { text: percentText(method.rate), tone: signClass(method.rate) }
  const basis = readFigure(method?.cost_basis)
  const text = basis === undefined || basis > 0 ? '--' : basis < 0 ? '成本已为负' : '成本为 0'
  return { text, tone: 'neutral' as const }
}

export const countText = (count: Figure) => (readFigure(count) === undefined ? '' : `${readFigure(count)} 笔`)

const switchNames: Record<string, string> = { cost: '持仓收益', cum: '累计收益', xirr: '年化收益率' }

export const switchRows = ({ profit_switches: switches }: FlowAnalysis) =>
  (switches ?? []).map(({ key, enabled, ready, unavailable_reason: reason }) => ({
    label: switchNames[key] ?? key,
    opens: !enabled && ready,
    state: enabled ? '已开启' : ready ? '将开启' : `暂不可开${reason ? ` · ${reason}` : ''}`,
  }))

export type BlockedAction = 'asset' | 'transactions' | undefined

export function blockedBy(reason: string | null | undefined): { title: string; action: BlockedAction } {
  if (reason === 'price_missing') return { title: '缺少最新价格', action: undefined }
  const unsupported: Record<string, BlockedAction> = {
    unsupported_custom_asset: undefined,
    unsupported_money_fund: 'asset',
    unsupported_adjustment: 'transactions',
    unsupported_legacy_initial: 'transactions',
  }
  if (reason && reason in unsupported) return { title: '暂不支持该资产', action: unsupported[reason] }
  return { title: '交易记录不完整', action: 'transactions' }
}
