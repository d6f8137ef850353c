import { onEvent } from '@/platform/events'
import type { Asset } from '@/records/asset'

/** The last list of every holding, for pickers that show something while they load. */
let assets: Asset[] = []

export function getCachedAssets(): Asset[] {
  return assets
}

export function setCachedAssets(list: unknown): void {
  assets = Array.isArray(list) ? (list as Asset[]) : []
}

// The next user must not find the holdings of the last one.
onEvent('auth:logout', () => setCachedAssets([]))
onEvent('auth:user-switch', () => setCachedAssets([]))
