import type { DistributionSlice, HomeStats, RankedAsset } from '../../../src/api/home'
import type { Account } from '../../accounts/account'
import { exchangeRate } from '../../market/currencies'
import { findInstrument } from '../../market/instruments'
import { fromCny, mainCurrency, showsFxProfit, toDisplayCurrency } from '../display'
import { netWorth } from '../liabilities/netWorth'
import { holdingsOf, listPortfolios, portfolioNames } from '../portfolios/portfolioRecord'
import { ownProfit, pnlMode, totalValue } from '../totals'
import { wealthOf, type Wealth } from '../wealth'

export function homeStats(account: Account): Required<HomeStats> {
  const { book, today } = account
  const currency = mainCurrency(account)
  const wealth = wealthOf(account, currency)
  const totals = wealth.holdings
  const net = netWorth(account, wealth.total)
  const { daily, position, cumulative, original, interest, interestOriginal } = totals
  const ranked = rankedAssets(account, currency, wealth)
  const { X, Y } = totals.positionCoverage
  const fx = showsFxProfit(account) ? totals.fx : undefined
  const counts = totals.cumulativeCounts
  const covered = counts.calibrated + counts.estimated
  return {
    totalAssets: wealth.total.cny,
    displayCurrency: currency,
    displayTotalAssets: wealth.total.display,
    net_worth: net?.cny ?? null,
    displayNetWorth: net?.display ?? null,
    debt_ratio: net?.ratio ?? null,
    ...assetGoal(account, currency),
    currencySummaries: wealth.currencies,
    holdingPnl: daily?.cny ?? null,
    holdingPnlOriginal: ownProfit(totals, 'daily'),
    originalCurrency: original?.currency ?? 'CNY',
    displayHoldingPnl: daily?.display ?? null,
    dailyPnlRate: totals.dailyRate ?? null,
    pnlMode: pnlMode(totals),
    effectiveDate: book.profitDay || today,
    systemEffectiveDate: book.profitDay,
    updatedCount: totals.updated,
    totalCount: totals.priced,
    pendingNoBaselineCount: totals.withoutBaseline,
    positionPnl: position?.cny ?? null,
    positionPnlOriginal: ownProfit(totals, 'position'),
    displayPositionPnl: position?.display ?? null,
    positionPnlRate: totals.positionRate ?? null,
    positionCoveragePercent: Y > 0 ? (X / Y) * 100 : null,
    cumulativePnl: cumulative?.cny ?? null,
    cumulativePnlOriginal: ownProfit(totals, 'cumulative'),
    displayCumulativePnl: cumulative?.display ?? null,
    cumulativeCoverage: cumulative ? covered : null,
    cumulativeCoveragePercent: counts.total > 0 ? (covered / counts.total) * 100 : null,
    fxPnl: fx?.daily ?? null,
    positionFxPnl: fx?.position ?? null,
    cumulativeFxPnl: fx?.cumulative ?? null,
    hasDepositInterest: interest !== undefined,
    depositInterest: interest?.cny ?? null,
    displayDepositInterest: interest?.display ?? null,
    depositInterestOriginal: interestOriginal?.amount ?? null,
    depositInterestCurrency: interestOriginal?.currency ?? null,
    depositInterestDate: interest ? today.slice(5) : '',
    depositInterestCalculated: interest !== undefined,
    distribution: distribution(account, currency, wealth),
    allRankAssets: ranked,
    topAssets: ranked.slice(0, 10),
  }
}

function assetGoal(account: Account, currency: string) {
  const amount = Number(account.setting('asset_goal_amount')) || 0
  const goalCurrency = String(account.setting('asset_goal_currency') ?? '') || 'CNY'
  if (amount <= 0) return { displayAssetGoal: null, assetGoalCurrency: null }
  const { today } = account
  const shown =
    goalCurrency === currency ? amount : fromCny(amount * exchangeRate(goalCurrency, today), currency, today)
  return { displayAssetGoal: shown, assetGoalCurrency: goalCurrency }
}

function rankedAssets(account: Account, currency: string, { shareOf }: Wealth): RankedAsset[] {
  const names = portfolioNames(account)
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
        displayAmount: toDisplayCurrency(currency, value, holding, today),
        percentage: shareOf(value.cny) * 100,
        portfolioNames: names.get(holding.portfolio_id) ?? '',
      }
    })
    .filter(({ amount }) => amount > 0)
    .sort((one, other) => other.amount - one.amount)
}

/** Includes portfolios without value: an empty list would mean that nothing has been recorded. */
function distribution(account: Account, currency: string, wealth: Wealth): DistributionSlice[] {
  const { cash, otherAssets, shareOf } = wealth
  const { book, today } = account
  const slices = listPortfolios(account).map(({ id, name, color }) => {
    const { cny, display } = totalValue(book, holdingsOf(book, id), currency, today)
    return { name, value: cny, displayValue: display, percent: shareOf(cny), color }
  })
  const isCashUsed = book.cash.accounts().some((one) => book.cash.days(one.currency).length)
  const others = [
    ...(isCashUsed ? [{ kind: '现金账户', ...cash, color: '#8C8C8C' }] : []),
    ...otherAssets.map((each) => ({ ...each, color: '#B08D57' })),
  ]
  return [
    ...slices,
    ...others.map(({ kind: name, cny: value, display: displayValue, color }) => ({
      name,
      value,
      displayValue,
      color,
      percent: shareOf(value),
    })),
  ]
}
