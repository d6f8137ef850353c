import { round, sum } from '../../../src/api/numbers'
import type { MaintenanceReport, ProfitMetric, ProfitOverview, ProfitTrend } from '../../../src/api/profit'
import type { CoverageCounts } from '../../../src/api/profitRanks'
import type { Account } from '../../accounts/account'
import { findInstrument } from '../../market/instruments'
import { isMoneyMarketFund } from '../../market/prices'
import { mainCurrency, showsFxProfit } from '../display'
import { groupBy } from '../groupBy'
import { listPortfolios } from '../portfolios/portfolioRecord'
import { totalsOf, type Total } from '../totals'
import { rangeStart } from '../trend'
import type { Valuation } from '../valuation'
import { holdingsIn, trendDays } from './profitDays'
import { toFraction } from './rankingRows'

export function profitOverview(account: Account, portfolioId?: string): ProfitOverview {
  const { book, today } = account
  const currency = mainCurrency(account)
  const holdings = holdingsIn(account, portfolioId)
  const totals = totalsOf(book, holdings, currency, today)
  const { position, cumulative, fx } = totals
  const { X: maintained, Y: all } = totals.positionCoverage
  const foreign = holdings.filter(({ original_currency }) => original_currency !== 'CNY')
  const parts = [...groupBy(foreign, ({ original_currency }) => original_currency)].map(
    ([original, group]) => {
      const part = totalsOf(book, group, currency, today).fx
      return {
        currency: original,
        total_fx_pnl: part.position ?? null,
        cumulative_fx_pnl: part.cumulative ?? null,
      }
    },
  )
  const isSplit = showsFxProfit(account)
  return {
    latest_date: totals.priceDate,
    total_pnl: position?.cny ?? null,
    total_pnl_original: position?.cny ?? null,
    display_total_pnl: position?.display ?? null,
    return_rate: toFraction(totals.positionRate),
    cumulative_pnl: cumulative?.cny ?? null,
    cumulative_pnl_original: cumulative?.cny ?? null,
    display_cumulative_pnl: cumulative?.display ?? null,
    cost_coverage: all ? round(maintained / all, 4) : null,
    maintained_assets: maintained,
    total_assets: all,
    // Always CNY, even if all holdings share another currency, to match the trends and rankings on the same page.
    currency: 'CNY',
    is_original_currency: false,
    display_currency: currency,
    total_fx_pnl: isSplit && parts.some((part) => part.total_fx_pnl) ? fx.position! : null,
    cumulative_fx_pnl: isSplit && parts.some((part) => part.cumulative_fx_pnl) ? fx.cumulative! : null,
    fx_pnl_by_currency: isSplit ? parts : null,
    portfolios: [
      { id: 'all', name: '全部组合' },
      ...listPortfolios(account).map(({ id, name }) => ({ id, name })),
    ],
  }
}

/**
 * The trend of a profit. Its last value is the current total. Custom assets have no history, so their profit is added
 * to every day. Without any known profit, the trend is empty.
 */
export function profitTrend(
  account: Account,
  { range, metric, portfolioId }: { range: string; metric: ProfitMetric; portfolioId?: string },
): ProfitTrend {
  const { book, today } = account
  const currency = mainCurrency(account)
  const totalOf = (holdings = holdingsIn(account, portfolioId)): Total | undefined => {
    const totals = totalsOf(book, holdings, currency, today)
    return metric === 'holding' ? totals.position : totals.cumulative
  }
  const none: Total = { cny: 0, display: 0 }
  const total = totalOf()
  const now = total ?? none
  const byHand =
    totalOf(holdingsIn(account, portfolioId).filter((holding) => !holding.system_asset_id)) ?? none
  const from = range === 'all' ? undefined : rangeStart(range, today)
  const priced = trendDays(account, metric, { portfolioId, from })
  const days = total || priced.some(({ cny }) => cny) ? priced : []
  const line = (total: keyof Total) => ({
    name: metric === 'holding' ? '持仓收益' : '累计收益',
    data: days.map((day) => (day.date === today ? now[total] : sum([day[total], byHand[total]]))),
  })
  return {
    latest_date: days.at(-1)?.date ?? '',
    categories: days.map(({ date }) => date),
    series: days.length ? [line('cny')] : [],
    display_series: days.length ? [line('display')] : [],
    currency: 'CNY',
    display_currency: currency,
  }
}

/**
 * Returns how many holdings have a position profit and a cumulative profit, and why the others have none. Excludes
 * custom assets.
 */
export function maintenanceReport(account: Account, portfolioId?: string): MaintenanceReport {
  const listed = holdingsIn(account, portfolioId).flatMap((holding) => {
    const instrument = findInstrument(holding.system_asset_id)
    if (!instrument) return []
    return { holding, figures: account.book.valuation(holding), isCash: isMoneyMarketFund(instrument) }
  })
  const count = (
    considered: typeof listed,
    isOn: (one: (typeof listed)[number]) => boolean,
    figure: (figures: Valuation) => unknown,
  ): CoverageCounts => {
    const assets = considered.filter(({ isCash }) => !isCash)
    const enabled = assets.filter(isOn)
    const computed = enabled.filter(({ figures }) => figure(figures)).length
    return {
      total: assets.length,
      enabled: enabled.length,
      disabled: assets.length - enabled.length,
      computed,
      uncomputed: enabled.length - computed,
      cash: considered.length - assets.length,
    }
  }
  const held = listed.filter(({ figures }) => figures.quantity > 0)
  return {
    cost: count(
      held,
      ({ holding }) => holding.enable_cost_pnl,
      ({ position }) => position,
    ),
    cum: count(
      listed,
      ({ holding }) => holding.enable_cumulative_pnl,
      ({ cumulative }) => cumulative,
    ),
  }
}
