import { readFigure, round } from '@/api/numbers'
import type { DailyProfitDetail, RankedHolding } from '@/api/profitRanks'
import { getAssetAliasOrName } from '@/services/assets/holdingNames'
import { getCurrencySymbol } from '@/utils/currency'
import { formatSignedPercent, type SignClass } from '@/utils/figures'
import { formatMoney, formatSignedMoney, type Figure } from '@/utils/format'
import type { RankLine, RankRow } from './rankRow'

/** The figure of a ranking: position profit, cumulative profit, annual return or daily profit. */
export type RankingKind = 'holding' | 'cumulative' | 'annual' | 'daily'

/** A row of any ranking, for a portfolio or a holding, as sent by the backend. */
export interface Ranked extends Partial<Omit<RankedHolding, 'id' | 'name'>> {
  id: string
  name: string
  total_amount?: Figure
  display_total_amount?: Figure
  pnl?: Figure
  display_pnl?: Figure
  return_rate?: Figure
  cost_basis?: Figure
  status?: string | null
  xirr?: Figure
  is_cleared?: boolean
  updated_count?: number
  total_count?: number
  assets?: Ranked[]
}

/** The functions of `useDesensitize` that mask names and amounts. */
export interface Masks {
  maskName(name?: string | null): string
  maskCode(code?: string | null): string
  maskFormatted(text?: string | null): string
}

export interface RankWords {
  kind: RankingKind
  /** The user's display currency. */
  currency?: string
  masks: Masks
  /** The row is on the page with the full ranking, which arranges the texts below a name differently. */
  isPage?: boolean
}

/** The profit in the displayed currency. Colours and the order of a ranking depend on this figure. */
export const shownProfit = ({ pnl, display_pnl }: Pick<Ranked, 'pnl' | 'display_pnl'>, currency = 'CNY') =>
  readFigure(currency === 'CNY' ? pnl : display_pnl)

/** 0 counts as a gain. */
const gainOrLoss = (value: number): SignClass => (value < 0 ? 'down' : 'up')

/** A fraction as a signed percentage, e.g. "+12.34%"; "--" if unknown. */
function fractionText(rate: Figure): string {
  const fraction = readFigure(rate)
  if (fraction === undefined) return '--'
  const percent = round(fraction * 100, 2)
  return `${percent < 0 ? '' : '+'}${percent.toFixed(2)}%`
}

/**
 * The rate of return beside a profit. The rate of a small loss is 0 after rounding, but gets neither the sign nor the
 * colour of a gain.
 */
export function rateBeside(profit: Figure, rate: Figure): { text: string; tone?: SignClass } {
  const fraction = readFigure(rate)
  const text = fractionText(fraction)
  if (fraction === undefined) return { text }
  const tone = gainOrLoss(fraction || readFigure(profit) || 0)
  return { text: tone === 'down' ? text.replace('+', '') : text, tone }
}

const join = (...parts: (string | null | undefined | false)[]) => parts.filter(Boolean).join(' · ')

export function portfolioRows(rows: Ranked[], words: RankWords): RankRow[] {
  const { kind, masks } = words
  return rows.map((row) => ({
    id: row.id,
    name: masks.maskName(row.name),
    notes: [join(valueText(row, words), progressText(row))].filter(Boolean),
    ...figures(row, words),
    parts: row.assets?.map((part) => {
      const value = valueText(part, words)
      const code = part.code && masks.maskCode(part.code)
      const hasNote = { holding: code, cumulative: code, annual: code || value, daily: value }[kind]
      return { ...assetLine(part, words), notes: hasNote ? [join(code, value)] : [] }
    }),
  }))
}

const progressText = ({ updated_count = 0, total_count }: Ranked) =>
  total_count ? `已更新 ${updated_count}/${total_count}` : ''

export function assetRows(rows: Ranked[], words: RankWords): RankRow[] {
  return rows.map((row) => ({ ...assetLine(row, words), notes: assetNotes(row, words).filter(Boolean) }))
}

const assetLine = (row: Ranked, words: RankWords): RankLine => ({
  id: row.id,
  name: words.masks.maskName(getAssetAliasOrName(row)),
  ...figures(row, words),
})

function assetNotes(row: Ranked, words: RankWords): string[] {
  const { kind, masks, isPage } = words
  const portfolio = row.portfolio_name ? masks.maskName(row.portfolio_name) : ''
  const code = row.code ? masks.maskCode(row.code) : ''
  const value = valueText(row, words)
  if (kind === 'daily') return [join(code, value), portfolio]
  if (kind === 'cumulative' && isPage) return [code && join(code, value), portfolio]
  return [join(portfolio, code, !(kind === 'annual' && isPage) && value)]
}

function valueText(row: Ranked, { kind, currency = 'CNY', masks }: RankWords): string {
  if (row.is_cleared) return '已清仓'
  const cny = row.total_amount ?? row.amount
  const display = row.display_total_amount ?? row.display_amount
  const amount = readFigure(currency === 'CNY' ? cny : display)
  if (kind === 'annual' && amount === undefined) return ''
  if (kind === 'daily' && !amount) return ''
  return `市值 ${masks.maskFormatted(amount === undefined ? '--' : formatMoney(amount, currency))}`
}

type Figures = Pick<RankLine, 'figure' | 'tone' | 'rate' | 'rateTone' | 'warning'>

function figures(row: Ranked, { kind, currency = 'CNY', masks: { maskFormatted } }: RankWords): Figures {
  if (kind === 'annual') {
    const figure = formatSignedPercent(row.xirr) || '--'
    return { figure, tone: gainOrLoss(readFigure(row.xirr) ?? 0) }
  }
  const profit = shownProfit(row, currency)
  if (kind === 'daily' && profit === undefined) return { figure: '待更新', tone: 'neutral' }
  const main: Figures = {
    figure: maskFormatted(formatSignedMoney(profit, getCurrencySymbol(currency))),
    tone: profit === undefined ? 'neutral' : gainOrLoss(profit),
  }
  if (kind === 'cumulative') {
    return { ...main, warning: row.status === 'need_calibration' ? '建议校准' : undefined }
  }
  const hasBase = kind === 'daily' || readFigure(row.cost_basis) !== undefined
  const rate = rateBeside(profit, hasBase ? row.return_rate : undefined)
  return { ...main, rate: maskFormatted(rate.text), rateTone: rate.tone }
}

/** The profit and the rate of a day, both with the colour of the profit. */
export function dayTotal(day: DailyProfitDetail, { maskFormatted }: Masks) {
  const currency = day.display_currency || 'CNY'
  const amount = shownProfit({ pnl: day.total_pnl, display_pnl: day.display_total_pnl }, currency)
  const rate = readFigure(day.total_return_rate)
  return {
    amount: maskFormatted(formatSignedMoney(amount, getCurrencySymbol(currency))),
    rate: rate === undefined ? '' : maskFormatted(rateBeside(amount, rate).text),
    tone: amount === undefined ? undefined : gainOrLoss(amount),
  }
}
