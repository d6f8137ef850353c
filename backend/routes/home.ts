import { Hono } from 'hono'
import type { HomeStats, HomeTrendAnswer, RankedAsset } from '../../src/records/home'
import { bookOf, type Book } from '../books/book'
import { cashAccounts, cashSettings, cashValuesOn } from '../books/cash'
import { fromCny, mainCurrency, showIn, sum, userSetting } from '../books/display'
import { holdingsOf, listPortfolios } from '../books/portfolioRecord'
import { totalsOf, type Total } from '../books/totals'
import { rangeStart, recordedSince, totalValues, trendDates } from '../books/trend'
import { userId, type Context } from '../context'
import { exchangeRate } from '../market/currencies'
import { findInstrument } from '../market/instruments'
import { round } from '../market/prices'

export function home(context: Context): Hono {
  const routes = new Hono()
  routes.get('/assets/home-stats', (call) => call.json(homeStats(context, userId(call))))
  routes.get('/assets/trend', (call) =>
    call.json(trend(context, userId(call), call.req.query('time_range') ?? '1m')),
  )
  return routes
}

/** Cash that the user wants counted among the assets; shown as the accounts themselves show it. */
function countedCash(context: Context, owner: string): Total {
  if (!cashSettings(context, owner).include_in_total) return { cny: 0, display: 0 }
  const today = context.clock.today()
  const enabled = cashAccounts(context, owner).filter((account) => account.enabled)
  return {
    cny: sum(enabled.map(({ balance, currency }) => round(balance * exchangeRate(currency, today), 2))),
    display: sum(enabled.map((account) => account.display_balance ?? 0)),
  }
}

function homeStats(context: Context, owner: string): HomeStats {
  const today = context.clock.today()
  const book = bookOf(context, owner)
  const currency = mainCurrency(context, owner)
  const totals = totalsOf(book, book.holdings(), currency, today)
  const cash = countedCash(context, owner)
  const { daily, position, cumulative, original, interest, interestOriginal } = totals
  const totalAssets = sum([totals.value.cny, cash.cny])
  const ranked = rankedAssets(context, owner, book, currency, totalAssets)
  const { X, Y } = totals.positionCoverage
  const counts = totals.cumulativeCounts
  const covered = counts.calibrated + counts.estimated
  return {
    totalAssets,
    displayCurrency: currency,
    displayTotalAssets: sum([totals.value.display, cash.display]),
    net_worth: null,
    displayNetWorth: null,
    debt_ratio: null,
    ...assetGoal(context, owner, currency),
    currencySummaries: totals.currencies,
    holdingPnl: daily?.cny ?? null,
    holdingPnlOriginal: original ? (original.daily ?? null) : (daily?.cny ?? null),
    originalCurrency: original?.currency ?? 'CNY',
    displayHoldingPnl: daily?.display ?? null,
    dailyPnlRate: totals.dailyRate ?? null,
    pnlMode: totals.updated < totals.priced ? 'live' : 'settled',
    effectiveDate: totals.priceDate || today,
    systemEffectiveDate: totals.priceDate,
    updatedCount: totals.updated,
    totalCount: totals.priced,
    pendingNoBaselineCount: totals.withoutBaseline,
    positionPnl: position?.cny ?? null,
    positionPnlOriginal: original ? (original.position ?? null) : (position?.cny ?? null),
    displayPositionPnl: position?.display ?? null,
    positionPnlRate: totals.positionRate ?? null,
    positionCoveragePercent: Y > 0 ? round((X / Y) * 100, 1) : null,
    cumulativePnl: cumulative?.cny ?? null,
    cumulativePnlOriginal: original ? (original.cumulative ?? null) : (cumulative?.cny ?? null),
    displayCumulativePnl: cumulative?.display ?? null,
    cumulativeCoverage: cumulative ? covered : null,
    cumulativeCoveragePercent: counts.total > 0 ? round((covered / counts.total) * 100, 1) : null,
    fxPnl: currency === 'CNY' ? totals.fx.daily : null,
    positionFxPnl: currency === 'CNY' ? totals.fx.position : null,
    cumulativeFxPnl: currency === 'CNY' ? totals.fx.cumulative : null,
    hasDepositInterest: interest !== undefined,
    depositInterest: interest?.cny ?? null,
    displayDepositInterest: interest?.display ?? null,
    depositInterestOriginal: interestOriginal?.amount ?? null,
    depositInterestCurrency: interestOriginal?.currency ?? null,
    depositInterestDate: interest ? today.slice(5) : '',
    depositInterestCalculated: interest !== undefined,
    distribution: distribution(context, owner, book, currency, totalAssets),
    allRankAssets: ranked,
    topAssets: ranked.slice(0, 10),
  }
}

function assetGoal(context: Context, owner: string, currency: string): Partial<HomeStats> {
  const amount = Number(userSetting(context, owner, 'asset_goal_amount')) || 0
  const goalCurrency = String(userSetting(context, owner, 'asset_goal_currency') ?? '') || 'CNY'
  if (amount <= 0) return { displayAssetGoal: null, assetGoalCurrency: null }
  const today = context.clock.today()
  const shown =
    goalCurrency === currency ? amount : fromCny(amount * exchangeRate(goalCurrency, today), currency, today)
  return { displayAssetGoal: shown, assetGoalCurrency: goalCurrency }
}

function rankedAssets(
  context: Context,
  owner: string,
  book: Book,
  currency: string,
  total: number,
): RankedAsset[] {
  const names = new Map(listPortfolios(context, owner).map(({ id, name }) => [id, name]))
  return book
    .holdings()
    .map((holding): RankedAsset => {
      const instrument = findInstrument(holding.system_asset_id)
      const { value } = book.valuation(holding)
      return {
        id: holding.id,
        name: holding.name,
        alias: holding.alias,
        display_name: instrument?.displayName ?? null,
        code: instrument?.code ?? '',
        type: holding.type,
        market: instrument?.market ?? null,
        invest_type: instrument?.investType ?? null,
        is_hk_connect: holding.is_hk_connect,
        is_custom: !instrument,
        amount: value.cny,
        displayAmount: showIn(currency, value, holding, context.clock.today()),
        percentage: total > 0 ? round((value.cny / total) * 100, 2) : 0,
        portfolioNames: names.get(holding.portfolio_id) ?? '',
      }
    })
    .filter(({ amount }) => amount > 0)
    .sort((one, other) => other.amount - one.amount)
}

function distribution(context: Context, owner: string, book: Book, currency: string, total: number) {
  const today = context.clock.today()
  const slices = listPortfolios(context, owner).map((portfolio) => {
    const { value } = totalsOf(book, holdingsOf(book, portfolio.id), currency, today)
    const percent = total > 0 ? round(value.cny / total, 4) : 0
    return {
      name: portfolio.name,
      value: value.cny,
      displayValue: value.display,
      percent,
      color: portfolio.color,
    }
  })
  const cash = countedCash(context, owner)
  if (cash.cny > 0) {
    const percent = total > 0 ? round(cash.cny / total, 4) : 0
    slices.push({
      name: '现金账户',
      value: cash.cny,
      displayValue: cash.display,
      percent,
      color: '#8C8C8C',
    })
  }
  return slices.filter(({ value }) => value > 0)
}

function trend(context: Context, owner: string, range: string): HomeTrendAnswer {
  const today = context.clock.today()
  const book = bookOf(context, owner)
  const holdings = book.holdings()
  const traced = userSetting(context, owner, 'total_trend_trace_history')
  const withEarlier = [true, 'true', 'True', 1, '1'].includes(traced as string)
  const begun = holdings.flatMap((holding) => recordedSince(book, holding, withEarlier) ?? [])
  if (!begun.length) return { empty: true }
  const first = begun.reduce((earliest, date) => (date < earliest ? date : earliest))
  const start = rangeStart(range, today)
  const dates = trendDates(start > first ? start : first, today)
  const totals = totalValues(book, holdings, dates, withEarlier)
  if (cashSettings(context, owner).include_in_total) {
    const cash = cashValuesOn(context, owner, dates, withEarlier)
    cash.forEach((value, place) => (totals[place] = sum([totals[place]!, value])))
  }
  const currency = mainCurrency(context, owner)
  const shown = totals.map((total, place) => fromCny(total, currency, dates[place]!))
  // The last point is the total that stands above the chart.
  const { value } = totalsOf(book, holdings, currency, today)
  const cash = countedCash(context, owner)
  totals[totals.length - 1] = sum([value.cny, cash.cny])
  shown[shown.length - 1] = sum([value.display, cash.display])
  return {
    empty: false,
    categories: dates,
    series: [{ name: '总资产', data: totals }],
    net_worth_series: null,
    liability_series: null,
    has_liability: false,
    display_currency: currency,
    display_series: currency === 'CNY' ? null : [{ name: '总资产', data: shown }],
    display_net_worth_series: null,
    display_liability_series: null,
  }
}
