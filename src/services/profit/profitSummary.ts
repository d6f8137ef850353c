import { readFigure, round } from '@/api/numbers'
import type { ProfitOverview } from '@/api/profit'
import type { CoverageCounts } from '@/api/profitRanks'
import { getCurrencyName, getCurrencySymbol } from '@/utils/currency'
import { signClass, type SignClass } from '@/utils/figures'
import { formatSignedMoney, type Figure } from '@/utils/format'
import { rateBeside } from './rankRows'

interface SummaryFields {
  text: string
  tone?: SignClass
}

export interface ProfitCard {
  amount: SummaryFields
  /** The part caused by exchange rates, in total and by currency. */
  fx: (SummaryFields & { label: string })[]
}

/** 0 counts as a gain. */
const gainOrLoss = (value: Figure): SignClass | undefined => {
  const number = readFigure(value)
  return number === undefined ? undefined : number < 0 ? 'down' : 'up'
}

/** Chooses the user's currency, the one that all holdings share, or CNY. */
function shownCurrency({ display_currency, currency, is_original_currency }: ProfitOverview) {
  const display = display_currency || 'CNY'
  if (display !== 'CNY') return { kind: 'display', symbol: getCurrencySymbol(display) } as const
  return is_original_currency
    ? ({ kind: 'original', symbol: getCurrencySymbol(currency) } as const)
    : ({ kind: 'cny', symbol: '¥' } as const)
}

type Metric = 'total' | 'cumulative'

const shownAmount = (overview: ProfitOverview, metric: Metric) =>
  ({
    display: overview[`display_${metric}_pnl`],
    original: overview[`${metric}_pnl_original`],
    cny: overview[`${metric}_pnl`],
  })[shownCurrency(overview).kind]

function card(overview: ProfitOverview, metric: Metric): ProfitCard {
  const { kind, symbol } = shownCurrency(overview)
  const amount = shownAmount(overview, metric)
  const line = (label: string, value: number) => {
    const shown = round(value, 2)
    return { label, text: formatSignedMoney(shown, symbol), tone: signClass(shown) }
  }
  const fx = kind === 'cny' ? readFigure(overview[`${metric}_fx_pnl`]) : undefined
  const parts = (overview.fx_pnl_by_currency ?? []).flatMap((part) => {
    const value = readFigure(part[`${metric}_fx_pnl`])
    return value ? [line(`· ${getCurrencyName(part.currency)}资产`, value)] : []
  })
  return {
    amount: { text: formatSignedMoney(amount, symbol), tone: gainOrLoss(amount) },
    fx: fx === undefined ? [] : [line('其中 汇率损益', fx), ...(parts.length > 1 ? parts : [])],
  }
}

export function profitCards(overview: ProfitOverview) {
  const { return_rate, cost_coverage, maintained_assets = 0, total_assets = 0 } = overview
  const coverage = readFigure(cost_coverage)
  const percent = coverage === undefined ? '--' : `${Math.round(coverage * 100)}%`
  return {
    holding: {
      ...card(overview, 'total'),
      rate: rateBeside(shownAmount(overview, 'total'), return_rate),
      coverage: `${maintained_assets}/${total_assets}（${percent}）`,
    },
    cumulative: card(overview, 'cumulative'),
  }
}

/** The percentage of assets whose cumulative profit is known; "--" without assets. */
export function cumulativeCoverage(counts?: CoverageCounts) {
  if (!counts?.total) return { text: '--', tone: undefined }
  const percent = Math.round((counts.computed / counts.total) * 100)
  return { text: `${percent}%`, tone: percent >= 100 ? 'success' : percent >= 70 ? 'warning' : 'danger' }
}
