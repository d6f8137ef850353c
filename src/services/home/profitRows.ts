import type { HomeStats } from '@/api/home'
import { readFigure } from '@/api/numbers'
import { getCurrencySymbol } from '@/utils/currency'
import { formatSignedPercent, signClass, type SignClass } from '@/utils/figures'
import { formatAmount, formatSignedMoney, type Figure } from '@/utils/format'

export interface ProfitRow {
  label: string
  note: string
  amount: string
  sign: SignClass
  rate: string
  /** The profit in the holdings' currency, if all have the same foreign currency. */
  own: string
  /** The part caused by exchange rates, in the user's currency. */
  fx?: { text: string; sign: SignClass }
}

interface Source {
  label: string
  note: string
  cny: Figure
  display: Figure
  own: Figure
  rate?: Figure
  fx: Figure
}

/** The daily, position and cumulative profit of all holdings. Missing ones are omitted. */
export function profitRows(stats: HomeStats): ProfitRow[] {
  const { updatedCount, totalCount, positionCoveragePercent, cumulativeCoveragePercent } = stats
  const coverageText = (percent: unknown) => {
    const coverage = readFigure(percent)
    return coverage === undefined ? '' : `覆盖 ${Math.round(coverage)}%`
  }
  const counted = stats.cumulativeCoverage ? `覆盖 ${stats.cumulativeCoverage} 项` : ''
  const hasCounts = Boolean(totalCount) && typeof updatedCount === 'number'
  const sources: Source[] = [
    {
      label: '每日收益',
      note: hasCounts ? `更新 ${updatedCount}/${totalCount}` : '',
      cny: stats.holdingPnl,
      display: stats.displayHoldingPnl,
      own: stats.holdingPnlOriginal,
      rate: stats.dailyPnlRate,
      fx: stats.fxPnl,
    },
    {
      label: '持仓收益',
      note: coverageText(positionCoveragePercent),
      cny: stats.positionPnl,
      display: stats.displayPositionPnl,
      own: stats.positionPnlOriginal,
      rate: stats.positionPnlRate,
      fx: stats.positionFxPnl,
    },
    {
      label: '累计收益',
      note: coverageText(cumulativeCoveragePercent) || counted,
      cny: stats.cumulativePnl,
      display: stats.displayCumulativePnl,
      own: stats.cumulativePnlOriginal,
      fx: stats.cumulativeFxPnl,
    },
  ]
  return sources.flatMap((source) => rowOf(source, stats) ?? [])
}

function rowOf(
  { label, note, cny, display, own, rate, fx }: Source,
  stats: HomeStats,
): ProfitRow | undefined {
  const currency = stats.displayCurrency || 'CNY'
  const displayValue = currency === 'CNY' ? undefined : readFigure(display)
  const value = displayValue ?? readFigure(cny)
  if (value === undefined) return undefined
  const { originalCurrency } = stats
  const inOwn = readFigure(own)
  const isForeign = currency === 'CNY' && originalCurrency && originalCurrency !== 'CNY'
  const ofRates = readFigure(fx)
  return {
    label,
    note,
    amount: formatSignedMoney(value, displayValue === undefined ? '' : getCurrencySymbol(currency)),
    sign: signClass(value),
    rate: formatSignedPercent(rate),
    own: isForeign && inOwn !== undefined ? `${formatAmount(inOwn)} ${originalCurrency}` : '',
    ...(ofRates !== undefined && {
      fx: { text: formatSignedMoney(ofRates, getCurrencySymbol(currency)), sign: signClass(ofRates) },
    }),
  }
}
