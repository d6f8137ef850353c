import { shallowRef } from 'vue'
import { onEvent } from '@/platform/events'
import type { Asset } from '@/records/assets'

/** The last list of every holding. All pickers and their rows show this one, and follow its changes. */
const assets = shallowRef<Asset[]>([])

export function getCachedAssets(): Asset[] {
  return assets.value
}

export function setCachedAssets(list: unknown): void {
  assets.value = Array.isArray(list) ? (list as Asset[]) : []
}

// The next user must not find the holdings of the last one.
onEvent('auth:logout', () => setCachedAssets([]))
onEvent('auth:user-switch', () => setCachedAssets([]))
