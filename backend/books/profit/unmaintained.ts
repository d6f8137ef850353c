import type { ProfitStatus } from '../../../src/api/assets'
import type { UnmaintainedAssets } from '../../../src/api/profitRanks'
import type { Account } from '../../accounts/account'
import { pricedInstrument } from '../holding'
import { arrangedHoldings } from '../portfolios/portfolioRecord'
import { rowBuilder } from './rankingRows'

const isMissing = (status: ProfitStatus) => status === 'none' || status === 'need_calibration'

/**
 * The listed holdings without a cost or a cumulative profit: never entered, switched off, or invalid since an
 * adjustment.
 */
export function unmaintainedAssets(account: Account, metric?: string): UnmaintainedAssets {
  const { currency, rowOf } = rowBuilder(account)
  const considered = arrangedHoldings(account).flatMap((holding) => {
    if (!pricedInstrument(holding)) return []
    const { value, quantity, position, cumulative, ...figures } = account.book.valuation(holding)
    const statusOf = (figure: unknown, status: ProfitStatus | null): ProfitStatus =>
      figure || status === 'need_calibration' ? (status ?? 'none') : 'none'
    const cost = statusOf(position, figures.costStatus)
    const cumulativeStatus = statusOf(cumulative, figures.cumulativeStatus)
    return {
      item: {
        ...rowOf(holding, value),
        portfolio_id: holding.portfolio_id,
        cost_price_status: cost,
        cumulative_pnl_status: cumulativeStatus,
      },
      isHeld: quantity > 0,
      cost_price: quantity > 0 && isMissing(cost),
      cum_pnl: isMissing(cumulativeStatus),
    }
  })
  const unmaintained = considered.filter(({ cost_price, cum_pnl }) =>
    metric === 'cost_price' ? cost_price : metric === 'cum_pnl' ? cum_pnl : cost_price || cum_pnl,
  )
  return {
    items: unmaintained.map(({ item }) => item),
    // A closed position has a cumulative profit, but no cost.
    total: considered.filter(({ isHeld }) => isHeld || metric !== 'cost_price').length,
    cost_unmaintained_count: considered.filter(({ cost_price }) => cost_price).length,
    cumulative_unmaintained_count: considered.filter(({ cum_pnl }) => cum_pnl).length,
    display_currency: currency,
  }
}
