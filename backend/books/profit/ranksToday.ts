import type { AssetUpdateStatus, TodayProfitRanking } from '../../../src/api/profitRanks'
import type { Account } from '../../accounts/account'
import { findInstrument } from '../../market/instruments'
import { mainCurrency } from '../display'
import { arrangedHoldings, holdingsOf, portfolioNames } from '../portfolios/portfolioRecord'
import { missingProfitReason, priceProgress } from '../profitDay'
import { pnlMode, totalsOf } from '../totals'
import { dayDetail } from './dayDetail'

/** The ranking of the latest day, with the holdings whose profit isn't known yet. */
export function rankToday(account: Account): TodayProfitRanking {
  const { book, today } = account
  const all = book.holdings()
  const totals = totalsOf(book, all, mainCurrency(account), today)
  const waiting = all.filter((holding) => missingProfitReason(book, holding, today))
  const detail = dayDetail(account, book.profitDay || today, waiting, (id) => {
    const { updated, priced } = priceProgress(book, holdingsOf(book, id), today)
    return { updated_count: updated, total_count: priced }
  })
  return {
    ...detail,
    effective_date: book.profitDay,
    pnl_mode: pnlMode(totals),
    updated_count: totals.updated,
    total_count: totals.priced,
    pending_no_baseline_count: totals.withoutBaseline,
  }
}

export function updateStatus(account: Account): AssetUpdateStatus {
  const { book, today } = account
  const names = portfolioNames(account)
  const { priced, updated } = priceProgress(book, book.holdings(), today)
  const pending = arrangedHoldings(account).flatMap((holding) => {
    const reason = missingProfitReason(book, holding, today)
    if (!reason) return []
    return {
      asset_id: holding.id,
      asset_name: book.nameOf(holding),
      asset_code: findInstrument(holding.system_asset_id)!.code,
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
