import type { TimeRange } from '@/records/charts'
import type { CashSummary } from '@/records/cash'
import type { HomeStats, HomeTrendAnswer, HomeTrendData, RankedAsset, RefreshAllAnswer } from '@/records/home'
import { request, unwrapApiData, type RequestOptions } from '@/utils/request'

/** What the home tab asks for, and what it makes of the answers. */

type Display = Pick<RequestOptions, 'errorDisplay'>

/** What the home tab keeps on the device for its next start. */
export interface HomeStatsCacheEntry {
  stats: HomeStats
  isDemoMode: boolean
  trendData: HomeTrendData | null
  trendTimeRange: string
  /** When the figures were asked for, in milliseconds. */
  timestamp: number
}

export function getHomeStats(options: Display = {}): Promise<HomeStats | null> {
  return request({ url: '/assets/home-stats', ...options })
}

export async function getHomeTrend(range: TimeRange, options: Display = {}): Promise<HomeTrendData> {
  const answer = await request<HomeTrendAnswer | null>({
    url: '/assets/trend',
    params: { time_range: range },
    ...options,
  })
  return toTrendData(answer ?? {})
}

export async function getCashSummary(): Promise<CashSummary | undefined> {
  return unwrapApiData(await request({ url: '/cash/summary', errorDisplay: 'silent' }), 'accounts')
}

/** Asks the backend for the newest price of every holding; asking twice does no harm. */
export function refreshAllPrices(): Promise<RefreshAllAnswer> {
  return request({ url: '/portfolios/refresh-all', method: 'POST', data: {}, idempotent: true })
}

/** Nothing is recorded yet. */
export function isEmptyStats(stats: HomeStats | null): boolean {
  return !stats?.totalAssets && !stats?.topAssets?.length
}

/** So many days make a line. */
const fewestDays = 3

export function toTrendData(answer: HomeTrendAnswer): HomeTrendData {
  if (answer.empty) return { empty: true }
  const categories = answer.categories ?? []
  if (categories.length > 0 && categories.length < fewestDays) {
    return {
      accumulating: true,
      recordedDays: categories.length,
      remainingDays: fewestDays - categories.length,
    }
  }
  return {
    categories,
    series: [{ name: '总资产', data: answer.series?.[0]?.data ?? [] }],
    netWorthSeries: answer.net_worth_series,
    liabilitySeries: answer.liability_series,
    hasLiability: answer.has_liability,
    displayCurrency: answer.display_currency || 'CNY',
    displaySeries: answer.display_series,
    displayNetWorthSeries: answer.display_net_worth_series,
    displayLiabilitySeries: answer.display_liability_series,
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
  /** In CNY; `displayValue` in the user's display currency. */
  value: number
  displayValue?: number | null
  percentage: string
  color: string
}

/** How total assets split over the portfolios, the largest first. */
export function distributionOf({ distribution = [] }: HomeStats): HomeSlice[] {
  return [...distribution]
    .sort((a, b) => b.value - a.value)
    .map(({ name, value, displayValue, percent }, index) => ({
      name,
      value,
      displayValue,
      percentage: (100 * percent).toFixed(1),
      color: sliceColors[index % sliceColors.length] ?? '',
    }))
}
