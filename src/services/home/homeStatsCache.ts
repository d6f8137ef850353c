import type { TimeRange } from '@/records/charts'
import type { HomeStats, HomeTrendData } from '@/records/home'
import { useChartCacheStore } from '@/stores/chartCache'
import { useUserStore } from '@/stores/user'
import { readAnalysisDirtyAt } from '@/utils/dataInvalidation'
import { resolveUserId, storage } from '@/utils/storage'
import { demoData } from './demoFigures'
import { isEmptyStats } from './homeFigures'

/** The figures of the home tab as the device remembers them: total and trend lie in one entry of their user. */

export interface HomeStatsCacheEntry {
  stats: HomeStats
  /** Nothing was recorded yet: the stats are those of the demo. */
  isDemoMode: boolean
  trendData: HomeTrendData | null
  trendTimeRange: string
  /** When the stats were asked for, in milliseconds. */
  timestamp: number
}

export const statsFreshFor = 60_000
export const trendFreshFor = 5 * 60_000

/** For the next start; what another page changed since the figures were asked for makes them old. */
function readEntry(): HomeStatsCacheEntry | undefined {
  const { userInfo } = useUserStore()
  const entry = storage.get('home_stats_cache', userInfo) as HomeStatsCacheEntry | undefined
  if (!entry?.stats) return undefined
  const { homeData, restoreHomeData } = useChartCacheStore()
  if (!homeData.stats) restoreHomeData(entry)
  const changedAt = Math.max(readAnalysisDirtyAt(), Number(storage.get('home_stats_dirty', userInfo)) || 0)
  return entry.timestamp > changedAt ? entry : { ...entry, timestamp: 0 }
}

/** Stats and trend come one after the other, and each is kept beside the newest of the other. */
function keepEntry(timestamp: number): void {
  const { stats, isDemoMode, trendData, trendTimeRange } = useChartCacheStore().homeData
  if (!stats) return
  const entry: HomeStatsCacheEntry = { stats, isDemoMode, trendData, trendTimeRange, timestamp }
  try {
    storage.set('home_stats_cache', entry, useUserStore().userInfo)
  } catch (error) {
    console.warn('保存首页缓存失败:', error)
  }
}

const isInMainCurrency = (currency?: string) => (currency || 'CNY') === useUserStore().mainCurrency

export const statsCopy = {
  read() {
    const entry = readEntry()
    if (!entry) return undefined
    const { stats, isDemoMode, timestamp } = entry
    if (isDemoMode) return { data: { totalAssets: 0 }, timestamp }
    return isInMainCurrency(stats.displayCurrency) ? { data: stats, timestamp } : undefined
  },
  keep(_: object, stats: HomeStats, askedAt: number) {
    const isDemo = isEmptyStats(stats)
    useChartCacheStore().setHomeStats(isDemo ? demoData.homeStats : stats, isDemo)
    keepEntry(askedAt)
  },
}

export const trendCopy = {
  read({ time_range: range }: { time_range: TimeRange }) {
    const entry = readEntry()
    if (!entry?.trendData || entry.trendTimeRange !== range) return undefined
    const { stats, trendData, timestamp } = entry
    if (!isInMainCurrency(trendData.displayCurrency ?? stats.displayCurrency)) return undefined
    // Its own age isn't known: it is asked for anew together with the stats beside it.
    return { data: trendData, timestamp: timestamp + statsFreshFor - trendFreshFor }
  },
  keep({ time_range: range }: { time_range: TimeRange }, trend: HomeTrendData) {
    const { timestamp = 0 } = readEntry() ?? {}
    useChartCacheStore().setTrendData(trend, range)
    keepEntry(timestamp)
  },
}

/** For areas whose writes move the user's totals. */
export function invalidateHomeStatsCache(): void {
  const { isLoggedIn, userInfo } = useUserStore()
  if (!isLoggedIn || !resolveUserId(userInfo)) return
  useChartCacheStore().clearHomeCache()
  try {
    storage.remove('home_stats_cache', userInfo)
    storage.set('home_stats_dirty', Date.now(), userInfo)
  } catch (error) {
    console.warn('[homeStatsCache] 失效首页缓存失败', error)
  }
}
