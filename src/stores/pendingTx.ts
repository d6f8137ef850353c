import { defineStore } from 'pinia'
import { computed, watch } from 'vue'
import { newestFirst } from '@/api/days'
import { getPendingTransactions, type PendingTransaction } from '@/api/trades'
import { findPage } from '@/platform/pageLifecycle'
import { call, type CallOptions } from '@/utils/call'
import { devicePersister } from '@/utils/devicePersister'
import {
  fetchUntilCurrent,
  isFresh,
  queryEntry,
  queryKey,
  restoreQueryEntry,
  updateQueryData,
  type QueryEntry,
} from '@/utils/queryCache'
import { useUserStore } from './user'

export interface RefreshResult {
  ok: boolean
  /** A request was sent, or one in flight was reused. */
  fetched: boolean
  /** The user changed before the response arrived. */
  discarded?: boolean
  error?: unknown
}

const unchanged: RefreshResult = { ok: true, fetched: false }
const copy = devicePersister<object, PendingTransaction[]>('pending trades')
const { path } = getPendingTransactions

/** Trades whose price is known come first, then the newest. */
const sorted = (list: PendingTransaction[] = []): PendingTransaction[] =>
  list
    .filter((entry) => entry?.id)
    .sort(newestFirst(({ create_time = '' }) => create_time))
    .sort(newestFirst(({ nav_date = '' }) => nav_date))
    .sort((one, other) => Number(Boolean(other.nav_ready)) - Number(Boolean(one.nav_ready)))

/** The user's trades that wait for their price, shared by all components that show or change them. */
export const usePendingTxStore = defineStore('pendingTx', () => {
  const user = useUserStore()
  const entry = computed<QueryEntry<PendingTransaction[]>>(() =>
    queryEntry(queryKey(user.ledgerOwner, path, {}), path),
  )
  const items = computed(() => sorted(entry.value.data.value))
  const hasSnapshot = computed(() => entry.value.data.value !== undefined)

  /** Shows the device's copy until the backend has responded. */
  function restore(): void {
    const { value: before } = entry
    restoreQueryEntry(before)
    if (user.ledgerOwner) before.data.value ??= copy.read({}, path)
  }

  /**
   * For the setup of components that show the trades. While their page is visible, refetches after each write that may
   * have changed the trades, also on another device.
   */
  function hydrate(): void {
    restore()
    const page = findPage()
    if (!page) return
    watch(
      () => entry.value.invalidations.value,
      () => void (page.visible.value && refresh({ quiet: true })),
    )
  }

  /** `quiet` hides errors, for refreshes that the user didn't request. */
  async function refresh({ quiet = false } = {}): Promise<RefreshResult> {
    restore()
    if (!user.isLoggedIn) return unchanged
    const { value: current } = entry
    const display: CallOptions = quiet ? { errorDisplay: 'silent' } : {}
    await fetchUntilCurrent(current, () => call(getPendingTransactions, {}, display))
    if (current !== entry.value) return { ok: true, fetched: true, discarded: true }
    const { value: error } = current.failure
    if (error !== undefined) return { ok: false, fetched: true, error }
    copy.keep({}, items.value, path)
    return { ok: true, fetched: true }
  }

  function refreshIfStale({ staleMs = 30_000, force = false, quiet = false } = {}): Promise<RefreshResult> {
    return !force && isFresh(entry.value, staleMs) ? Promise.resolve(unchanged) : refresh({ quiet })
  }

  function reset(): void {
    entry.value.data.value = undefined
    entry.value.requestedAt = 0
  }

  function change(edit: (entries: PendingTransaction[]) => PendingTransaction[]): void {
    restore()
    updateQueryData(entry.value, edit)
    if (hasSnapshot.value) copy.keep({}, items.value, path)
  }

  return {
    items,
    hydrated: computed(() => user.ledgerOwner !== ''),
    hydratedFor: computed(() => user.ledgerOwner),
    loadedAt: computed(() => (hasSnapshot.value ? entry.value.receivedAt : 0)),
    loading: computed(() => entry.value.isFetching.value),
    lastError: computed(() => entry.value.failure.value),
    hasSnapshot,
    navReadyCount: computed(() => items.value.filter((entry) => entry.nav_ready).length),
    hydrate,
    refreshIfStale,
    refresh,
    reset,
    add: (entry: PendingTransaction) =>
      change((entries) => [...entries.filter(({ id }) => id !== entry.id), entry]),
    patch: (id: string, changes: Partial<PendingTransaction>) =>
      change((entries) => entries.map((entry) => (entry.id === id ? { ...entry, ...changes } : entry))),
    remove: (id: string) => change((entries) => entries.filter((entry) => entry.id !== id)),
  }
})
