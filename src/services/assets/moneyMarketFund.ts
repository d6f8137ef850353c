import type { Asset } from '@/api/assets'
import { readFigure } from '@/api/numbers'

const moneyMarketType = '货币型-普通货币'

type Kind = Partial<Pick<Asset, 'is_custom' | 'is_exchange_traded' | 'invest_type' | 'custom_invest_type'>>

/** Money-market funds have a constant price and no cost, so the app shows their yield instead. */
export function isMoneyMarketFund(asset: Kind | null | undefined): boolean {
  if (!asset || asset.is_custom || asset.is_exchange_traded) return false
  return String(asset.invest_type || asset.custom_invest_type || '') === moneyMarketType
}

export function formatYieldPer10k(value: unknown): string {
  return readFigure(value)?.toFixed(4) ?? '--'
}

export function formatYield7d(value: unknown): string {
  const text = formatYieldPer10k(value)
  return text === '--' ? text : `${text}%`
}
