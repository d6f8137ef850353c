import type { HomeStats, HomeTrendResponse, HomeTrendData, RankedAsset } from '@/api/home'
import { formatShare } from '@/utils/format'

/** Converts the backend's responses for home. */

/**
 * Whether the user hasn't recorded anything. False while unknown, after selling everything, and for users with only
 * debts.
 */
export function isEmptyStats(stats: HomeStats | undefined): boolean {
  if (!stats || stats.totalAssets || stats.net_worth != null) return false
  return !stats.topAssets?.length && !stats.distribution?.length
}

/** The minimum number of days for a trend line. */
const minDays = 3

export function toTrendData(response: HomeTrendResponse): HomeTrendData {
  if (response.empty) return { empty: true }
  const categories = response.categories ?? []
  if (categories.length > 0 && categories.length < minDays) {
    return {
      accumulating: true,
      recordedDays: categories.length,
      remainingDays: minDays - categories.length,
    }
  }
  return {
    categories,
    series: [{ name: '总资产', data: response.series?.[0]?.data ?? [] }],
    netWorthSeries: response.net_worth_series,
    liabilitySeries: response.liability_series,
    hasLiability: response.has_liability,
    displayCurrency: response.display_currency || 'CNY',
    displaySeries: response.display_series,
    displayNetWorthSeries: response.display_net_worth_series,
    displayLiabilitySeries: response.display_liability_series,
  }
}

export const isCustomAsset = (asset: RankedAsset) => Boolean(asset.is_custom ?? asset.isCustom)

export function topFive(stats: HomeStats, withCustom: boolean): RankedAsset[] {
  const ranked = stats.allRankAssets ?? stats.topAssets ?? []
  return ranked.filter((asset) => withCustom || !isCustomAsset(asset)).slice(0, 5)
}

const sliceColors = [
  '#1890FF',
  '#91CB74',
  '#FAC858',
  '#EE6666',
  '#73C0DE',
  '#3CA272',
  '#FC8452',
  '#9A60B4',
  '#ea7ccc',
]

export interface HomeSlice {
  name: string
  /** In CNY; `displayValue` is in the user's display currency. */
  value: number
  displayValue?: number | null
  percentage: string
  color: string
}

/** The distribution of total assets over the portfolios, the largest first. Portfolios without value are omitted. */
export function distributionOf({ distribution = [] }: HomeStats): HomeSlice[] {
  return distribution
    .filter(({ value }) => value !== 0)
    .sort((a, b) => b.value - a.value)
    .map(({ name, value, displayValue, percent }, index) => ({
      name,
      value,
      displayValue,
      percentage: formatShare(100 * percent),
      color: sliceColors[index % sliceColors.length] ?? '',
    }))
}
