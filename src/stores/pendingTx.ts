import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import { onEvent } from '@/platform/events'
import { getPendingTransactions, type PendingTransaction } from '@/records/trades'
import { onWriteAbout } from '@/utils/answers'
import { call } from '@/utils/call'
import { getStoredUser } from '@/utils/credentials'
import { readSwrCache, removeSwrCache, resolveUserId, writeSwrCache } from '@/utils/swrCache'

const cacheKey = 'pending_tx_cache'
const staleAfter = 30_000

export interface RefreshResult {
  ok: boolean
  /** A call was made, or joined. */
  fetched: boolean
  /** The answer came, but something newer had happened. */
  discarded?: boolean
  error?: unknown
}

const unchanged: RefreshResult = { ok: true, fetched: false }

/** Entries that can be completed first, then the latest. */
function sorted(list: unknown): PendingTransaction[] {
  const entries = (Array.isArray(list) ? list : []).filter((entry): entry is PendingTransaction =>
    Boolean(entry?.id),
  )
  const descending = (a = '', b = '') => (a < b ? 1 : a > b ? -1 : 0)
  return entries.sort(
    (a, b) =>
      Number(Boolean(b.nav_ready)) - Number(Boolean(a.nav_ready)) ||
      descending(a.nav_date, b.nav_date) ||
      descending(a.create_time, b.create_time),
  )
}

/** The signed-in user's trades that wait for their price. */
export const usePendingTxStore = defineStore('pendingTx', () => {
  const items = shallowRef<PendingTransaction[]>([])
  /** When `items` was last known to be true; 0 before the first answer. */
  const loadedAt = ref(0)
  const hydrated = ref(false)
  const hydratedFor = ref('')
  const loading = ref(false)
  const lastError = shallowRef<unknown>(null)
  const hasSnapshot = computed(() => loadedAt.value > 0)
  const navReadyCount = computed(() => items.value.filter((entry) => entry.nav_ready).length)

  let inFlight: Promise<RefreshResult> | undefined
  /** Raised by each refresh, local change and change of user: an answer counts only if nothing did since. */
  let generation = 0
  /** Grows with each write that may have changed the list, wherever it was made. */
  let writes = 0
  let writesKnown = 0
  onWriteAbout(getPendingTransactions.path, () => (writes += 1))

  const userId = () => resolveUserId(getStoredUser())

  function clear(): void {
    generation += 1
    writesKnown = writes
    inFlight = undefined
    items.value = []
    loadedAt.value = 0
    loading.value = false
    lastError.value = null
  }

  function reset(): void {
    clear()
    hydrated.value = false
    hydratedFor.value = ''
  }
  onEvent('auth:logout', reset)

  /** Sets up what the device remembers of the current user; a former user's entries are gone. */
  function hydrate(): void {
    const user = userId()
    if (hydrated.value && hydratedFor.value === user) return
    clear()
    hydrated.value = true
    hydratedFor.value = user
    const copy = readSwrCache<PendingTransaction[]>(cacheKey, user)
    if (!Array.isArray(copy?.data)) return
    items.value = sorted(copy.data)
    loadedAt.value = copy.timestamp
  }

  /** `quiet`: nobody asked for it, so nobody is told when it fails. */
  function refreshIfStale({ staleMs = staleAfter, force = false, quiet = false } = {}) {
    hydrate()
    if (inFlight) return inFlight
    const isFresh = writes === writesKnown && loadedAt.value > 0 && Date.now() - loadedAt.value < staleMs
    return !force && isFresh ? Promise.resolve(unchanged) : refresh({ quiet })
  }

  function refresh({ quiet = false } = {}): Promise<RefreshResult> {
    hydrate()
    if (!userId()) return Promise.resolve(unchanged)
    if (inFlight) return inFlight
    const mine = load(quiet)
    inFlight = mine
    // One that a change of user left behind ends without a word about the one that runs now.
    void mine.then(() => {
      if (inFlight !== mine) return
      inFlight = undefined
      loading.value = false
    })
    return mine
  }

  async function load(quiet: boolean): Promise<RefreshResult> {
    const mine = ++generation
    const user = userId()
    const isCurrent = () => mine === generation && user === userId()
    loading.value = true
    try {
      let asked: number
      let answer: PendingTransaction[]
      do {
        asked = writes
        answer = await call(getPendingTransactions, {}, quiet ? { errorDisplay: 'silent' } : {})
        if (!isCurrent()) return { ok: true, fetched: true, discarded: true }
      } while (asked !== writes)
      writesKnown = asked
      items.value = sorted(answer)
      loadedAt.value = Date.now()
      lastError.value = null
      persist()
      return { ok: true, fetched: true }
    } catch (error) {
      console.warn('[PendingTx] 刷新待补全交易失败:', error)
      if (isCurrent()) lastError.value = error
      return { ok: false, fetched: true, error }
    }
  }

  function persist(): void {
    if (hasSnapshot.value) writeSwrCache(cacheKey, userId(), items.value)
    else removeSwrCache(cacheKey, userId())
  }

  function change(edit: (entries: PendingTransaction[]) => PendingTransaction[]): void {
    hydrate()
    generation += 1
    items.value = sorted(edit([...items.value]))
    if (hasSnapshot.value) loadedAt.value = Date.now()
    persist()
  }

  function add(entry: PendingTransaction | null | undefined): void {
    if (entry?.id) change((entries) => [...entries.filter(({ id }) => id !== entry.id), entry])
  }

  function patch(id: string, changes: Partial<PendingTransaction> | null | undefined): void {
    const defined = Object.entries(changes ?? {}).filter(([, value]) => value !== undefined)
    if (!id || defined.length === 0) return
    change((entries) =>
      entries.map((entry) => (entry.id === id ? { ...entry, ...Object.fromEntries(defined) } : entry)),
    )
  }

  function remove(id: string): void {
    if (id) change((entries) => entries.filter((entry) => entry.id !== id))
  }

  return {
    items,
    loadedAt,
    hydrated,
    hydratedFor,
    loading,
    lastError,
    hasSnapshot,
    navReadyCount,
    hydrate,
    refreshIfStale,
    refresh,
    add,
    patch,
    remove,
    reset,
  }
})
