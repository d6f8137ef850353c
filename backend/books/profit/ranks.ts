import { sum } from '../../../src/api/numbers'
import type {
  CumulativeAssetRow,
  HoldingAssetRow,
  ProfitOrder,
  RankedHolding,
  RankedPortfolio,
  Ranking,
  XirrAssetRow,
} from '../../../src/api/profitRanks'
import type { Account } from '../../accounts/account'
import type { Holding } from '../../schema/assets'
import type { StoredPortfolio } from '../../schema/portfolios'
import { holdingsOf, listPortfolios, portfolioReturn } from '../portfolios/portfolioRecord'
import { positionBase, rateOf } from '../rates'
import { totalsOf, type Totals } from '../totals'
import type { Valuation } from '../valuation'
import { holdingsIn } from './profitDays'
import { bestAndWorst, toFraction, rowBuilder, type RowBuilder } from './rankingRows'

type Figure = number | null

interface RankingTotals<Figures> {
  portfolio: StoredPortfolio
  totals: Totals
  parts: Figures[]
}

/** The figures of a ranking, for holdings and for portfolios. */
export interface Measure<Figures> {
  /** Undefined if the figures are unknown. */
  ofHolding(figures: Valuation, holding: Holding, builder: RowBuilder): Figures | undefined
  ofPortfolio(ranking: RankingTotals<Figures>, account: Account): Figures
  /** The figure that decides between gain and loss. */
  figure(row: Figures): Figure
  /** The figure for sorting, if it isn't `figure`. */
  by?(row: Figures): Figure
}

type ProfitFields<Row> = Omit<Row, keyof RankedHolding>

/** The profit on the units that are still held. */
export const holdingProfit = (order: ProfitOrder): Measure<ProfitFields<HoldingAssetRow>> => ({
  ofHolding(figures, holding, { inDisplayCurrency }) {
    const { position } = figures
    const base = positionBase(figures)
    if (!position || !base) return undefined
    const display_pnl = inDisplayCurrency(position, holding)
    const return_rate = toFraction(rateOf(display_pnl, inDisplayCurrency(base, holding)))
    return { pnl: position.cny, display_pnl, return_rate, cost_basis: base.cny }
  },
  ofPortfolio: ({ totals: { position, positionRate }, parts }) => ({
    pnl: position?.cny ?? null,
    display_pnl: position?.display ?? null,
    return_rate: toFraction(positionRate),
    cost_basis: parts.length ? sum(parts.map(({ cost_basis }) => cost_basis ?? 0)) : null,
  }),
  figure: (row) => row.display_pnl,
  by: (row) => (order === 'rate' ? row.return_rate : row.display_pnl),
})

/** The total profit, including sold units and dividends. */
export const cumulativeProfit: Measure<ProfitFields<CumulativeAssetRow>> = {
  ofHolding: ({ cumulative, cumulativeStatus: status }, holding, { inDisplayCurrency }) =>
    cumulative && { pnl: cumulative.cny, display_pnl: inDisplayCurrency(cumulative, holding), status },
  ofPortfolio: ({ totals: { cumulative, cumulativeCounts: counts } }) => ({
    pnl: cumulative?.cny ?? null,
    display_pnl: cumulative?.display ?? null,
    // A total is only as reliable as its least reliable part.
    status: counts.need_calibration ? 'need_calibration' : counts.estimated ? 'estimated' : 'calibrated',
  }),
  figure: (row) => row.display_pnl,
}

export const annualReturn: Measure<ProfitFields<XirrAssetRow>> = {
  ofHolding: (figures, { xirr_enabled }) => {
    const xirr = xirr_enabled ? figures.annualReturn?.() : undefined
    return xirr === undefined ? undefined : { xirr }
  },
  ofPortfolio: ({ portfolio }, account) => ({ xirr: portfolioReturn(account, portfolio) }),
  figure: ({ xirr }) => xirr,
}

function rowsOf<Figures>(
  account: Account,
  measure: Measure<Figures>,
  builder: RowBuilder,
  holdings: Holding[],
) {
  return holdings.flatMap((holding) => {
    const figures = account.book.valuation(holding)
    const profitOfHolding = measure.ofHolding(figures, holding, builder)
    return profitOfHolding ? [{ ...builder.rowOf(holding, figures.value), ...profitOfHolding }] : []
  })
}

export function rankAssets<Figures>(
  account: Account,
  measure: Measure<Figures>,
  { portfolioId, limit }: { portfolioId?: string; limit?: number },
): Ranking<RankedHolding & Figures> {
  const builder = rowBuilder(account)
  const rows = rowsOf(account, measure, builder, holdingsIn(account, portfolioId))
  return { ...bestAndWorst(rows, measure, limit), display_currency: builder.currency }
}

export function rankPortfolios<Figures>(
  account: Account,
  measure: Measure<Figures>,
  limit?: number,
): Ranking<RankedPortfolio<RankedHolding & Figures> & Figures> {
  const { book, today } = account
  const builder = rowBuilder(account)
  const rows = listPortfolios(account).map((portfolio) => {
    const holdings = holdingsOf(book, portfolio.id)
    const totals = totalsOf(book, holdings, builder.currency, today)
    const parts = rowsOf(account, measure, builder, holdings)
    const { profit_top, loss_top } = bestAndWorst(parts, measure)
    return {
      id: portfolio.id,
      name: portfolio.name,
      total_amount: totals.value.cny,
      display_total_amount: totals.value.display,
      ...measure.ofPortfolio({ portfolio, totals, parts }, account),
      assets: [...profit_top, ...loss_top.reverse()],
    }
  })
  return { ...bestAndWorst(rows, measure, limit), display_currency: builder.currency }
}
