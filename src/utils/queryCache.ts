import { shallowRef } from 'vue'
import { statusOf } from '@/platform/http'
import { ledgerVersion } from './ledgerVersion'
import { getTodayString, serviceDayAt } from './serviceDay'
import { removePersistedQueries } from './swrCache'

/**
 * A cache entry: the response to one request with its parameters. Components use it through `useQuery`;
 * `invalidateQueries` marks it as stale.
 */
export interface QueryEntry<Data = unknown> {
  readonly key: string
  /** The endpoint's path; decides which writes make the response stale. */
  readonly path: string
  readonly data: { value: Data | undefined }
  readonly failure: { value: unknown }
  readonly isFetching: { value: boolean }
  /** Incremented when a write makes the response stale, so that components on screen refetch. */
  readonly invalidations: { value: number }
  /** When the response was requested, in ms since the epoch; 0 if it is stale. */
  requestedAt: number
  /** When the response arrived, and the service's date at that time. */
  receivedAt: number
  day: string
  pending?: PendingFetch<Data>
  /** One function per component that uses the entry; true while the response is on screen there. */
  readonly observers: Set<() => boolean>
}

interface PendingFetch<Data> {
  startedAt: number
  /** Optimistic updates since the request was sent, to be applied to its response. */
  edits: ((data: Data) => Data)[]
  done: Promise<void>
}

const maxEntries = 200
const entries = new Map<string, QueryEntry>()

/** The cache key. It contains the user, as several may use one device. */
export const queryKey = (owner: string, name: string, params: object) => JSON.stringify([owner, name, params])

export function queryEntry<Data>(key: string, path: string): QueryEntry<Data> {
  const existing = entries.get(key) as QueryEntry<Data> | undefined
  if (existing) return existing
  for (const [other, { observers, pending }] of entries) {
    if (entries.size < maxEntries) break
    if (!observers.size && !pending) entries.delete(other)
  }
  const fresh: QueryEntry<Data> = {
    key,
    path,
    data: shallowRef<Data>(),
    failure: shallowRef(),
    isFetching: shallowRef(false),
    invalidations: shallowRef(0),
    requestedAt: 0,
    receivedAt: 0,
    day: '',
    observers: new Set(),
  }
  entries.set(key, fresh as QueryEntry)
  return fresh
}

export const isNotFound = (failure: unknown) => statusOf(failure) === 404

/** Sends one request for all simultaneous callers. Ignores the response if a write makes it stale meanwhile. */
export function fetchQuery<Data>(entry: QueryEntry<Data>, send: () => Promise<Data>): Promise<void> {
  if (entry.pending) return entry.pending.done
  const pending: PendingFetch<Data> = { startedAt: Date.now(), edits: [], done: Promise.resolve() }
  const isCurrent = () => entry.pending === pending
  entry.pending = pending
  entry.isFetching.value = true
  pending.done = send()
    .then(
      (data) => {
        if (!isCurrent()) return
        entry.data.value = pending.edits.reduce((edited, edit) => edit(edited), data)
        entry.failure.value = undefined
        entry.requestedAt = pending.startedAt
        entry.receivedAt = Date.now()
        entry.day = getTodayString()
      },
      (failure: unknown) => {
        if (!isCurrent()) return
        // The record was deleted on another device: stop showing it. After any other error, the old response stays.
        if (isNotFound(failure)) entry.data.value = undefined
        entry.failure.value = failure ?? new Error('no reason')
      },
    )
    .finally(() => {
      if (!isCurrent()) return
      entry.pending = undefined
      entry.isFetching.value = false
    })
  return pending.done
}

/** Fills the cache without a request. */
export function setQueryData<Data>(entry: QueryEntry<Data>, data: Data | undefined, at = Date.now()) {
  entry.data.value = data
  entry.requestedAt = entry.receivedAt = at
  entry.day = serviceDayAt(at)
}

/** Like `fetchQuery`, but repeats the request if a write made the response stale meanwhile. */
export async function fetchUntilCurrent<Data>(entry: QueryEntry<Data>, send: () => Promise<Data>) {
  let writes: number
  do {
    writes = entry.invalidations.value
    await fetchQuery(entry, send)
  } while (writes !== entry.invalidations.value)
}

type Times = Pick<QueryEntry, 'requestedAt' | 'day'>

/** No response is fresh after midnight, nor if the phone's clock was set back since (a negative age). */
export function isFresh({ requestedAt, day }: Times, staleTime: number): boolean {
  const age = Date.now() - requestedAt
  return age >= 0 && age < staleTime && day === getTodayString()
}

/**
 * Whether a write made the response stale, and only pages below the top one still show it. Settings are excluded,
 * as they are updated optimistically.
 */
export function isStaleInBackground({
  path,
  requestedAt,
  invalidations,
  observers,
}: Omit<QueryEntry, 'pending'>): boolean {
  const isOld = !requestedAt && invalidations.value > 0 && areaOf(path) !== 'settings'
  return isOld && observers.size > 0 && ![...observers].some((isSeen) => isSeen())
}

export function updateQueryData<Data>(entry: QueryEntry<Data>, edit: (data: Data) => Data): void {
  entry.pending?.edits.push(edit)
  if (entry.data.value !== undefined) entry.data.value = edit(entry.data.value)
}

/** Marks the response as stale, and ignores a response in flight. */
function invalidateEntry(entry: QueryEntry): void {
  entry.requestedAt = 0
  entry.pending = undefined
  entry.isFetching.value = false
}

export function clearQueryCache(): void {
  entries.forEach(invalidateEntry)
  entries.clear()
}

/**
 * Puts an entry back after `clearQueryCache`: the same user signed in again, and the page is still open. Returns false
 * if another page already uses a newer entry.
 */
export function restoreQueryEntry<Data>(entry: QueryEntry<Data>): boolean {
  if (!entries.get(entry.key)?.observers.size) entries.set(entry.key, entry as QueryEntry)
  return entries.get(entry.key) === entry
}

/** Marks all responses, or those below a path, as stale: they are requested again when next shown. */
export function markQueriesStale(path = '/'): void {
  for (const entry of entries.values()) {
    if (!entry.pending && entry.path.startsWith(path)) entry.requestedAt = 0
  }
}

/**
 * After a write to `path`: marks the responses that it may have changed as stale, also those in flight. A deleted
 * record isn't refetched, as its page is about to close.
 */
export function invalidateQueries(path: string, body?: unknown, deletedId?: unknown): void {
  for (const entry of entries.values()) {
    if (!invalidates(path, body, entry.path)) continue
    invalidateEntry(entry)
    const isDeleted = typeof deletedId === 'string' && entry.key.includes(JSON.stringify(deletedId))
    if (!isDeleted) entry.invalidations.value += 1
  }
  removePersistedQueries((stored) => invalidates(path, body, stored))
  // All responses about the ledger are refetched, so changes by other devices are handled, too.
  if (invalidates(path, body, '/')) ledgerVersion.handled = ledgerVersion.latest
}

/** `index-cost` and `index-analysis` serve the same data. */
const areaOf = (path: string) => path.split('/')[1]?.replace('index-cost', 'index-analysis') ?? ''

/**
 * First path segments of endpoints that are independent of the user's ledger, except for the settings in
 * `queriesBySetting`.
 */
const outsideLedger = [
  'settings',
  'notifications',
  'feedback',
  'versions',
  'config',
  'utils',
  'exchange-rates',
  'surveys',
  'admin',
]
/** Writes to endpoints below these segments, e.g. of targets, change no figure in the ledger. */
const withoutEffectOnLedger = [
  ...outsideLedger,
  'auth',
  'otp',
  'rebalance',
  'goal-accounts',
  'index-analysis',
]
/** Market data, which no write affects. */
const ofTheMarket = /^\/(assets\/(system|market-prices)|daily-quote\/entry)\b/

/** Settings that change the backend's calculations, each with the path prefix of the responses it affects. */
const queriesBySetting: Record<string, string> = {
  display_main_currency: '/',
  display_fx_pnl: '/',
  us_asset_display_name_enabled: '/',
  total_trend_trace_history: '/assets/trend',
  asset_goal_amount: '/assets/home-stats',
  asset_goal_currency: '/assets/home-stats',
  asset_goal_type: '/assets/home-stats',
}

const displayPath = '/portfolios/:id/display-settings'
/** Whether only the layout or order of cards changed, which affects no figure. */
const changesOnlyLayout = (body: unknown) =>
  Object.keys(Object(body)).every((name) => ['asset_card_view', 'asset_sort'].includes(name))

/** Whether a write to one path may have changed the response of another one. */
export function invalidates(write: string, body: unknown, read: string): boolean {
  const writes = areaOf(write)
  const reads = areaOf(read)
  if (write === displayPath && changesOnlyLayout(body)) return read === displayPath
  if (ofTheMarket.test(read)) return false
  // Binding another sign-in method may merge that account's ledger into this one.
  if (write.startsWith('/auth/bind/')) return true
  if (writes === reads) return true
  // Operators publish app versions, which `versions` returns.
  if (writes === 'admin' && reads === 'versions') return true
  if (outsideLedger.includes(reads)) return false
  if (writes !== 'settings') return !withoutEffectOnLedger.includes(writes)
  const { key, settings } = (body ?? {}) as { key?: string; settings?: object }
  const changed = [...(key ? [key] : []), ...Object.keys(settings ?? {})]
  return changed.some((each) => queriesBySetting[each] && read.startsWith(queriesBySetting[each]))
}
