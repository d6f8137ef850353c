import type { HistoryDay } from '@/api/assetHistory'
import type { Asset } from '@/api/assets'
import { newestFirst, oldestFirst } from '@/api/days'
import { readFigure } from '@/api/numbers'
import type { RecurringPlan } from '@/api/plans'
import { frequencyLabels } from '@/api/planSchedule'
import type { Transaction } from '@/api/trades'
import { planStatusLabel } from '@/services/plans/plans'
import { dayOfTrade, type DatedTrade } from '@/services/trades/recordDates'
import { tradeAmountIn } from '@/services/trades/tradeMoney'
import { isBaselineType, isCashDividend } from '@/services/trades/tradeRow'
import { dividendLabel, getTransactionTypeLabel } from '@/services/trades/transactionLabels'
import { getCurrencySymbol } from '@/utils/currency'
import { formatAmount, formatSignedMoney, monthDayOf } from '@/utils/format'
import { hkConnectValueToCny } from './hkConnect'
import { getAssetDisplayCurrency } from './holdingMoney'
import { getAssetUnit } from './holdingUnits'

/** The texts for transactions and plans on an asset's page. */

export type Trade = Transaction & DatedTrade
export const isReinvested = ({ type, sub_type }: Trade) => type === 'dividend' && sub_type === 'reinvest'
export const isTrade = ({ type }: Trade) => type === 'buy' || type === 'sell'
/** Whether the entry is the baseline with which the holding was added. */
const isInitial = ({ type, sub_type }: Trade) => isBaselineType(type) && sub_type === 'initial'
export const withoutBaselines = (trades: Trade[]) => trades.filter(({ type }) => !isBaselineType(type))

export function assetTradeLabel(trade: Trade): string {
  if (isCashDividend(trade) || isReinvested(trade)) return dividendLabel(trade.sub_type)
  if (isInitial(trade)) return '基准点'
  return trade.type === 'calibration' ? '份额校准' : getTransactionTypeLabel(trade.type) || '--'
}

/** In the holding's current display currency, so that all trades can be added up. */
export const amountOfTrade = (trade: Trade) => tradeAmountIn(trade, getAssetDisplayCurrency(trade))

export const newestTrades = (trades: Trade[], count = 3): Trade[] =>
  trades.toSorted(newestFirst(dayOfTrade)).slice(0, count)

export interface TradeSum {
  label: string
  value: number
  count: number
}

const sumOf = (label: string, trades: Trade[]): TradeSum => ({
  label,
  value: trades.reduce((sum, trade) => sum + amountOfTrade(trade), 0),
  count: trades.length,
})

export const tradeSums = (trades: Trade[]): TradeSum[] => [
  sumOf(
    '买入',
    trades.filter(({ type }) => type === 'buy'),
  ),
  sumOf(
    '卖出',
    trades.filter(({ type }) => type === 'sell'),
  ),
  sumOf('红利再投', trades.filter(isReinvested)),
  sumOf('现金分红', trades.filter(isCashDividend)),
]

export function dividendSums(trades: Trade[], today: string): TradeSum[] {
  const dividends = trades.filter(({ type }) => type === 'dividend')
  return [
    sumOf('累计分红', dividends),
    sumOf('现金分红', dividends.filter(isCashDividend)),
    sumOf('红利再投', dividends.filter(isReinvested)),
    sumOf(
      '今年分红',
      dividends.filter((trade) => dayOfTrade(trade).startsWith(today.slice(0, 4))),
    ),
  ]
}

/**
 * The changes of the net investment, oldest first. For a holding that was added with a baseline, the first change is
 * the cost on that day, unless earlier purchases are recorded.
 */
export function investedSteps(
  trades: Trade[],
  series: HistoryDay[],
  isConnect: boolean,
): { day: string; change: number }[] {
  const firstBuy = trades
    .filter(({ type }) => type === 'buy')
    .map(dayOfTrade)
    .sort()[0]
  const openingCost = (trade: Trade) => {
    const day = series.find(({ date }) => date >= dayOfTrade(trade)) ?? series.at(-1)
    return readFigure(isConnect ? day?.cost_amount : day?.cost_amount_original) ?? amountOfTrade(trade)
  }
  return trades
    .flatMap((trade) => {
      const day = dayOfTrade(trade)
      if (!day) return []
      if (isInitial(trade)) return !firstBuy || firstBuy > day ? [{ day, change: openingCost(trade) }] : []
      return isTrade(trade) ? [{ day, change: amountOfTrade(trade) * (trade.type === 'buy' ? 1 : -1) }] : []
    })
    .sort(oldestFirst(({ day }) => day))
}

export const shownPlans = (plans: RecurringPlan[]) =>
  plans
    .filter(({ status }) => status === 'active' || status === 'paused')
    .sort(oldestFirst(({ next_execute_date }) => next_execute_date ?? ''))
    .slice(0, 3)

/** For Hong Kong Connect, the amount is stored in HKD but paid in CNY. */
export function planLine(plan: RecurringPlan, asset: Asset | undefined) {
  const isConnect = asset?.is_hk_connect
  const isByQuantity = plan.invest_mode === 'fixed_quantity'
  const currency = isConnect ? getAssetDisplayCurrency(asset) : plan.original_currency
  const amount = hkConnectValueToCny(plan.amount, isConnect, plan.exchange_rate ?? asset?.exchange_rate)
  const next = plan.status === 'active' ? ` · 下次 ${monthDayOf(plan.next_execute_date) || '--'}` : ''
  return {
    id: plan.id,
    amount: isByQuantity
      ? `${formatAmount(plan.quantity, 4).replace(/\.?0+$/, '')} ${getAssetUnit(asset?.type, asset?.unit).per}`
      : formatSignedMoney(amount, getCurrencySymbol(currency)),
    when: (frequencyLabels[plan.frequency] ?? plan.frequency) + next,
    status: planStatusLabel(plan),
  }
}
