import type { PendingTransaction, PendingTransactionRecord } from '@/api/trades'
import { getAssetUnit, unitsText } from '@/services/assets/holdingUnits'
import { getCurrencySymbol } from '@/utils/currency'
import { formatAmount, formatMoney, parseServerDate } from '@/utils/format'

/** The options for filtering by portfolio, in the order in which they occur, after "all". */
export function portfolioChoices(
  entries: { portfolio_id?: string; portfolio_name?: string }[],
  nameOf: (name: string) => string = (name) => name,
): { value: string; label: string }[] {
  const names = new Map<string, string>()
  for (const { portfolio_id: id, portfolio_name: name } of entries) {
    if (id && !names.has(id)) names.set(id, name ? nameOf(name) : '未命名组合')
  }
  return [{ value: '', label: '全部' }, ...[...names].map(([value, label]) => ({ value, label }))]
}

const shortDay = (date?: string) => (date && date.length >= 10 ? date.slice(5) : date || '--')

/** A row in the list of orders. `amount` and the figures in `details` are masked if the user hides amounts. */
export interface LedgerRow {
  id: string
  isBuy: boolean
  name?: string
  code?: string
  portfolio?: string
  day: string
  /** The order's status, e.g. "可补全" or "已撤销"; empty if the user completed it. */
  state: string
  isReady?: boolean
  amount: string
  price?: string
  details: string[]
  isRevoked?: boolean
  /** The reason why the order couldn't be executed. */
  problem?: string
}

const common = (entry: PendingTransaction | PendingTransactionRecord) => ({
  id: entry.id,
  isBuy: entry.direction !== 'sell',
  name: entry.asset_name,
  code: entry.asset_code,
  portfolio: entry.portfolio_name,
  day: shortDay(entry.nav_date),
})

export function waitingRow(entry: PendingTransaction): LedgerRow {
  const { direction, quantity, amount, asset_type: type, nav_ready, failure_reason } = entry
  const units = quantity ? unitsText(quantity, type) : `-- ${getAssetUnit(type).per}`
  const money = amount ? getCurrencySymbol(entry.original_currency) + Number(amount).toFixed(2) : '--'
  return {
    ...common(entry),
    state: failure_reason ? '未能完成' : nav_ready ? '可补全' : '等净值',
    isReady: nav_ready && !failure_reason,
    problem: failure_reason ?? undefined,
    amount: direction === 'sell' ? units : money,
    details: [],
  }
}

export function completedRow(entry: PendingTransactionRecord): LedgerRow {
  const { status, complete_mode, final_amount, final_price, final_quantity, final_fee } = entry
  const isRevoked = status === 'revoked'
  const currency = entry.final_currency || entry.original_currency
  const price = !isRevoked && Number(final_price) ? `净值 ${formatAmount(final_price, 4)}` : undefined
  const details = [
    Number(final_quantity) && `${formatAmount(final_quantity, 4)} 份`,
    final_fee !== null && final_fee !== undefined && `费用 ${formatMoney(final_fee, currency)}`,
  ].filter((part): part is string => Boolean(part))
  const isAutomatic = complete_mode === 'auto' && status === 'completed'
  return {
    ...common(entry),
    isRevoked,
    state: isRevoked ? '已撤销' : isAutomatic ? '系统完成' : '',
    amount: isRevoked ? '' : Number(final_amount) ? formatMoney(final_amount, currency) : '--',
    price,
    details: isRevoked
      ? [entry.failure_reason || '关联交易已删除']
      : price || details.length
        ? details
        : ['交易数据缺失'],
  }
}

/** The number of days since an order was completed; "" if unknown. */
export function daysSince(time: string | undefined, now: number): number | '' {
  const date = parseServerDate(time)
  return date ? Math.max(0, Math.floor((now - date.getTime()) / 86_400_000)) : ''
}
