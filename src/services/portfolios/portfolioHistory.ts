import { readFigure } from '@/api/numbers'
import type { PortfolioDay, PortfolioDayHolding } from '@/api/portfolios'
import type { RankLine } from '@/services/profit/rankRow'
import { formatAmount, formatConverted } from '@/utils/format'

/** The texts for a portfolio's history. */

interface Masks {
  maskName(name: string): string
  maskCode(code?: string): string
  maskFormatted(text: string): string
}

export const dayTotal = (day: PortfolioDay): string =>
  formatConverted(day.display_currency, day.display_amount, day.totalAmount)

/** Groups days by month, in the order in which the months occur. */
export function byMonth(days: PortfolioDay[]): { key: string; title: string; days: PortfolioDay[] }[] {
  const months = new Map<string, PortfolioDay[]>()
  for (const day of days) {
    const key = day.date.slice(0, 7)
    months.set(key, [...(months.get(key) ?? []), day])
  }
  return [...months].map(([key, inMonth]) => ({
    key,
    days: inMonth,
    title: `${key.slice(0, 4)}年${Number(key.slice(5))}月`,
  }))
}

export function dayLine(holding: PortfolioDayHolding, masks: Masks): RankLine {
  const { display_currency, display_amount, amount } = holding
  const quantity = readFigure(holding.quantity) ?? 0
  const notes = [
    holding.isCustom ? '自定义' : masks.maskCode(holding.assetCode),
    quantity > 0 && `${masks.maskFormatted(formatAmount(quantity))} 份`,
  ]
  return {
    id: holding.id,
    name: masks.maskName(holding.assetName),
    notes: [notes.filter(Boolean).join(' · ')],
    figure: masks.maskFormatted(formatConverted(display_currency, display_amount, amount)),
  }
}
