import { deleteSavedFiles, savedFileNames } from '@/platform/savedFiles'
import { removeItem, storageKeys } from '@/platform/storage'
import { resolveUserId, type User } from './storage'

/** Prefixes of device settings that must be deleted, too, as they contain data of the user. */
const ofTheBooks = [
  'rebalance_last_plan_id',
  'rebalance_expanded_',
  'statement_preview_payload',
  'asset_market_value_line_prefs',
  'analytics_user_id',
]

/**
 * Removes all data of a deleted account from the device, including drafts and their pictures. Display settings stay,
 * as after signing out.
 */
export async function forgetUser(user: User): Promise<void> {
  const id = resolveUserId(user)
  const isOfUser = (name: string) => id !== '' && (name.endsWith(`::${id}`) || name.endsWith(`_${id}`))
  storageKeys()
    .filter((key) => isOfUser(key) || ofTheBooks.some((name) => key.startsWith(name)))
    .forEach(removeItem)
  try {
    await Promise.all((await savedFileNames()).filter(isOfUser).map(deleteSavedFiles))
  } catch (error) {
    console.warn('[storage] 本地图片未能清除:', error)
  }
}
