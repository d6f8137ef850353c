import type { CashSummary } from '@/api/cash'
import type { HomeStats } from '@/api/home'
import { readFigure, shareOf, sumOfPositive } from '@/api/numbers'
import type { CurrencySummary } from '@/api/portfolios'
import { getCurrencySymbol } from '@/utils/currency'
import { dayRateText, signClass, type SignClass } from '@/utils/figures'
import { formatAmount, formatMoney, formatShare, formatSignedMoney } from '@/utils/format'
import { wealthName, type WealthKind } from './wealthKinds'

/** The texts of the total-assets card. Amounts are masked before they are shown. */

type Figure = number | null | undefined

interface Money {
  amount: number
  currency: string
}

/** An amount in the display currency, or else in CNY, with its currency. */
function moneyOf({ displayCurrency }: HomeStats, display: Figure, cny: Figure): Money | undefined {
  const shown = readFigure(display)
  if (displayCurrency && displayCurrency !== 'CNY' && shown !== undefined) {
    return { amount: shown, currency: displayCurrency }
  }
  const amount = readFigure(cny)
  return amount === undefined ? undefined : { amount, currency: 'CNY' }
}

const plainMoney = (money: Money | undefined) => (money ? formatMoney(money.amount, money.currency) : '--')
const signedMoney = (money: Money | undefined) =>
  money ? formatSignedMoney(money.amount, getCurrencySymbol(money.currency)) : '--'

/** Amounts in lists and legends, without decimals, in the display currency. */
export function wholeMoney(stats: HomeStats, display: Figure, cny: Figure): string {
  const money = moneyOf(stats, display, cny)
  return money ? formatMoney(money.amount, money.currency, 0) : '--'
}

interface CurrencyRow {
  currency: string
  amount: string
  percent: string
  count: string
}

export interface Overview {
  label: string
  total: string
  /** The total in the holdings' currency, if all have the same foreign currency. */
  own?: Money & { text: string }
  /** Net worth or total assets, whichever isn't the main figure, and the debt ratio. Only for users with debts. */
  worthLine?: string[]
  currencies: CurrencyRow[]
  day: {
    label: string
    profit: string
    tone: SignClass
    percent: string
    progress: string
    /** Some prices of the day are missing. */
    incomplete: boolean
    /** Some holdings have no profit of the day yet: shows a button that opens the list of them. */
    hint: boolean
  }
  interest?: { label: string; amount: string; tone: SignClass; ownAmount?: string }
}

export function describeOverview(stats: HomeStats, mode: WealthKind): Overview {
  const total = moneyOf(stats, stats.displayTotalAssets, stats.totalAssets ?? 0)
  const net = moneyOf(stats, stats.displayNetWorth, stats.net_worth)
  const debtRatio = readFigure(stats.debt_ratio)
  const hasDebts = net !== undefined
  const leadsWithNet = mode === 'net' && hasDebts
  const lead = leadsWithNet ? net : total
  const otherFigure = leadsWithNet ? `总资产 ${plainMoney(total)}` : `净资产 ${plainMoney(net)}`
  const foreign = leadsWithNet || lead?.currency !== 'CNY' ? undefined : soleForeignCurrency(stats)

  return {
    label: `${wealthName(leadsWithNet ? 'net' : 'total')}${lead?.currency === 'CNY' ? ' (元)' : ''}`,
    total: plainMoney(lead),
    own: foreign && {
      text: `≈ ${formatMoney(foreign.original_amount, foreign.currency)}`,
      amount: foreign.original_amount,
      currency: foreign.currency,
    },
    // Without assets, there is a net worth but no debt ratio.
    worthLine: hasDebts
      ? [otherFigure, ...(debtRatio === undefined ? [] : [`资产负债率 ${debtRatio}%`])]
      : undefined,
    currencies: currencyRows(stats),
    day: describeDay(stats),
    interest: stats.hasDepositInterest ? describeInterest(stats) : undefined,
  }
}

function soleForeignCurrency({
  totalAssets,
  currencySummaries = [],
}: HomeStats): CurrencySummary | undefined {
  if (!totalAssets || totalAssets <= 0) return undefined
  const held = currencySummaries.filter((row) => row.amount || row.original_amount || row.asset_count > 0)
  const [only] = held
  return held.length === 1 && only?.currency && only.currency !== 'CNY' ? only : undefined
}

/** Empty if everything is in one currency. */
function currencyRows(stats: HomeStats): CurrencyRow[] {
  const { currencySummaries = [] } = stats
  if (!currencySummaries.some(({ currency }) => currency !== 'CNY') || soleForeignCurrency(stats)) return []
  const owned = sumOfPositive(currencySummaries.map(({ amount }) => amount))
  return currencySummaries.map((row) => ({
    currency: row.currency,
    amount: row.symbol + formatAmount(row.original_amount),
    percent: `${formatShare(shareOf(row.amount, owned))}%`,
    count: row.asset_count > 0 ? `${row.asset_count}项资产` : '',
  }))
}

function describeDay(stats: HomeStats): Overview['day'] {
  const { holdingPnl, updatedCount = 0, totalCount = 0 } = stats
  const date = (stats.systemEffectiveDate || stats.effectiveDate || '').slice(5)
  const profit = moneyOf(stats, stats.displayHoldingPnl, holdingPnl)
  const total = profit?.currency === 'CNY' ? stats.totalAssets : stats.displayTotalAssets
  return {
    label: date ? `每日收益（${date}）` : '每日收益',
    profit: signedMoney(profit),
    tone: signClass(profit?.amount),
    percent: dayRateText(stats.dailyPnlRate, profit?.amount, total),
    progress: totalCount ? `已更新 ${updatedCount}/${totalCount}` : '',
    incomplete: totalCount > 0 && updatedCount + (stats.pendingNoBaselineCount ?? 0) < totalCount,
    hint: (stats.pnlMode ?? 'settled') === 'settled' && totalCount > 0 && updatedCount < totalCount,
  }
}

function describeInterest(stats: HomeStats): Overview['interest'] {
  const label = `存款利息（${stats.depositInterestDate || '--'}）`
  if (!stats.depositInterestCalculated) return { label, amount: '待计算', tone: 'neutral' }
  const money = moneyOf(stats, stats.displayDepositInterest, stats.depositInterest)
  const currency = stats.depositInterestCurrency
  const own = readFigure(stats.depositInterestOriginal)
  const showsOwn = money?.currency === 'CNY' && currency && currency !== 'CNY' && own !== undefined
  return {
    label,
    amount: money ? signedMoney(money) : '0.00',
    tone: signClass(money?.amount),
    ownAmount: showsOwn ? formatMoney(Math.abs(own), currency) : undefined,
  }
}

/**
 * An amount, its value in CNY, and the exchange rate. For a profit, these needn't match: in CNY, it contains the
 * change of the rate since the purchase.
 */
export function conversionNote(
  { currencySummaries = [] }: HomeStats,
  currency: string,
  own: Figure,
  cny: Figure,
  mask: (text: string) => string,
): string {
  const held = currencySummaries.find((row) => row.currency === currency)
  const rate = held?.original_amount ? (held.amount / held.original_amount).toFixed(4) : '-'
  return [
    `${currency}: ${own === null || own === undefined ? '-' : mask(formatMoney(own, currency))}`,
    `人民币: ≈ ${cny === null || cny === undefined ? '-' : mask(formatMoney(cny))}`,
    `汇率: 1 ${currency} = ${rate} CNY`,
  ].join('\n')
}

export interface CashRow {
  /** Without a sign. */
  amount: string
  negative: boolean
  accounts: number
}

/** The cash in all enabled accounts; undefined without a balance or any entry this month. */
export function describeCash(summary: CashSummary | undefined): CashRow | undefined {
  const accounts = (summary?.accounts ?? []).filter((account) => account.enabled)
  const isActive = accounts.some(
    ({ balance, month_in: received = 0, month_out: spent = 0 }) => balance || received > 0 || spent > 0,
  )
  if (!isActive) return undefined
  const sum = accounts.reduce(
    (total, account) => total + (account.display_balance ?? account.balance ?? 0),
    0,
  )
  return {
    amount: formatMoney(Math.abs(sum), summary?.display_currency),
    negative: sum < 0,
    accounts: accounts.length,
  }
}
