import { shallowRef, watch } from 'vue'
import { stale, useLatest } from '@/composables/useLatest'
import { onShow } from '@/platform/pageLife'
import type { UserStats } from '@/records/account'
import { getUserStats } from '@/services/account/userStats'
import { useUserStore } from '@/stores/user'
import { readSwrCache, resolveUserId, writeSwrCache } from '@/utils/swrCache'

const cacheKey = 'user_stats_cache'

function withDefaults(stats?: Partial<UserStats> | null): UserStats {
  return {
    portfolioCount: stats?.portfolioCount || 0,
    assetCount: stats?.assetCount || 0,
    usageDays: stats?.usageDays || 1,
  }
}

/** The three counts of the signed-in user's ledger: the last known ones at once, then those of today. */
export function useUserStats() {
  const user = useUserStore()
  const { ask } = useLatest()
  const stats = shallowRef(withDefaults())
  const loading = shallowRef(false)

  const readCache = () => readSwrCache<UserStats>(cacheKey, user.userInfo)?.data

  async function load() {
    if (!user.isLoggedIn) return
    const owner = user.userInfo
    const cached = readCache()
    if (cached) stats.value = withDefaults(cached)
    loading.value = true
    try {
      const answer = await ask(getUserStats())
      if (answer === stale) return
      if (answer) {
        stats.value = withDefaults(answer)
        writeSwrCache(cacheKey, owner, stats.value)
      }
    } catch (error) {
      console.error('Failed to load user stats:', error)
    }
    loading.value = false
  }

  // Counts belong to one user: the next one never sees them.
  watch(
    () => resolveUserId(user.userInfo),
    () => {
      stats.value = withDefaults(readCache())
      loading.value = false
      void load()
    },
  )
  onShow(load)

  return { stats, loading }
}
