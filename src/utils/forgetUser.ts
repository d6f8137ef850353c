import { dropSavedFiles, savedFileNames } from '@/platform/savedFiles'
import { removeItem, storageKeys } from '@/platform/storage'
import { resolveUserId, type User } from './storage'

/** Kept for the device, but they name what was in the user's books. */
const ofTheBooks = [
  'rebalance_last_plan_id',
  'rebalance_expanded_',
  'statement_preview_payload',
  'asset_market_value_line_prefs',
  'analytics_user_id',
]

/**
 * Whose account is gone leaves nothing on the device: no figures, and no drafts with their pictures. How the app looks
 * stays, as after a sign-out, for whoever uses it next.
 */
export async function forgetUser(user: User): Promise<void> {
  const id = resolveUserId(user)
  const isTheirs = (name: string) => id !== '' && (name.endsWith(`::${id}`) || name.endsWith(`_${id}`))
  storageKeys()
    .filter((key) => isTheirs(key) || ofTheBooks.some((name) => key.startsWith(name)))
    .forEach(removeItem)
  try {
    await Promise.all((await savedFileNames()).filter(isTheirs).map(dropSavedFiles))
  } catch (error) {
    console.warn('[storage] 本地图片未能清除:', error)
  }
}
