import { readItem, removeItem, storageKeys, writeItem } from '@/platform/storage'
import { isCopy, resolveUserId, userScopedKey, type User } from './storage'

export { resolveUserId }

/** A copy of a server's answer, shown at once while a fresh one is on its way. */
interface SwrCacheEntry<T = unknown> {
  data: T
  timestamp: number
  owner: string
}

/** The copies that go when their user signs out. */
const userCacheKeys = [
  'config_summary_cache',
  'portfolio_list_cache',
  'portfolio_detail_cache',
  'custom_charts_cache',
  'profit_tab_cache',
  'config_tab_cache',
  'rebalance_plans_cache',
  'rebalance_plan_detail_cache',
  'index_cost_plans_cache',
  'index_cost_detail_cache',
  'index_cost_overview_cache',
  'index_analysis_overview_cache',
  'index_analysis_detail_cache',
  'pending_tx_cache',
  'daily_quote_cache',
  'cash_account_cache',
  'insurance_list_cache',
]

function guarded<T>(key: string, failure: string, work: () => T): T | null {
  try {
    return work()
  } catch (error) {
    console.warn(`[swrCache] ${failure}:`, key, error)
    return null
  }
}

export function readSwrCache<T>(key: string, user: User): { data: T; timestamp: number } | null {
  const owner = resolveUserId(user)
  if (!owner) return null
  const entry = guarded(key, '读取缓存失败', () => readItem(userScopedKey(key, user))) as Partial<
    SwrCacheEntry<T>
  > | null
  if (typeof entry !== 'object' || entry?.owner !== owner) return null
  if (entry.data === undefined || entry.data === null) return null
  return { data: entry.data, timestamp: entry.timestamp ?? 0 }
}

export function writeSwrCache(key: string, user: User, data: unknown): void {
  const owner = resolveUserId(user)
  if (!owner) return
  const entry: SwrCacheEntry = { data, timestamp: Date.now(), owner }
  guarded(key, '写入缓存失败', () => writeItem(userScopedKey(key, user), entry))
}

export function removeSwrCache(key: string, user: User): void {
  guarded(key, '移除缓存失败', () => removeItem(userScopedKey(key, user)))
}

export function clearUserSwrCaches(user: User): void {
  for (const key of userCacheKeys) removeSwrCache(key, user)
  const owner = resolveUserId(user)
  if (!owner) return
  // No figure waits on the device for its user's return, whatever area or single holding it is of.
  const copies = storageKeys().filter((key) => isCopy(key) && key.endsWith(`::${owner}`))
  for (const key of copies) guarded(key, '移除缓存失败', () => removeItem(key))
}
