import type { CashEntry } from '@/api/cash'
import { readCorrection } from '@/api/corrections'
import type { TransactionDetail } from '@/api/trades'
import { getOriginalCurrency } from '@/services/assets/holdingMoney'
import { formatQuantity, getAssetUnit } from '@/services/assets/holdingUnits'
import { getCurrencySymbol } from '@/utils/currency'
import { formatAmount, formatDateTime, formatMoney, parseServerDate } from '@/utils/format'
import { dayOfTrade, weekdayOf } from './recordDates'
import { grossAmountIn, moneyText, tradeAmount, tradeFee, unitPrice, type TradeMoney } from './tradeMoney'
import { isBaselineType, remarkOf } from './tradeRow'
import { dateKindOf, dividendLabel, getTransactionTypeLabel } from './transactionLabels'

/** A row on a transaction's page. `isOwn` rows are masked if the user hides amounts. */
export interface DetailRow {
  label: string
  text: string
  isOwn?: boolean
}

/** Fills in the currency if the service only sends it with the holding. */
export const withCurrency = (entry: TransactionDetail): TransactionDetail => ({
  ...entry,
  is_hk_connect: entry.is_hk_connect || entry.asset_info.is_hk_connect,
  original_currency: entry.original_currency || entry.asset_info.original_currency,
})

const row = (label: string, text: string): DetailRow => ({ label, text, isOwn: true })

export function detailTypeLabel({ type, sub_type }: Pick<TransactionDetail, 'type' | 'sub_type'>): string {
  if (type === 'dividend') return dividendLabel(sub_type)
  return isBaselineType(type) ? '基准点' : getTransactionTypeLabel(type)
}

const quantityText = ({ quantity, asset_info: { type, unit } }: TransactionDetail) =>
  `${formatQuantity(quantity || 0, { type })} ${getAssetUnit(type, unit).per}`

function dateRow(entry: TransactionDetail): DetailRow {
  const kind = /（(.+)）/.exec(dateKindOf(entry.asset_info, entry.type).label)?.[1] ?? '日期'
  const day = dayOfTrade(entry)
  return { label: `归属日 · ${kind}`, text: `${weekdayOf(day)} ${day}`.trim() }
}

function remarkRows(entry: TransactionDetail, hidesNames: boolean): DetailRow[] {
  const note = remarkOf(entry, hidesNames)
  return note ? [{ label: '备注', text: note }] : []
}

function amountRows(entry: TransactionDetail): DetailRow[] {
  const actual = tradeAmount(entry)
  if (entry.type === 'adjustment') {
    const { total } = readCorrection(entry.remark)
    return [
      ...(actual.value || total !== undefined ? [row('金额', moneyText(actual))] : []),
      ...(total === undefined ? [] : [row('修正后总资产', moneyText({ ...actual, value: total }))]),
    ]
  }
  if (entry.type !== 'dividend') return [row('金额', moneyText(actual))]
  if (entry.sub_type === 'reinvest') return [row('分红总额', moneyText(actual))]
  const gross = { ...actual, value: grossAmountIn(entry, actual.currency) || actual.value }
  const tax = { ...actual, value: Math.max(0, gross.value - actual.value) }
  return [
    row('分红总额（应得）', moneyText(gross)),
    row('红利税', moneyText(tax)),
    row('实际到账', moneyText(actual)),
  ]
}

/** The quantity of an entry; for an adjustment, how many units were added or removed. */
function unitRows(entry: TransactionDetail): DetailRow[] {
  const units = Number(entry.quantity) || 0
  const { name } = getAssetUnit(entry.asset_info.type)
  if (entry.type !== 'adjustment') return units > 0 ? [row(name, quantityText(entry))] : []
  return units ? [row(name, (units > 0 ? '+' : '') + quantityText(entry))] : []
}

/** The amount without the fee, if both have the same currency. */
function netRows(entry: TransactionDetail, fee: TradeMoney): DetailRow[] {
  const { value, currency } = tradeAmount(entry)
  const label = entry.type === 'buy' ? '净买入' : entry.type === 'sell' ? '净到手' : ''
  if (!label || value <= 0 || fee.currency !== currency) return []
  return [row(label, moneyText({ value: value - fee.value, currency }))]
}

export function detailRows(entry: TransactionDetail, hidesNames = false): DetailRow[] {
  const price = entry.type === 'dividend' ? undefined : unitPrice(entry)
  const fee = tradeFee(entry)
  return [
    dateRow(entry),
    ...amountRows(entry),
    ...unitRows(entry),
    ...(price === undefined ? [] : [{ label: '价格/净值', text: formatAmount(price, 4) }]),
    ...(fee.value > 0 ? [row('手续费', moneyText(fee))] : []),
    ...netRows(entry, fee),
    ...remarkRows(entry, hidesNames),
  ]
}

/** The rows of a baseline. Its amounts are in the holding's currency, even if trades are paid in another one. */
export function baselineRows(entry: TransactionDetail, hidesNames = false): DetailRow[] {
  const { asset_info: asset, anchor_info: anchor } = entry
  const currency = getOriginalCurrency(entry)
  const money = (value: unknown, decimals = 2) => formatMoney(Number(value) || 0, currency, decimals)
  const price = unitPrice(entry)
  const amount = tradeAmount({ ...entry, is_hk_connect: false, settlement_currency: null })
  const cost = asset.enable_cost_pnl ? anchor?.cost_price : undefined
  const profit = asset.enable_cumulative_pnl ? anchor?.cum_pnl : undefined
  const dividends = cost?.cumulative_cash_dividend_at_anchor ?? undefined
  return [
    // Custom assets have no units.
    ...(asset.is_custom ? [] : [row(getAssetUnit(asset.type).name, quantityText(entry))]),
    ...(price === undefined ? [] : [{ label: '净值/价格', text: formatAmount(price, 4) }]),
    ...(amount.value > 0 ? [row('金额（市值）', moneyText(amount))] : []),
    ...(cost
      ? [
          row('单位成本', money(cost.original_cost_price_at_anchor, 4)),
          row('成本市值', money(cost.quantity_at_anchor * cost.original_cost_price_at_anchor)),
        ]
      : []),
    ...(dividends === undefined ? [] : [row('累计分红', money(dividends))]),
    ...(profit ? [row('累计收益', money(profit.value_original))] : []),
    dateRow(entry),
    ...remarkRows(entry, hidesNames),
  ]
}

export function baselineNote(subType?: string | null, isCustom = false): string {
  const origins: Record<string, string> = {
    initial: '这条基准点是添加资产时按「最新持仓快照」自动生成的交易记录',
    align: '这条基准点是「数据校准」时自动生成的交易记录',
  }
  const origin = origins[subType ?? ''] ?? '这条基准点是系统自动生成的交易记录'
  const advice = isCustom ? '金额有误时，请记一笔「修正」。' : '如需调整，请先删除，再重新对齐。'
  return `${origin}，系统以它为起点计算后续的持仓与收益，不可修改。${advice}`
}

export function entryTimes({ create_time, update_time }: TransactionDetail): string {
  const text = (time?: string | null) => formatDateTime(parseServerDate(time))
  const changed = update_time && update_time !== create_time ? ` · 更新于 ${text(update_time)}` : ''
  return create_time ? `录入于 ${text(create_time)}${changed}` : ''
}

/** How a trade changed a cash account, e.g. "流入 ¥100.00". */
export function cashFlowText({ direction, amount, currency }: CashEntry): string {
  return `${direction === 'in' ? '流入' : '流出'} ${getCurrencySymbol(currency)}${formatAmount(amount)}`
}

/**
 * The confirmation before deleting a transaction, including the effect on a cash account; undefined if it can't be
 * deleted.
 */
export function deletionWarning(
  entry: TransactionDetail,
  cashFlow = '',
): { title: string; content: string } | undefined {
  const { type, sub_type } = entry
  if (type === 'initial') return undefined
  if (type === 'calibration') {
    const texts: Record<string, string> = {
      initial:
        '这是添加资产时生成的初始基准点，删除后将从首笔交易起重新计算收益和成本。若该资产没有交易记录，份额与成本将失去依据，需要重新对齐。确定删除吗？',
      align: '这是校准操作生成的基准点，删除后相关收益和成本将重新计算。确定删除吗？',
    }
    const other = '这是基准点交易，删除后相关收益和成本将重新计算。确定删除吗？'
    return { title: '确认删除基准点', content: texts[sub_type ?? ''] ?? other }
  }
  const title = '确认删除'
  if (entry.linked_group_id) {
    return {
      title,
      content: '此交易已关联对手交易，删除将同时移除关联交易。此操作不可恢复，确定删除吗？',
    }
  }
  const money = cashFlow && `，同时会删除这笔交易产生的现金流水（${cashFlow}），现金账户余额一起回退`
  return {
    title,
    content: `删除此交易记录后，该资产的持仓数量和金额将相应调整${money}。此操作不可恢复，确定删除吗？`,
  }
}
