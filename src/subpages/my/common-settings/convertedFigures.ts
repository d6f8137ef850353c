import { useChartCacheStore } from '@/stores/chartCache'
import { useUserStore } from '@/stores/user'
import { storage } from '@/utils/storage'
import { clearUserSwrCaches } from '@/utils/swrCache'

/** Figures kept on the device were worked out for the old setting: pages load them anew. */
export function forgetConvertedFigures(): void {
  const user = useUserStore().userInfo
  useChartCacheStore().clearAllCache()
  clearUserSwrCaches(user)
  storage.remove('home_stats_cache', user)
  storage.remove('dividend_brief_cache_v2', user)
}
