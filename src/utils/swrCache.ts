import { readItem, removeItem, storageKeys, writeItem } from '@/platform/storage'
import { isCacheKey, resolveUserId, userScopedKey, type User } from './storage'

/** A response saved on the device, shown until the backend has responded. */
interface SwrCacheEntry<T = unknown> {
  data: T
  timestamp: number
  owner: string
}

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

/**
 * The storage key of a response. It contains the endpoint's path, which decides which writes make the response stale.
 */
export const persistedQueryKey = (name: string, path: string) => `answer_cache:${name}@${path}`

/** Deletes saved responses that a write made stale, so that the next start doesn't show them. */
export function removePersistedQueries(isOld: (path: string) => boolean): void {
  for (const key of storageKeys()) {
    const path = /^answer_cache:[^@]*@(.*)::/.exec(key)?.[1]
    if (path && isOld(path)) guarded(key, '移除缓存失败', () => removeItem(key))
  }
}

/** Deletes all saved responses of a user. */
export function clearUserSwrCaches(user: User): void {
  const owner = resolveUserId(user)
  const end = `::${owner}`
  const copies = storageKeys().filter((key) => owner && isCacheKey(key) && key.endsWith(end))
  copies.forEach((key) => removeSwrCache(key.slice(0, -end.length), user))
}
