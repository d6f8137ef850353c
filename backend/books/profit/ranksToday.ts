import type { AssetUpdateStatus, TodayProfitRanking } from '../../../src/records/profitRanks'
import type { Account } from '../../account'
import { findInstrument } from '../../market/instruments'
import { latestQuote } from '../../market/prices'
import { mainCurrency } from '../display'
import { arrangedHoldings, holdingsOf, portfolioNames } from '../portfolios/portfolioRecord'
import { rateOf } from '../rates'
import type { Holding } from '../holding'
import { awaits, countedOf, pnlMode, priceProgress, totalsOf, type Total } from '../totals'
import { wealthOf } from '../wealth'
import { contributionsOf } from './contributions'
import { fraction } from './rankedHoldings'

/** The day's profit has one rate wherever it stands: that on the whole beside it. */
const rateOn = (profit: number | null, whole: Total) => fraction(rateOf(profit ?? undefined, whole.display))

/** The newest profit of each holding, which together are the daily profit of the home tab. */
export function rankToday(account: Account): TodayProfitRanking {
  const { book, today } = account
  const all = book.holdings()
  const totalsIn = (holdings: Holding[]) => totalsOf(book, holdings, mainCurrency(account), today)
  const totals = totalsIn(all)
  const days = all.flatMap((holding) => {
    const instrument = findInstrument(holding.system_asset_id)
    const figures = book.valuation(holding)
    if (!instrument || (!figures.daily && figures.quantity === 0)) return []
    const { date } = latestQuote(instrument, today)
    return { holding, figures, date: figures.daily && date !== totals.priceDate ? date : undefined }
  })
  const found = contributionsOf(account, today, days, (id, profit) => {
    const holdings = holdingsOf(book, id)
    const { value } = totalsIn(holdings)
    const { updated, priced } = priceProgress(countedOf(book, holdings), today, totals.priceDate)
    return {
      amount: value.cny,
      display_amount: value.display,
      return_rate: rateOn(profit, value),
      updated_count: updated,
      total_count: priced,
    }
  })
  return {
    ...found,
    total_return_rate: rateOn(found.display_total_pnl, wealthOf(account, mainCurrency(account)).total),
    date: totals.priceDate || today,
    effective_date: totals.priceDate,
    pnl_mode: pnlMode(totals),
    updated_count: totals.updated,
    total_count: totals.priced,
    pending_no_baseline_count: totals.withoutBaseline,
  }
}

export function updateStatus(account: Account): AssetUpdateStatus {
  const { book, today } = account
  const names = portfolioNames(account)
  const { priced, updated, priceDate } = priceProgress(countedOf(book, book.holdings()), today)
  const pending = arrangedHoldings(account).flatMap((holding) => {
    const figures = book.valuation(holding)
    const instrument = findInstrument(holding.system_asset_id)
    const reason =
      instrument && figures.quantity > 0 ? awaits({ holding, figures }, priceDate, today) : undefined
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
