import { useChartCacheStore } from '@/stores/chartCache'
import { useUserStore } from '@/stores/user'
import { resolveUserId, storage } from '@/utils/storage'

/** How other areas tell the home tab that its figures no longer hold. */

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

/** True once after each time the figures were invalidated. */
export function consumeHomeStatsDirty(): boolean {
  const { isLoggedIn, userInfo } = useUserStore()
  if (!isLoggedIn || !resolveUserId(userInfo)) return false
  try {
    if (!storage.get('home_stats_dirty', userInfo)) return false
    storage.remove('home_stats_dirty', userInfo)
    return true
  } catch (error) {
    console.warn('[homeStatsCache] 读取失效标记失败', error)
    return false
  }
}
