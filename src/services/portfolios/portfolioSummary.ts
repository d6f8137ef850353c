import { readFigure, shareOf, sumOfPositive } from '@/api/numbers'
import type { AssetTypeSummary, CurrencySummary, Portfolio } from '@/api/portfolios'
import { getCurrencySymbol } from '@/utils/currency'
import { dayRateText, formatSignedPercent, signClass, type SignClass } from '@/utils/figures'
import { formatAmount, formatMoney, formatShare, formatSignedMoney } from '@/utils/format'

/**
 * The texts of a portfolio's summary. The card in the list and the head of the detail page follow different rules,
 * which they pass.
 */

export type SummaryView = 'profit' | 'currency' | 'assetType'
export type ProfitDensity = 'smart' | 'full' | 'minimal'

export function readProfitDensity(value: string | null | undefined): ProfitDensity {
  return value === 'full' || value === 'minimal' ? value : 'smart'
}

export interface SummaryRules {
  /** Uses the amount in the display currency only if that isn't CNY. */
  displayOnlyWhenForeign: boolean
  /** Also masks texts that replace a missing figure. */
  masksWords: boolean
  /** The text if there is no daily profit. */
  noDailyProfit: string
  currencyViewAvailable: (portfolio: Portfolio) => boolean
  assetTypeViewAvailable: (portfolio: Portfolio) => boolean
  currencyRows: (portfolio: Portfolio) => ShareRow[]
  /** The label of the profit view, if there are several views. */
  profitLabel: string
  date: (portfolio: Portfolio) => string
}

export interface ProfitRow {
  label: string
  value: string
  /** The value is masked if the user hides amounts. */
  masked: boolean
  colour: SignClass
  /** Has the colour of the value. */
  rate?: string
  note?: string
}

export interface ShareRow {
  key: string
  label: string
  /** Masked if the user hides amounts. */
  value: string
  share: string
  count: string
}

export const tabSummary: SummaryRules = {
  displayOnlyWhenForeign: true,
  masksWords: true,
  noDailyProfit: '--',
  currencyViewAvailable: (portfolio) => {
    const items = portfolio.currency_summaries ?? []
    return items.some((item) => item.currency) && items.filter(holdsSomething).length !== 1
  },
  assetTypeViewAvailable: (portfolio) => portfolio.has_mixed_assets === true,
  currencyRows: (portfolio) => {
    const items = withCurrency(portfolio).sort((a, b) => (b.amount ?? 0) - (a.amount ?? 0))
    return currencyRows(items)
  },
  profitLabel: '收益信息',
  date: (portfolio) => {
    const parts = (dateOf(portfolio).split(' ')[0] ?? '').split('-')
    return parts.length === 3 ? `${parts[1]}-${parts[2]}` : ''
  },
}

export const detailSummary: SummaryRules = {
  displayOnlyWhenForeign: false,
  masksWords: false,
  noDailyProfit: '',
  currencyViewAvailable: (portfolio) => {
    const isForeign = (item: CurrencySummary) => Boolean(item.currency) && item.currency !== 'CNY'
    const items = portfolio.currency_summaries ?? []
    const held = items.filter(holdsSomething)
    const isAllInOne = (portfolio.total_amount ?? 0) > 0 && held.length === 1 && held.every(isForeign)
    return items.some(isForeign) && !isAllInOne
  },
  assetTypeViewAvailable: (portfolio) =>
    portfolio.has_mixed_assets === true && portfolio.asset_type_summaries != null,
  currencyRows: (portfolio) => currencyRows(withCurrency(portfolio), portfolio.total_amount),
  profitLabel: '组合收益',
  date: (portfolio) => dateOf(portfolio).slice(5),
}

export function summaryViews(
  portfolio: Portfolio,
  rules: SummaryRules,
): { value: SummaryView; label: string }[] {
  const views: { value: SummaryView; label: string }[] = [{ value: 'profit', label: rules.profitLabel }]
  if (rules.currencyViewAvailable(portfolio)) views.push({ value: 'currency', label: '币种汇总' })
  if (rules.assetTypeViewAvailable(portfolio)) views.push({ value: 'assetType', label: '资产分布' })
  return views
}

export function hasSummary(portfolio: Portfolio, rules: SummaryRules): boolean {
  return (
    portfolio.has_system_assets === true ||
    portfolio.has_deposit_interest === true ||
    hasProfitFigure(portfolio) ||
    summaryViews(portfolio, rules).length > 1
  )
}

export function profitRows(portfolio: Portfolio, density: ProfitDensity, rules: SummaryRules): ProfitRow[] {
  const rows: ProfitRow[] = []
  if (portfolio.has_deposit_interest && portfolio.deposit_interest_calculated) {
    rows.push(interestRow(portfolio, rules))
  }
  if (portfolio.has_system_assets) rows.push(dailyRow(portfolio, rules))
  else if (!hasProfitFigure(portfolio)) {
    rows.push({ label: '收益', value: '暂无可计算项', masked: false, colour: 'neutral' })
  }
  if (showsPosition(portfolio, density)) rows.push(positionRow(portfolio, rules))
  if (density === 'full' || (density === 'smart' && portfolio.cumulative_pnl != null)) {
    rows.push(cumulativeRow(portfolio, rules))
  }
  return rows
}

export function assetTypeRows(portfolio: Portfolio): ShareRow[] {
  return (portfolio.asset_type_summaries ?? []).map((item, index) => ({
    key: `${item.type ?? ''}${index}`,
    label: item.type === 'system' ? '系统资产' : '自定义资产',
    value: assetTypeAmount(item),
    share: `${item.percent ?? 0}%`,
    count: `${item.asset_count ?? 0}项资产`,
  }))
}

/** The portfolio's value in its display currency, or else in CNY. */
export function totalText(portfolio: Portfolio): string {
  return portfolio.display_total_amount == null
    ? formatMoney(portfolio.total_amount, 'CNY')
    : formatMoney(portfolio.display_total_amount, portfolio.display_currency || 'CNY')
}

/** The approximate value in a second currency; empty if there is none. */
export function secondaryTotalText(portfolio: Portfolio): string {
  const { secondary_currency: currency, secondary_total_amount: amount } = portfolio
  return currency && amount != null ? formatMoney(amount, currency) : ''
}

function hasProfitFigure(portfolio: Portfolio): boolean {
  return portfolio.position_pnl != null || portfolio.cumulative_pnl != null
}

function holdsSomething(item: CurrencySummary): boolean {
  return Boolean(item.amount) || Boolean(item.original_amount) || (item.asset_count ?? 0) > 0
}

function withCurrency(portfolio: Portfolio): CurrencySummary[] {
  return (portfolio.currency_summaries ?? []).filter((item) => item.currency)
}

function currencyRows(items: CurrencySummary[], total = 0): ShareRow[] {
  const owned = Math.max(total, sumOfPositive(items.map(({ amount }) => amount ?? 0)))
  return items.map(({ currency = '', symbol, amount, original_amount, asset_count }) => ({
    key: currency,
    label: currency,
    value: `${symbol || getCurrencySymbol(currency)}${formatAmount(original_amount)}`,
    share: `${formatShare(shareOf(amount ?? 0, owned))}%`,
    count: `${asset_count ?? 0}项资产`,
  }))
}

function assetTypeAmount(item: AssetTypeSummary): string {
  const isForeign = item.original_amount != null && item.original_currency && item.original_currency !== 'CNY'
  return isForeign
    ? formatMoney(item.original_amount, item.original_currency)
    : formatMoney(item.amount, 'CNY')
}

function dateOf(portfolio: Portfolio): string {
  return portfolio.system_effective_date || portfolio.effective_date || ''
}

interface ConvertedFields {
  cny: number | null | undefined
  displayValue: number | null | undefined
}

/** The amount to show, depending on the rules. It also determines the colour and the rate. */
function shownOf(
  { display_currency: currency }: Portfolio,
  { cny, displayValue }: ConvertedFields,
  rules: SummaryRules,
) {
  const isConverted =
    Boolean(currency) && displayValue != null && !(rules.displayOnlyWhenForeign && currency === 'CNY')
  return {
    amount: readFigure(isConverted ? displayValue : cny),
    currency: isConverted ? currency : 'CNY',
    isConverted,
  }
}

/** A formatted profit, or the text that replaces it. */
function profitValue(
  portfolio: Portfolio,
  { words, ...amounts }: ConvertedFields & { words: string },
  rules: SummaryRules,
): Pick<ProfitRow, 'value' | 'masked' | 'colour'> {
  const { amount, currency } = shownOf(portfolio, amounts, rules)
  return {
    value: amount === undefined ? words : formatSignedMoney(amount, getCurrencySymbol(currency)),
    masked: amount !== undefined || rules.masksWords,
    colour: signClass(amount),
  }
}

function interestRow(portfolio: Portfolio, rules: SummaryRules): ProfitRow {
  const { deposit_interest: cny, display_deposit_interest: displayValue } = portfolio
  const { amount, currency, isConverted } = shownOf(portfolio, { cny, displayValue }, rules)
  return {
    label: '存款利息',
    value: isConverted ? formatSignedMoney(amount, getCurrencySymbol(currency)) : formatMoney(cny, 'CNY'),
    masked: true,
    colour: signClass(amount),
    note: portfolio.deposit_interest_date || undefined,
  }
}

function dailyRow(portfolio: Portfolio, rules: SummaryRules): ProfitRow {
  const { holding_pnl: cny, display_holding_pnl: displayValue, total_count: count } = portfolio
  const { amount, isConverted } = shownOf(portfolio, { cny, displayValue }, rules)
  const total = isConverted ? portfolio.display_total_amount : portfolio.total_amount
  return {
    label: '每日收益',
    ...profitValue(portfolio, { cny, displayValue, words: rules.noDailyProfit }, rules),
    rate: dayRateText(portfolio.holding_pnl_rate, amount, total) || undefined,
    note: count ? `已更新 ${portfolio.updated_count ?? 0}/${count}` : undefined,
  }
}

function showsPosition(portfolio: Portfolio, density: ProfitDensity): boolean {
  if (density !== 'smart') return density === 'full'
  const coverage = portfolio.position_coverage
  return portfolio.position_pnl != null || ((coverage?.X ?? 0) > 0 && (coverage?.Y ?? 0) > 0)
}

function positionRow(portfolio: Portfolio, rules: SummaryRules): ProfitRow {
  const coverage = portfolio.position_coverage
  const figure = {
    cny: portfolio.position_pnl,
    displayValue: portfolio.display_position_pnl,
    words: missingCost(coverage),
  }
  return {
    label: '持仓收益',
    ...profitValue(portfolio, figure, rules),
    rate: formatSignedPercent(portfolio.position_pnl_rate) || undefined,
    note: (coverage?.Y ?? 0) > 0 ? `已覆盖 ${coverage?.X ?? 0}/${coverage?.Y}` : undefined,
  }
}

function missingCost(coverage: Portfolio['position_coverage']): string {
  if (!((coverage?.Y ?? 0) > 0)) return '暂无可计算项'
  return (coverage?.X ?? 0) > 0 ? '待计算' : '未维护成本'
}

function cumulativeRow(portfolio: Portfolio, rules: SummaryRules): ProfitRow {
  const counts = portfolio.cumulative_pnl_counts
  const covered = (counts?.calibrated ?? 0) + (counts?.estimated ?? 0)
  const total = covered + (counts?.need_calibration ?? 0)
  const figure = {
    cny: portfolio.cumulative_pnl,
    displayValue: portfolio.display_cumulative_pnl,
    words: total > 0 ? '未校准' : '暂无可计算项',
  }
  return {
    label: '累计收益',
    ...profitValue(portfolio, figure, rules),
    note: coverageNote(counts, covered, total),
  }
}

function coverageNote(
  counts: Portfolio['cumulative_pnl_counts'],
  covered: number,
  counted: number,
): string | undefined {
  const total = (counts?.total ?? 0) > 0 ? counts?.total : counted
  return total ? `已覆盖 ${covered}/${total}` : undefined
}
