import type { Asset, ProfitStatus } from '@/api/assets'
import { readFigure, round } from '@/api/numbers'
import { getAssetDisplayCurrency, getOriginalCurrency } from '@/services/assets/holdingMoney'
import { getAssetUnit, getQuantityDecimals } from '@/services/assets/holdingUnits'
import { getCurrencySymbol } from '@/utils/currency'
import { formatSignedPercent, isGiven, signClass, type SignClass } from '@/utils/figures'
import {
  formatAmount,
  formatDateTag,
  formatGroupedPrice,
  formatHoldingDays,
  formatMonthDay,
  formatPrice,
  formatSignedMoney,
  formatTrimmedNumber,
  formatYearlyRate,
  getTodayString,
  monthDayOf,
  serverDay,
} from '@/utils/format'
import { formatYield7d, formatYieldPer10k, isMoneyMarketFund } from './moneyMarketFund'

/** The texts of a holding's card. The component only draws and masks them. */

export interface CardPreferences {
  /** Which profit rows are shown: those with a value, all, or none. */
  profitDisplayDensity: 'smart' | 'full' | 'minimal'
  showSystemTagsOnCard: boolean
  showXirrUnavailable: boolean
}

export interface StatusTag {
  text: string
  className: string
}

export interface ProfitRow {
  key: 'daily' | 'interest' | 'position' | 'cumulative'
  label: string
  /** An amount, masked if the user hides amounts. */
  text: string
  tone: SignClass
  rate?: { text: string; tone: SignClass }
  date?: string
  status?: StatusTag
}

export interface DetailItem {
  label: string
  text: string
  masked?: boolean
  /** Shown after the figure, e.g. the date of a price. */
  note?: string
  /** Shows a button that requests the latest price. */
  refreshes?: boolean
  /** The figure is missing; tapping it opens the profit settings. */
  calibrates?: boolean
}

const statusTexts: Record<string, [text: string, className: string]> = {
  calibrated: ['已校准', 'calibrated'],
  estimated: ['估算值', 'estimated'],
  need_calibration: ['待校准', 'need-calibration'],
  blocked: ['待校准', 'need-calibration'],
  pending: ['待重算', 'pending'],
  running: ['重算中', 'running'],
  failed: ['重算失败', 'failed'],
  manual: ['手动录入', 'manual'],
}

export function statusTag(status: ProfitStatus | string, anchorDate?: string | null): StatusTag {
  const [text, className] = statusTexts[status] ?? [status, '']
  const day = monthDayOf(anchorDate)
  return { text: status === 'calibrated' && day ? `${text}(${day})` : text, className }
}

const isForeign = (item: Asset) => !item.is_hk_connect && getOriginalCurrency(item) !== 'CNY'
/** A deposit earns interest until it matures. */
export const earnsInterest = ({ interest_enabled, custom_maturity_date: end }: Asset) =>
  Boolean(interest_enabled) && !(end && end <= getTodayString())
const hasInterestRate = (item: Asset) => Boolean(item.interest_enabled) && isGiven(item.annual_rate)
const signedRate = (rate: unknown) => formatSignedPercent(rate) || '--'

const cnyText = (item: Asset) => `¥${formatAmount(item.amount)}`
/** A price of 0 counts as missing. */
const hasPrice = (item: Asset) => Boolean(readFigure(item.price))

/** Whether the position is closed. */
function isEmptyHolding(item: Asset): boolean {
  if (!item.is_custom && isGiven(item.quantity) && Number(item.quantity) === 0) return true
  const own = item.original_amount
  const usesOwn = item.is_custom && getOriginalCurrency(item) !== 'CNY' && isGiven(own)
  return round(readFigure(usesOwn ? own : item.amount) ?? 0, 2) <= 0
}

/** An amount in the holding's currency, or else in CNY, with its symbol. */
function ownMoney(item: Asset, own: number | null | undefined, cny: number | null | undefined) {
  const usesOwn = isForeign(item) && isGiven(own)
  const value = usesOwn ? own : cny
  return {
    value,
    text: formatSignedMoney(value, getCurrencySymbol(usesOwn ? getOriginalCurrency(item) : 'CNY')),
    tone: signClass(value),
  }
}

export function marketValueText(item: Asset): string {
  if (!isForeign(item)) return cnyText(item)
  const symbol = getCurrencySymbol(item.original_currency)
  if (isGiven(item.original_amount)) return symbol + formatAmount(item.original_amount)
  const amount = Number(item.amount)
  const rate = Number(item.exchange_rate)
  return amount && rate ? symbol + formatAmount(amount / rate) : cnyText(item)
}

/** The value in the user's display currency; empty if the card already shows that currency. */
export function displayValueText(item: Asset): string {
  const currency = item.display_currency || 'CNY'
  const ownCurrency = getAssetDisplayCurrency(item)
  if (currency === ownCurrency) return ''
  if (isGiven(item.display_amount))
    return `≈ ${getCurrencySymbol(currency)}${formatAmount(item.display_amount)}`
  return ownCurrency === 'CNY' ? '' : `≈ ${cnyText(item)}`
}

function priceText(item: Asset): string {
  if (isGiven(item.original_price))
    return getCurrencySymbol(item.original_currency) + formatPrice(item.original_price)
  const price = Number(item.price)
  const rate = Number(item.exchange_rate)
  if (price && rate) {
    const cut = Math.trunc((price / rate) * 10_000) / 10_000
    return getCurrencySymbol(item.original_currency) + formatPrice(cut)
  }
  return hasPrice(item) ? formatAmount(item.price, 4) : '0.00'
}

const datedPrice = (item: Asset) => ({ text: priceText(item), note: formatDateTag(item.price_date) })

const isUsableCost = (item: Asset) =>
  (item.cost_price_status === 'calibrated' || item.cost_price_status === 'estimated') &&
  isGiven(item.original_cost_price)
const isRecomputing = (item: Asset) => ['pending', 'running'].includes(item.cost_price_status ?? '')

function costDetail(item: Asset): DetailItem {
  if (isRecomputing(item)) return { label: '成本价', text: '计算中' }
  if (!isUsableCost(item)) {
    // Don't ask for the cost of a closed position.
    return isEmptyHolding(item)
      ? { label: '成本价', text: '--' }
      : { label: '成本价', text: '去校准', calibrates: true }
  }
  const text = getCurrencySymbol(item.original_currency) + formatGroupedPrice(item.original_cost_price)
  return { label: '成本价', text, masked: true }
}

export function detailItems(item: Asset): DetailItem[] {
  const share: DetailItem = { label: '组合占比', text: item.ratioStr || '0.0%' }
  const quantity: DetailItem = {
    label: item.is_custom ? '份额' : getAssetUnit(item.type, item.unit).name,
    text: formatTrimmedNumber(item.quantity ?? 0, getQuantityDecimals(item.type)),
    masked: true,
  }
  if (item.is_custom) {
    return [
      ...(Number(item.quantity) > 0 ? [quantity] : []),
      ...(item.custom_maturity_date ? [{ label: '到期', text: item.custom_maturity_date }] : []),
      ...(hasInterestRate(item) ? [{ label: '年利率', text: formatYearlyRate(item.annual_rate) }] : []),
    ]
  }
  const refreshes = Boolean(item.code)
  if (isMoneyMarketFund(item)) {
    return [
      quantity,
      { label: '万份收益', text: formatYieldPer10k(item.yield_per_10k), refreshes },
      { label: '七日年化', text: formatYield7d(item.yield_7d) },
      share,
    ]
  }
  const price = { label: '最新价', ...datedPrice(item), masked: true, refreshes }
  return [quantity, costDetail(item), ...(hasPrice(item) ? [price] : []), share]
}

/** Today's profit, or the interest of a deposit. */
export function dailyRow(item: Asset, preferences: CardPreferences): ProfitRow | undefined {
  if (!showsRow(item, preferences, item.holding_pnl) || (item.is_custom && !item.interest_enabled))
    return undefined
  const { text, tone } = ownMoney(item, item.holding_pnl_original, item.holding_pnl)
  const hasRate = !item.is_custom && !isMoneyMarketFund(item) && isGiven(item.holding_pnl_rate)
  return {
    key: 'daily',
    label: item.is_custom ? '存款利息' : '每日收益',
    text,
    tone,
    rate: hasRate ? { text: signedRate(item.holding_pnl_rate), tone } : undefined,
  }
}

function showsRow(item: Asset, { profitDisplayDensity }: CardPreferences, value: unknown): boolean {
  if (isEmptyHolding(item) || profitDisplayDensity === 'minimal') return false
  return profitDisplayDensity === 'full' || isGiven(value)
}

function interestRow(item: Asset, preferences: CardPreferences): ProfitRow | undefined {
  const interest = item.cumulative_interest_original
  if (!item.is_custom || !item.interest_enabled || !showsRow(item, preferences, interest)) return undefined
  const text = formatSignedMoney(interest, getCurrencySymbol(getOriginalCurrency(item)))
  return { key: 'interest', label: '累计利息', text, tone: signClass(interest) }
}

function positionMoney(item: Asset): { text: string; tone: SignClass } {
  const currency = item.position_currency || getOriginalCurrency(item)
  const usesOwn = (currency !== 'CNY' && isGiven(item.position_pnl)) || !isGiven(item.position_pnl_cny)
  const value = usesOwn ? item.position_pnl : item.position_pnl_cny
  return {
    text: formatSignedMoney(value, getCurrencySymbol(usesOwn ? currency : 'CNY')),
    tone: signClass(value),
  }
}

const rateOf = (rate: unknown) =>
  isGiven(rate) ? { text: signedRate(rate), tone: signClass(rate) } : undefined

export function positionRow(item: Asset, preferences: CardPreferences): ProfitRow | undefined {
  const row = { key: 'position', label: '持仓收益' } as const
  if (item.is_custom) {
    const profit = item.manual_holding_pnl_original
    if (!isGiven(profit)) return undefined
    return {
      ...row,
      text: formatSignedMoney(profit, getCurrencySymbol(getOriginalCurrency(item))),
      tone: signClass(profit),
      rate: rateOf(item.position_pnl_rate),
      date: formatMonthDay(serverDay(item.manual_pnl_updated_at)) || undefined,
    }
  }
  const isFull = preferences.profitDisplayDensity === 'full'
  const isShown = item.enable_cost_pnl !== false && item.has_cost
  if (isMoneyMarketFund(item) || !showsRow(item, preferences, isShown || null)) return undefined
  const status = item.cost_price_status
  return {
    ...row,
    ...(item.has_cost
      ? positionMoney(item)
      : { text: isFull ? '未维护成本' : '--', tone: 'neutral' as const }),
    rate: rateOf(item.position_pnl_rate),
    // If the cost is calibrated, the profit's rate is shown instead of the status.
    status:
      status && status !== 'estimated' && !(status === 'calibrated' && isGiven(item.position_pnl_rate))
        ? statusTag(status, item.cost_price_last_anchor_date)
        : undefined,
  }
}

/** The total profit relative to the amount invested; "已回本" if the investment has been paid back completely. */
function cumulativeRate(item: Asset): { text: string; tone: SignClass } | undefined {
  if (!['calibrated', 'estimated'].includes(item.cumulative_pnl_status ?? '')) return undefined
  const usesOwn = isForeign(item) && isGiven(item.cumulative_pnl_original)
  const profit = readFigure(usesOwn ? item.cumulative_pnl_original : item.cumulative_pnl)
  const value = readFigure(usesOwn ? item.original_amount : item.amount)
  if (profit === undefined || value === undefined) return undefined
  const principal = value - profit
  if (principal <= 0) return { text: '已回本', tone: 'neutral' }
  const rate = (profit / principal) * 100
  return { text: signedRate(rate), tone: signClass(rate) }
}

export function cumulativeRow(item: Asset, preferences: CardPreferences): ProfitRow | undefined {
  const row = { key: 'cumulative', label: '累计收益' } as const
  const { profitDisplayDensity } = preferences
  const money = ownMoney(item, item.cumulative_pnl_original, item.cumulative_pnl)
  if (item.is_custom) {
    const profit = item.cumulative_pnl_original
    if (!isGiven(profit)) return undefined
    return {
      ...row,
      text: money.text,
      tone: signClass(profit),
      date: formatMonthDay(serverDay(item.manual_pnl_updated_at)) || '-',
    }
  }
  const status = item.cumulative_pnl_status
  const isFull = profitDisplayDensity === 'full'
  const isKnown = item.enable_cumulative_pnl !== false && Boolean(status) && isGiven(item.cumulative_pnl)
  if (isMoneyMarketFund(item) || profitDisplayDensity === 'minimal' || !(isKnown || isFull)) return undefined
  return {
    ...row,
    text: status ? money.text : isFull ? '未校准' : '--',
    tone: status ? money.tone : 'neutral',
    rate: cumulativeRate(item),
    status:
      status && status !== 'estimated' ? statusTag(status, item.cumulative_pnl_last_anchor_date) : undefined,
  }
}

function profitRows(item: Asset, preferences: CardPreferences): ProfitRow[] {
  return [dailyRow, interestRow, positionRow, cumulativeRow]
    .map((rowOf) => rowOf(item, preferences))
    .filter((row) => row !== undefined)
}

export function xirrText(
  item: Asset,
  { profitDisplayDensity, showXirrUnavailable }: CardPreferences,
): { text: string; tone: SignClass; isIncalculable?: boolean } | undefined {
  const hasValue = isGiven(item.xirr)
  if (profitDisplayDensity === 'minimal' || isMoneyMarketFund(item)) return undefined
  if (isEmptyHolding(item) && !hasValue) return undefined
  const isShown = item.xirr_enabled === true && (hasValue || showXirrUnavailable)
  if (profitDisplayDensity !== 'full' && !isShown) return undefined
  if (hasValue) return { text: signedRate(item.xirr), tone: signClass(item.xirr) }
  if (item.xirr_enabled) return { text: '暂不可算', tone: 'neutral', isIncalculable: true }
  return { text: '--', tone: 'neutral' }
}

/** The profit rows, with their date in the title. Undefined if a custom asset or money-market fund has none. */
export function profitSection(item: Asset, preferences: CardPreferences) {
  const rows = profitRows(item, preferences)
  const isListed = !item.is_custom && !isMoneyMarketFund(item)
  if (!isListed && rows.length === 0) return undefined
  const day = monthDayOf(item.effective_date)
  return {
    title: `收益信息${day ? `（${day}）` : ''}`,
    xirr: xirrText(item, preferences),
    canBreakDown: isListed,
    rows,
  }
}

export type Guide = { kind: 'calibrate' | 'enable'; text: string }

/** The single line with profits on a compact card. */
export function profitStrip(item: Asset, preferences: CardPreferences) {
  const daily = showsRow(item, preferences, item.holding_pnl)
    ? {
        ...ownMoney(item, item.holding_pnl_original, item.holding_pnl),
        label: item.is_custom ? '利息' : '每日',
        note: dailyNote(item),
      }
    : undefined
  const position = positionStrip(item)
  return daily || position ? { daily, position } : undefined
}

function dailyNote(item: Asset): string {
  if (item.is_custom) return hasInterestRate(item) ? `· 年利率 ${formatYearlyRate(item.annual_rate)}` : ''
  return !isMoneyMarketFund(item) && isGiven(item.holding_pnl_rate)
    ? `(${signedRate(item.holding_pnl_rate)})`
    : ''
}

interface PositionStrip {
  text?: string
  tone?: SignClass
  note?: string
  status?: StatusTag
  guide?: Guide
}

function positionStrip(item: Asset): PositionStrip | undefined {
  const note = isGiven(item.position_pnl_rate) ? `(${signedRate(item.position_pnl_rate)})` : ''
  if (item.is_custom) {
    const profit = item.manual_holding_pnl_original
    if (!isGiven(profit)) return undefined
    const symbol = getCurrencySymbol(getOriginalCurrency(item))
    return { text: formatSignedMoney(profit, symbol), tone: signClass(profit), note }
  }
  if (isMoneyMarketFund(item) || isEmptyHolding(item)) return undefined
  const status = item.cost_price_status ?? ''
  if (['pending', 'running', 'failed'].includes(status)) return { status: statusTag(status) }
  if (!isUsableCost(item)) return { guide: { kind: 'calibrate', text: '去校准' } }
  if (item.enable_cost_pnl === false) return { guide: { kind: 'enable', text: '去开启' } }
  return item.has_cost ? { ...positionMoney(item), note } : undefined
}

export function planBadge(item: Asset): string {
  const states = (item.recurring_plans ?? []).map((plan) => plan.status)
  if (states.includes('active')) return '定投中'
  return states.includes('paused') ? '定投暂停' : ''
}

/** The texts beside the asset's code, e.g. "组合占比 12.5%". */
export function codeFacts(item: Asset, isCompact: boolean): string[] {
  const days = isCompact ? '' : formatHoldingDays(item.holding_days)
  const facts = days ? [`持有 ${days}`] : []
  if (isCompact && item.is_custom && item.custom_maturity_date)
    facts.push(`到期 ${item.custom_maturity_date}`)
  if (isCompact || item.is_custom) facts.push(`组合占比 ${item.ratioStr || '0.0%'}`)
  return facts
}

export function clearedFacts(item: Asset, preferences: CardPreferences) {
  const days = formatHoldingDays(item.cleared_holding_days)
  return {
    cumulative: ownMoney(item, item.cumulative_pnl_original, item.cumulative_pnl),
    history: [item.cleared_date ? `${item.cleared_date} 清仓` : '无交易记录', days && `持有 ${days}`]
      .filter(Boolean)
      .join(' · '),
    xirr: isGiven(item.xirr) ? xirrText(item, preferences) : undefined,
    price: hasPrice(item) ? datedPrice(item) : undefined,
  }
}

const shownTags = 3

export function cardTags(item: Asset, { showSystemTagsOnCard }: CardPreferences) {
  const userTags = showSystemTagsOnCard ? (item.tags_detail ?? []).filter((tag) => !tag.is_system) : []
  return { tags: userTags.slice(0, shownTags), more: Math.max(0, userTags.length - shownTags) }
}
