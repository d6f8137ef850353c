import { useAnswer } from '@/composables/useAnswer'
import { getUserStats, type UserStats } from '@/records/account'
import { useUserStore } from '@/stores/user'
import { readSwrCache, writeSwrCache } from '@/utils/swrCache'

const cacheKey = 'user_stats_cache'

/** The three counts of the signed-in user's ledger: the last known ones at once, then those of today. */
export function useUserStats() {
  const user = useUserStore()
  return useAnswer('user stats', () => ({}), getUserStats, {
    copy: {
      read: () => readSwrCache<UserStats>(cacheKey, user.userInfo),
      keep: (_, stats) => writeSwrCache(cacheKey, user.userInfo, stats),
    },
  })
}
