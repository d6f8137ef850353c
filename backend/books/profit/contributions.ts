import type { DailyAssetRow, DailyPortfolioRow, DailyProfitDetail } from '../../../src/records/profitRanks'
import type { Account } from '../../account'
import { groupBy, sum } from '../display'
import type { Holding } from '../holding'
import { listPortfolios } from '../portfolios/portfolioRecord'
import { rateOf } from '../rates'
import type { Valuation } from '../valuation'
import { bestAndWorst, fraction, rankedHoldings } from './rankedHoldings'

/** A holding with its figures of one day; without a profit it waits for one. */
export interface DayOfHolding {
  holding: Holding
  figures: Pick<Valuation, 'daily' | 'dailyOpening' | 'value' | 'quantity'>
  /** Of the figures, where they are of another day. */
  date?: string
}

interface Row extends DailyAssetRow {
  portfolioId: string
  display_opening: number
}

const byProfit = { figure: (row: { display_pnl: number | null }) => row.display_pnl }
const breakdown = <Any extends { display_pnl: number | null }>(rows: Any[]) => ({
  ...bestAndWorst(rows, byProfit),
  pending: rows.filter(({ display_pnl }) => display_pnl === null),
})

/** What every portfolio and every holding brought on a day; each total is the sum of the rows that it stands above. */
export function contributionsOf(account: Account, date: string, days: DayOfHolding[]): DailyProfitDetail {
  const { currency, place, shown } = rankedHoldings(account, date)
  const rows = days.map(
    ({ holding, date: ownDate, figures: { daily, dailyOpening, value, quantity } }): Row => {
      const display_pnl = daily ? shown(daily, holding) : null
      const display_opening = daily ? shown(dailyOpening, holding) : 0
      return {
        ...place(holding, value),
        pnl: daily?.cny ?? null,
        display_pnl,
        return_rate: fraction(rateOf(display_pnl ?? undefined, display_opening)),
        date: ownDate,
        is_cleared: quantity === 0,
        portfolioId: holding.portfolio_id,
        display_opening,
      }
    },
  )
  const byPortfolio = groupBy(rows, ({ portfolioId }) => portfolioId)
  const portfolios = listPortfolios(account).flatMap(({ id, name }): DailyPortfolioRow[] => {
    const own = byPortfolio.get(id)
    if (!own) return []
    const { profit_top, loss_top, pending } = breakdown(own)
    const assets = [...profit_top, ...loss_top.reverse(), ...pending].map(assetRow)
    const [amount, display_amount] = [total(own, 'amount'), total(own, 'display_amount')]
    return [{ id, name, ...profitOf(own), amount, display_amount, assets }]
  })
  const { pnl, display_pnl, return_rate } = profitOf(rows)
  return {
    date,
    total_pnl: pnl,
    display_total_pnl: display_pnl,
    total_return_rate: return_rate,
    display_currency: currency,
    portfolio_breakdown: breakdown(portfolios),
    asset_breakdown: breakdown(rows.map(assetRow)),
  }
}

const assetRow = ({ portfolioId: _portfolio, display_opening: _opening, ...row }: Row): DailyAssetRow => row

const total = (
  rows: Row[],
  figure: 'pnl' | 'display_pnl' | 'amount' | 'display_amount' | 'display_opening',
) => sum(rows.map((row) => row[figure] ?? 0))

function profitOf(rows: Row[]) {
  const known = rows.filter(({ pnl }) => pnl !== null)
  if (!known.length) return { pnl: null, display_pnl: null, return_rate: null }
  const display_pnl = total(known, 'display_pnl')
  const return_rate = fraction(rateOf(display_pnl, total(known, 'display_opening')))
  return { pnl: total(known, 'pnl'), display_pnl, return_rate }
}
