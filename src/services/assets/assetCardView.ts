import type { ProfitStatus } from '@/records/assets'
import { readFigure } from '@/records/numbers'
import { getAssetDisplayCurrency, getOriginalCurrency } from '@/services/assets/holdingMoney'
import { getAssetUnit } from '@/services/assets/holdingUnits'
import { getCurrencySymbol } from '@/utils/currency'
import { formatSignedPercent, signClass, type SignClass } from '@/utils/figures'
import {
  formatAmount,
  formatGroupedPrice,
  formatHoldingDays,
  formatMonthDay,
  formatPrice,
  formatSignedMoney,
  parseServerDate,
} from '@/utils/format'
import type { AssetCardItem } from './assetCard'
import { formatYield7d, formatYieldPer10k, isMoneyMarketFund } from './moneyMarketFund'

/** What the card of one holding says; the card itself only draws and masks it. */

export interface CardPreferences {
  /** Which profit rows show: those with a value, all, or none. */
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
  /** A money text: masked while amounts are hidden. */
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
  /** Shown after the figure, such as the day of a price. */
  note?: string
  /** A tap asks for the latest price. */
  refreshes?: boolean
  /** The figure waits for a calibration, which a tap leads to. */
  calibrates?: boolean
}

const isSet = (value: unknown) => value !== null && value !== undefined && value !== ''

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
  const day = anchorDate ? (/(\d{2}-\d{2})$/.exec(anchorDate.slice(0, 10))?.[1] ?? anchorDate) : ''
  return { text: status === 'calibrated' && day ? `${text}(${day})` : text, className }
}

const monthDay = (date: string | null | undefined) => {
  const [day = ''] = String(date ?? '').split(/[ T]/)
  const parts = day.split('-')
  return parts.length === 3 ? `${parts[1]}-${parts[2]}` : day
}

const isForeign = (item: AssetCardItem) => !item.is_hk_connect && getOriginalCurrency(item) !== 'CNY'
const hasInterestRate = (item: AssetCardItem) => Boolean(item.interest_enabled) && isSet(item.annual_rate)
const annualRateText = (item: AssetCardItem) => `${(Number(item.annual_rate) * 100).toFixed(2)}%`
const signedRate = (rate: unknown) => formatSignedPercent(rate) || '--'

/** Nothing is held any more; text that is no number never counts as empty. */
export function isEmptyHolding(item: AssetCardItem): boolean {
  if (!item.isCustom && isSet(item.quantity) && Number(item.quantity) === 0) return true
  const own = item.original_amount
  const usesOwn = item.isCustom && getOriginalCurrency(item) !== 'CNY' && isSet(own)
  const worth = usesOwn ? Number(own) : Number(String(item.value).replaceAll(',', ''))
  return worth <= 0
}

/** An amount in the holding's own currency where there is one, else in CNY: each behind its own symbol. */
function ownMoney(item: AssetCardItem, own: number | null | undefined, cny: number | null | undefined) {
  const takesOwn = isForeign(item) && isSet(own)
  const value = takesOwn ? own : cny
  return {
    value,
    text: formatSignedMoney(value, getCurrencySymbol(takesOwn ? getOriginalCurrency(item) : 'CNY')),
    tone: signClass(value),
  }
}

export function marketValueText(item: AssetCardItem): string {
  const inCny = `¥${item.valueStr || '0.00'}`
  if (!isForeign(item)) return inCny
  const symbol = getCurrencySymbol(item.originalCurrency)
  if (isSet(item.original_amount)) return symbol + formatAmount(item.original_amount)
  const [amount, rate] = [Number(item.amount), Number(item.exchangeRate)]
  return amount && rate ? symbol + formatAmount(amount / rate) : inCny
}

/** The same worth in the currency that the user reads totals in; empty when that is the one shown. */
export function displayValueText(item: AssetCardItem): string {
  const currency = item.displayCurrency || 'CNY'
  const own = getAssetDisplayCurrency(item)
  if (currency === own) return ''
  if (isSet(item.displayAmount)) return `≈ ${getCurrencySymbol(currency)}${formatAmount(item.displayAmount)}`
  return own === 'CNY' ? '' : `≈ ¥${item.valueStr}`
}

export function priceText(item: AssetCardItem): string {
  if (isSet(item.originalPrice))
    return getCurrencySymbol(item.originalCurrency) + formatPrice(item.originalPrice)
  const [price, rate] = [Number(item.price), Number(item.exchangeRate)]
  if (price && rate) {
    const cut = Math.trunc((price / rate) * 10_000) / 10_000
    return getCurrencySymbol(item.originalCurrency) + formatPrice(cut)
  }
  return item.priceStr || '0.00'
}

const isUsableCost = (item: AssetCardItem) =>
  (item.costPriceStatus === 'calibrated' || item.costPriceStatus === 'estimated') &&
  isSet(item.originalCostPrice)
const isRecomputing = (item: AssetCardItem) => ['pending', 'running'].includes(item.costPriceStatus ?? '')

function costDetail(item: AssetCardItem): DetailItem {
  if (isRecomputing(item)) return { label: '成本价', text: '计算中' }
  if (!isUsableCost(item)) return { label: '成本价', text: '去校准', calibrates: true }
  const text = getCurrencySymbol(item.originalCurrency) + formatGroupedPrice(item.originalCostPrice)
  return { label: '成本价', text, masked: true }
}

export function detailItems(item: AssetCardItem): DetailItem[] {
  const share: DetailItem = { label: '占比', text: item.ratioStr || '0.0%' }
  const quantity: DetailItem = {
    label: item.isCustom ? '份额' : getAssetUnit(item.type, item.unit).name,
    text: item.quantityStr,
    masked: true,
  }
  if (item.isCustom) {
    return [
      ...(Number(item.quantity) > 0 ? [quantity] : []),
      ...(item.custom_maturity_date ? [{ label: '到期', text: item.custom_maturity_date }] : []),
      ...(hasInterestRate(item) ? [{ label: '年利率', text: annualRateText(item) }] : []),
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
  const price = { label: '最新价', text: priceText(item), note: item.priceDate, masked: true, refreshes }
  return [quantity, costDetail(item), ...(item.priceStr ? [price] : []), share]
}

/** Today's profit, or a deposit's interest. */
export function dailyRow(item: AssetCardItem, preferences: CardPreferences): ProfitRow | undefined {
  if (!showsRow(item, preferences, item.holdingPnl) || (item.isCustom && !item.interest_enabled))
    return undefined
  const { text, tone } = ownMoney(item, item.holdingPnlOriginal, item.holdingPnl)
  const hasRate = !item.isCustom && !isMoneyMarketFund(item) && isSet(item.holdingPnlRate)
  return {
    key: 'daily',
    label: item.isCustom ? '存款利息' : '每日收益',
    text,
    tone,
    rate: hasRate ? { text: signedRate(item.holdingPnlRate), tone } : undefined,
  }
}

function showsRow(item: AssetCardItem, { profitDisplayDensity }: CardPreferences, value: unknown): boolean {
  if (isEmptyHolding(item) || profitDisplayDensity === 'minimal') return false
  return profitDisplayDensity === 'full' || isSet(value)
}

function interestRow(item: AssetCardItem, preferences: CardPreferences): ProfitRow | undefined {
  const interest = item.cumulativeInterestOriginal
  if (!item.isCustom || !item.interest_enabled || !showsRow(item, preferences, interest)) return undefined
  const text = formatSignedMoney(interest, getCurrencySymbol(getOriginalCurrency(item)))
  return { key: 'interest', label: '累计利息', text, tone: signClass(interest) }
}

function positionMoney(item: AssetCardItem): { text: string; tone: SignClass } {
  const currency = item.positionCurrency || getOriginalCurrency(item)
  const takesOwn = (currency !== 'CNY' && isSet(item.positionPnl)) || !isSet(item.positionPnlCny)
  const value = takesOwn ? item.positionPnl : item.positionPnlCny
  return {
    text: formatSignedMoney(value, getCurrencySymbol(takesOwn ? currency : 'CNY')),
    tone: signClass(value),
  }
}

const rateOf = (rate: unknown) =>
  isSet(rate) ? { text: signedRate(rate), tone: signClass(rate) } : undefined

export function positionRow(item: AssetCardItem, preferences: CardPreferences): ProfitRow | undefined {
  const row = { key: 'position', label: '持仓收益' } as const
  if (item.isCustom) {
    const profit = item.manualHoldingPnlOriginal
    if (!isSet(profit)) return undefined
    return {
      ...row,
      text: formatSignedMoney(profit, getCurrencySymbol(getOriginalCurrency(item))),
      tone: signClass(profit),
      rate: rateOf(item.positionPnlRate),
      date: formatMonthDay(parseServerDate(item.manualPnlUpdatedAt)) || undefined,
    }
  }
  const isFull = preferences.profitDisplayDensity === 'full'
  const isShown = item.enableCostPnl !== false && item.hasCost
  if (isMoneyMarketFund(item) || !showsRow(item, preferences, isShown || null)) return undefined
  const status = item.costPriceStatus
  return {
    ...row,
    ...(item.hasCost
      ? positionMoney(item)
      : { text: isFull ? '未维护成本' : '--', tone: 'neutral' as const }),
    rate: rateOf(item.positionPnlRate),
    // A calibrated cost speaks through its rate.
    status:
      status && status !== 'estimated' && !(status === 'calibrated' && isSet(item.positionPnlRate))
        ? statusTag(status, item.costPriceLastAnchorDate)
        : undefined,
  }
}

/** Profit on what was paid in; a holding that earned its price back has no rate any more. */
function cumulativeRate(item: AssetCardItem): { text: string; tone: SignClass } | undefined {
  if (!['calibrated', 'estimated'].includes(item.cumulativePnlStatus ?? '')) return undefined
  const takesOwn = isForeign(item) && isSet(item.cumulativePnlOriginal)
  const profit = readFigure(takesOwn ? item.cumulativePnlOriginal : item.cumulativePnl)
  const worth = readFigure(takesOwn ? item.original_amount : item.amount)
  if (profit === undefined || worth === undefined) return undefined
  const principal = worth - profit
  if (principal <= 0) return { text: '已回本', tone: 'neutral' }
  const rate = (profit / principal) * 100
  return { text: signedRate(rate), tone: signClass(rate) }
}

export function cumulativeRow(item: AssetCardItem, preferences: CardPreferences): ProfitRow | undefined {
  const row = { key: 'cumulative', label: '累计收益' } as const
  const { profitDisplayDensity } = preferences
  const money = ownMoney(item, item.cumulativePnlOriginal, item.cumulativePnl)
  if (item.isCustom) {
    const profit = item.cumulativePnlOriginal
    if (!isSet(profit)) return undefined
    return {
      ...row,
      text: money.text,
      tone: signClass(profit),
      date: formatMonthDay(parseServerDate(item.manualPnlUpdatedAt)) || '-',
    }
  }
  const status = item.cumulativePnlStatus
  const isFull = profitDisplayDensity === 'full'
  const isKnown = item.enableCumulativePnl !== false && Boolean(status) && isSet(item.cumulativePnl)
  if (isMoneyMarketFund(item) || profitDisplayDensity === 'minimal' || !(isKnown || isFull)) return undefined
  return {
    ...row,
    text: status ? money.text : isFull ? '未校准' : '--',
    tone: status ? money.tone : 'neutral',
    rate: cumulativeRate(item),
    status:
      status && status !== 'estimated' ? statusTag(status, item.cumulativePnlLastAnchorDate) : undefined,
  }
}

export function profitRows(item: AssetCardItem, preferences: CardPreferences): ProfitRow[] {
  return [dailyRow, interestRow, positionRow, cumulativeRow]
    .map((rowOf) => rowOf(item, preferences))
    .filter((row) => row !== undefined)
}

export function xirrText(
  item: AssetCardItem,
  { profitDisplayDensity, showXirrUnavailable }: CardPreferences,
): { text: string; tone: SignClass } | undefined {
  const hasValue = isSet(item.xirr)
  if (profitDisplayDensity === 'minimal' || isMoneyMarketFund(item)) return undefined
  if (isEmptyHolding(item) && !hasValue) return undefined
  const isShown = item.xirr_enabled === true && (hasValue || showXirrUnavailable)
  if (profitDisplayDensity !== 'full' && !isShown) return undefined
  if (hasValue) return { text: signedRate(item.xirr), tone: signClass(item.xirr) }
  return { text: item.xirr_enabled ? '暂不可算' : '--', tone: 'neutral' }
}

/** Profits of the day that the title names; listed holdings always have the section. */
export function profitSection(item: AssetCardItem, preferences: CardPreferences) {
  const rows = profitRows(item, preferences)
  const isListed = !item.isCustom && !isMoneyMarketFund(item)
  if (!isListed && rows.length === 0) return undefined
  const day = monthDay(item.effectiveDate)
  return {
    title: `收益信息${day ? `（${day}）` : ''}`,
    xirr: xirrText(item, preferences),
    canBreakDown: isListed,
    rows,
  }
}

export type Guide = { kind: 'calibrate' | 'enable'; text: string }

/** The one line of profits on a compact card. */
export function profitStrip(item: AssetCardItem, preferences: CardPreferences) {
  const daily = showsRow(item, preferences, item.holdingPnl)
    ? {
        ...ownMoney(item, item.holdingPnlOriginal, item.holdingPnl),
        label: item.isCustom ? '利息' : '每日',
        note: dailyNote(item),
      }
    : undefined
  const position = positionStrip(item)
  return daily || position ? { daily, position } : undefined
}

function dailyNote(item: AssetCardItem): string {
  if (item.isCustom) return hasInterestRate(item) ? `· 年利率 ${annualRateText(item)}` : ''
  return !isMoneyMarketFund(item) && isSet(item.holdingPnlRate) ? `(${signedRate(item.holdingPnlRate)})` : ''
}

interface PositionStrip {
  text?: string
  tone?: SignClass
  note?: string
  status?: StatusTag
  guide?: Guide
}

function positionStrip(item: AssetCardItem): PositionStrip | undefined {
  const note = isSet(item.positionPnlRate) ? `(${signedRate(item.positionPnlRate)})` : ''
  if (item.isCustom) {
    const profit = item.manualHoldingPnlOriginal
    if (!isSet(profit)) return undefined
    const symbol = getCurrencySymbol(getOriginalCurrency(item))
    return { text: formatSignedMoney(profit, symbol), tone: signClass(profit), note }
  }
  if (isMoneyMarketFund(item) || isEmptyHolding(item)) return undefined
  const status = item.costPriceStatus ?? ''
  if (['pending', 'running', 'failed'].includes(status)) return { status: statusTag(status) }
  if (!isUsableCost(item)) return { guide: { kind: 'calibrate', text: '去校准' } }
  if (item.enableCostPnl === false) return { guide: { kind: 'enable', text: '去开启' } }
  return item.hasCost ? { ...positionMoney(item), note } : undefined
}

export function planBadge(item: AssetCardItem): string {
  const states = (item.recurring_plans ?? []).map((plan) => plan.status)
  if (states.includes('active')) return '定投中'
  return states.includes('paused') ? '定投暂停' : ''
}

/** What stands beside the code. */
export function codeFacts(item: AssetCardItem, isCompact: boolean): string[] {
  const days = isCompact ? '' : formatHoldingDays(item.holding_days)
  const facts = days ? [`持有 ${days}`] : []
  if (isCompact && item.isCustom && item.custom_maturity_date) facts.push(`到期 ${item.custom_maturity_date}`)
  if (isCompact || item.isCustom) facts.push(`占比 ${item.ratioStr || '0.0%'}`)
  return facts
}

export function clearedFacts(item: AssetCardItem, preferences: CardPreferences) {
  const days = formatHoldingDays(item.clearedHoldingDays)
  return {
    cumulative: ownMoney(item, item.cumulativePnlOriginal, item.cumulativePnl),
    history: [item.clearedDate ? `${item.clearedDate} 清仓` : '无交易记录', days && `持有 ${days}`]
      .filter(Boolean)
      .join(' · '),
    xirr: isSet(item.xirr) ? xirrText(item, preferences) : undefined,
    price: item.priceStr ? { text: priceText(item), note: item.priceDate } : undefined,
  }
}

const shownTags = 3

export function cardTags(item: AssetCardItem, { showSystemTagsOnCard }: CardPreferences) {
  const own = showSystemTagsOnCard ? item.tagsDetail.filter((tag) => !tag.is_system) : []
  return { tags: own.slice(0, shownTags), more: Math.max(0, own.length - shownTags) }
}
