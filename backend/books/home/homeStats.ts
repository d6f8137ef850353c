import type { HomeStats, RankedAsset } from '../../../src/records/home'
import { round } from '../../../src/records/numbers'
import type { Account } from '../../account'
import { exchangeRate } from '../../market/currencies'
import { findInstrument } from '../../market/instruments'
import { cashAccounts, cashSettings } from '../cash/cash'
import { fromCny, mainCurrency, showIn, sum } from '../display'
import { holdingsOf, listPortfolios } from '../portfolios/portfolioRecord'
import { totalsOf, type Total } from '../totals'

/** Cash that the user wants counted among the assets; shown as the accounts themselves show it. */
export function countedCash(account: Account): Total {
  if (!cashSettings(account).include_in_total) return { cny: 0, display: 0 }
  const { today } = account
  const enabled = cashAccounts(account).filter((cash) => cash.enabled)
  return {
    cny: sum(enabled.map(({ balance, currency }) => round(balance * exchangeRate(currency, today), 2))),
    display: sum(enabled.map((cash) => cash.display_balance ?? 0)),
  }
}

export function homeStats(account: Account): HomeStats {
  const { book, today } = account
  const currency = mainCurrency(account)
  const totals = totalsOf(book, book.holdings(), currency, today)
  const cash = countedCash(account)
  const { daily, position, cumulative, original, interest, interestOriginal } = totals
  const totalAssets = sum([totals.value.cny, cash.cny])
  const ranked = rankedAssets(account, currency, totalAssets)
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
    ...assetGoal(account, currency),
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
    distribution: distribution(account, currency, totalAssets),
    allRankAssets: ranked,
    topAssets: ranked.slice(0, 10),
  }
}

function assetGoal(account: Account, currency: string): Partial<HomeStats> {
  const amount = Number(account.setting('asset_goal_amount')) || 0
  const goalCurrency = String(account.setting('asset_goal_currency') ?? '') || 'CNY'
  if (amount <= 0) return { displayAssetGoal: null, assetGoalCurrency: null }
  const { today } = account
  const shown =
    goalCurrency === currency ? amount : fromCny(amount * exchangeRate(goalCurrency, today), currency, today)
  return { displayAssetGoal: shown, assetGoalCurrency: goalCurrency }
}

function rankedAssets(account: Account, currency: string, total: number): RankedAsset[] {
  const names = new Map(listPortfolios(account).map(({ id, name }) => [id, name]))
  const { book, today } = account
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
        displayAmount: showIn(currency, value, holding, today),
        percentage: total > 0 ? round((value.cny / total) * 100, 2) : 0,
        portfolioNames: names.get(holding.portfolio_id) ?? '',
      }
    })
    .filter(({ amount }) => amount > 0)
    .sort((one, other) => other.amount - one.amount)
}

function distribution(account: Account, currency: string, total: number) {
  const { book, today } = account
  const slices = listPortfolios(account).map((portfolio) => {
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
  const cash = countedCash(account)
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
