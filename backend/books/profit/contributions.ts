import { sum } from '../../../src/api/numbers'
import type { DailyAssetRow, DailyPortfolioRow, DailyProfitDetail } from '../../../src/api/profitRanks'
import type { Account } from '../../accounts/account'
import type { Holding } from '../../schema/assets'
import { groupBy } from '../groupBy'
import { listPortfolios } from '../portfolios/portfolioRecord'
import { rateOf } from '../rates'
import type { Valuation } from '../valuation'
import { bestAndWorst, toFraction, rowBuilder } from './rankingRows'

/** A holding with its figures of one day. Without `daily`, its profit isn't known yet. */
export interface DayOfHolding {
  holding: Holding
  figures: Pick<Valuation, 'daily' | 'dailyOpening' | 'value' | 'quantity'>
}

/** The value of the whole portfolio, including holdings without a profit, and the rate of return on it. */
type PortfolioTotals = Omit<DailyPortfolioRow, 'id' | 'name' | 'pnl' | 'display_pnl' | 'assets'>

interface Row extends DailyAssetRow {
  portfolioId: string
}

const byProfit = { figure: (row: { display_pnl: number | null }) => row.display_pnl }
const breakdown = <Any extends { display_pnl: number | null }>(rows: Any[]) => ({
  ...bestAndWorst(rows, byProfit),
  pending: rows.filter(({ display_pnl }) => display_pnl === null),
})

/** The profit of each portfolio and each holding on a day. Each total is the sum of the rows below it. */
export function contributionsOf(
  account: Account,
  date: string,
  days: DayOfHolding[],
  totalsOf: (portfolioId: string) => PortfolioTotals,
): Omit<DailyProfitDetail, 'total_return_rate'> {
  const { currency, rowOf, inDisplayCurrency } = rowBuilder(account, date)
  // Without a profit of the day, a holding is shown with today's value.
  const { rowOf: rowOfToday } = rowBuilder(account)
  const rows = days.map(({ holding, figures: { daily, dailyOpening, value, quantity } }): Row => {
    const display_pnl = daily ? inDisplayCurrency(daily, holding) : null
    const display_opening = daily ? inDisplayCurrency(dailyOpening, holding) : 0
    return {
      ...(daily ? rowOf : rowOfToday)(holding, value),
      pnl: daily?.cny ?? null,
      display_pnl,
      return_rate: toFraction(rateOf(display_pnl ?? undefined, display_opening)),
      is_cleared: quantity === 0,
      portfolioId: holding.portfolio_id,
    }
  })
  const byPortfolio = groupBy(rows, ({ portfolioId }) => portfolioId)
  const portfolios = listPortfolios(account).flatMap(({ id, name }): DailyPortfolioRow[] => {
    const rowsOfPortfolio = byPortfolio.get(id)
    if (!rowsOfPortfolio) return []
    const { profit_top, loss_top, pending } = breakdown(rowsOfPortfolio)
    const assets = [...profit_top, ...loss_top.reverse(), ...pending].map(assetRow)
    return [{ id, name, ...profitOf(rowsOfPortfolio), ...totalsOf(id), assets }]
  })
  const { pnl, display_pnl } = profitOf(rows)
  return {
    date,
    total_pnl: pnl,
    display_total_pnl: display_pnl,
    display_currency: currency,
    portfolio_breakdown: breakdown(portfolios),
    asset_breakdown: breakdown(rows.map(assetRow)),
  }
}

const assetRow = ({ portfolioId: _portfolio, ...row }: Row): DailyAssetRow => row

function profitOf(rows: Row[]) {
  const withProfit = rows.filter(({ pnl }) => pnl !== null)
  if (!withProfit.length) return { pnl: null, display_pnl: null }
  const total = (figure: 'pnl' | 'display_pnl') => sum(withProfit.map((row) => row[figure] ?? 0))
  return { pnl: total('pnl'), display_pnl: total('display_pnl') }
}
