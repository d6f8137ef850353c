import type { AssetUpdateStatus, TodayProfitRanking } from '../../../src/records/profitRanks'
import type { Account } from '../../account'
import { findInstrument } from '../../market/instruments'
import { latestQuote } from '../../market/prices'
import { mainCurrency } from '../display'
import { arrangedHoldings, holdingsOf, listPortfolios } from '../portfolios/portfolioRecord'
import { awaits, pnlMode, totalsOf } from '../totals'
import { contributionsOf } from './contributions'

/** The newest profit of each holding, which together are the daily profit of the home tab. */
export function rankToday(account: Account): TodayProfitRanking {
  const { book, today } = account
  const all = book.holdings()
  const progress = (holdings = all) => totalsOf(book, holdings, mainCurrency(account), today)
  const totals = progress()
  const days = all.flatMap((holding) => {
    const instrument = findInstrument(holding.system_asset_id)
    const figures = book.valuation(holding)
    if (!instrument || (!figures.daily && figures.quantity === 0)) return []
    const { date } = latestQuote(instrument, today)
    return { holding, figures, date: figures.daily && date !== totals.priceDate ? date : undefined }
  })
  const found = contributionsOf(account, today, days)
  const counted = <Row extends { id: string }>(row: Row) => {
    const { value, updated, priced } = progress(holdingsOf(book, row.id))
    // With what has no price of the day, so that a portfolio is worth the same everywhere.
    const worth = { amount: value.cny, display_amount: value.display }
    return { ...row, ...worth, updated_count: updated, total_count: priced }
  }
  const { profit_top, loss_top, pending = [] } = found.portfolio_breakdown
  return {
    ...found,
    date: totals.priceDate || today,
    effective_date: totals.priceDate,
    pnl_mode: pnlMode(totals),
    updated_count: totals.updated,
    total_count: totals.priced,
    pending_no_baseline_count: totals.withoutBaseline,
    portfolio_breakdown: {
      profit_top: profit_top.map(counted),
      loss_top: loss_top.map(counted),
      pending: pending.map(counted),
    },
  }
}

export function updateStatus(account: Account): AssetUpdateStatus {
  const { book, today } = account
  const names = new Map(listPortfolios(account).map(({ id, name }) => [id, name]))
  const { priced, updated } = totalsOf(book, book.holdings(), mainCurrency(account), today)
  const pending = arrangedHoldings(account).flatMap((holding) => {
    const figures = book.valuation(holding)
    const instrument = findInstrument(holding.system_asset_id)
    const reason = instrument && figures.quantity > 0 ? awaits({ holding, figures }, today) : undefined
    if (!instrument || !reason) return []
    return {
      asset_id: holding.id,
      asset_name: book.nameOf(holding),
      asset_code: instrument.code,
      portfolio_id: holding.portfolio_id,
      portfolio_name: names.get(holding.portfolio_id) ?? '',
      reason,
    }
  })
  return {
    total_count: priced,
    updated_count: updated,
    pending_count: pending.length,
    pending_assets: pending,
  }
}
