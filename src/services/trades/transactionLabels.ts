import type { Asset } from '@/api/assets'
import type { MarketCode } from '@/api/market'
import type { DateKind, Transaction } from '@/api/trades'

export const transactionTypeLabels: Record<string, string> = {
  buy: '买入',
  sell: '卖出',
  dividend: '分红',
  initial: '初始持仓',
  calibration: '基准点',
  adjustment: '调整',
}

export const transactionSubTypeLabels: Record<string, string> = {
  cash: '现金',
  reinvest: '红利再投',
  initial: '初始',
  align: '对齐',
}

export const dividendModes = [
  { value: 'cash', label: '现金分红' },
  { value: 'reinvest', label: '红利再投' },
] as const
/** A dividend without a type was paid in cash. */
export const dividendLabel = (mode?: string | null) => dividendModes[mode === 'reinvest' ? 1 : 0].label

export function getTransactionTypeLabel(type: string): string {
  return transactionTypeLabels[type] ?? type
}

export function getTransactionBadgeClass(type: string, subType?: string | null): string {
  if (type === 'buy' || type === 'sell') return `badge-${type}`
  if (type === 'dividend') return subType === 'cash' ? 'badge-dividend-cash' : 'badge-dividend-reinvest'
  return type === 'initial' || type === 'calibration' ? 'badge-initial' : 'badge-normal'
}

const dateLabels = { entry: '录入日', registration: '登记日', trade: '成交日', nav: '净值日' }

type DatedAsset = Pick<Asset, 'is_custom' | 'is_exchange_traded'>

/** The meaning of a transaction's date, and the label of its field. */
export function dateKindOf(asset?: DatedAsset | null, type?: string): { dateKind: DateKind; label: string } {
  const named = (dateKind: DateKind, name: string) => ({ dateKind, label: `日期（${name}）` })
  if (asset?.is_custom) return named('entry', dateLabels.entry)
  if (type === 'dividend') return named('nav', dateLabels.registration)
  if (asset?.is_exchange_traded) return named('trade', dateLabels.trade)
  return named('nav', dateLabels.nav)
}

const marketCodes: Record<string, MarketCode> = { A股: 'a', 港股: 'hk', 美股: 'us', hk: 'hk', us: 'us' }

/** Accepts a market's code, as in holdings, or its name, as in the catalogue. */
export function toMarketCode(market: string | null | undefined): MarketCode {
  return marketCodes[market ?? ''] ?? 'a'
}

/** The fee in the asset's currency. */
export function getOriginalFee(
  transaction?: Pick<Transaction, 'fee' | 'original_fee' | 'exchange_rate'> | null,
): number {
  if (!transaction) return 0
  if (transaction.original_fee !== undefined && transaction.original_fee !== null) {
    return Number(transaction.original_fee)
  }
  const fee = Number(transaction.fee) || 0
  const rate = Number(transaction.exchange_rate) || 0
  return fee && rate ? fee / rate : fee
}
