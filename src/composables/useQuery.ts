import { computed, onScopeDispose, shallowRef, watch, type ComputedRef, type Ref } from 'vue'
import type { Endpoint, RequestOf, ResponseOf } from '@/api/endpoint'
import { showToast } from '@/platform/dialogs'
import { findPage, type PageLifecycle } from '@/platform/pageLifecycle'
import { useUserStore } from '@/stores/user'
import { call, matchResponse, silentErrors, type CallOptions } from '@/utils/call'
import {
  fetchQuery,
  isFresh,
  isStaleInBackground,
  queryEntry,
  queryKey,
  restoreQueryEntry,
  updateQueryData,
  type QueryEntry,
} from '@/utils/queryCache'
import { getTodayString } from '@/utils/serviceDay'
import { serverReason } from '@/utils/toast'

/**
 * - "idle": nothing to request, e.g. the user is signed out
 * - "waiting": loading, nothing to show yet
 * - "ready": `data` is set, possibly stale
 * - "failed": nothing to show; `problem` says why
 */
export type QueryState = 'idle' | 'waiting' | 'ready' | 'failed'

/** A copy of the response on the device, shown until the backend responds; see `devicePersister`. */
interface QueryPersister<Params, Data> {
  /** Undefined unless the copy belongs to exactly these parameters. `path` is the endpoint's. */
  read(params: Params, path: string): Data | undefined
  keep?(params: Params, data: Data, path: string): void
}

export interface QueryOptions<Params, Data> {
  /** For how many ms a cached response is shown without a new request; never past midnight. Default: always refetch. */
  staleTime?: number
  persister?: QueryPersister<Params, Data>
  /** While true, refetches every 2 seconds, for at most 3 minutes: the backend is still working on the result. */
  pollWhile?: (data: Data) => boolean
  onPollingTimeout?: () => void
  /** Also requests when signed out. */
  allowSignedOut?: boolean
  /** Shows a toast whenever a refresh fails and stale data stays on screen. Default: only after `reload`. */
  toastsRefetchError?: boolean
}

/** A query whose response a function puts together, e.g. from several pages of results. */
interface CustomQuery {
  /** Cache key, in place of the endpoint's path. */
  name: string
  /** Writes that affect this endpoint make the response stale. Default: any change to the user's ledger. */
  about?: Endpoint
}

type FetchData<Params, Data> = (params: Params, options: CallOptions) => Promise<Data>

/** Per page, the functions that reload its failed responses. */
const retries = new WeakMap<PageLifecycle, Set<() => unknown>>()

const pollEvery = 2000
const maxPolls = 90

/**
 * Requests data and keeps it current: refetches when the page shows, when the parameters change, and after each write
 * that may have changed the response. Hidden pages send no requests. Components read `data`, `state` and `problem`;
 * `reload` is for pull-to-refresh and retry buttons, `change` for optimistic updates.
 */
export function useQuery<E extends Endpoint>(
  endpoint: E & (object extends RequestOf<E> ? unknown : never),
): QueryResult<RequestOf<E>, ResponseOf<E>>
export function useQuery<E extends Endpoint>(
  endpoint: E,
  getParams: () => RequestOf<E> | undefined,
  options?: QueryOptions<RequestOf<E>, ResponseOf<E>>,
): QueryResult<RequestOf<E>, ResponseOf<E>>
export function useQuery<Params extends object, Data>(
  fetch: FetchData<Params, Data>,
  getParams: () => Params | undefined,
  options: QueryOptions<Params, Data> & CustomQuery,
): QueryResult<Params, Data>
export function useQuery<Params extends object, Data>(
  source: FetchData<Params, Data> | Endpoint,
  getParams: () => Params | undefined = () => ({}) as Params,
  options: QueryOptions<Params, Data> & Partial<CustomQuery> = {},
): QueryResult<Params, Data> {
  const user = useUserStore()
  const page = findPage()
  const isVisible = () => page?.visible.value ?? true
  const path = typeof source === 'function' ? (options.about?.path ?? '/') : source.path
  const name = options.name ?? path
  const send: FetchData<Params, Data> =
    typeof source === 'function'
      ? source
      : (params, display) => call(source, params as never, display) as Promise<Data>

  const wantedQuery = computed(() => {
    const params = user.ledgerOwner || options.allowSignedOut ? getParams() : undefined
    return params && { params, key: queryKey(user.ledgerOwner, name, params) }
  })
  /** The parameters whose data is on screen, with the cache entry. Doesn't change while the page is hidden. */
  const current = shallowRef<{ params: Params; entry: QueryEntry<Data>; hiddenData?: Data }>()
  const data = computed(() => {
    const { entry, hiddenData } = current.value ?? {}
    const value = entry?.data.value
    return value === hiddenData ? undefined : value
  })
  const isSeen = () => isVisible() && data.value !== undefined

  function selectEntry(): void {
    const next = wantedQuery.value
    const before = current.value
    if (next && next.key === before?.entry.key && restoreQueryEntry(before.entry)) return
    before?.entry.observers.delete(isSeen)
    if (!next) return void (current.value = undefined)
    const entry = queryEntry<Data>(next.key, path)
    // The cache entry is stale or empty, and no open page uses it: start from the device's copy.
    if (!entry.requestedAt && !entry.observers.size) {
      entry.data.value = undefined
      readCopy(next.params, entry)
    }
    // Stale data that pages below this one still show: hide it on this page only.
    const hiddenData = isStaleInBackground(entry) ? (entry.data.value ?? undefined) : undefined
    entry.observers.add(isSeen)
    current.value = { params: next.params, entry, hiddenData }
  }

  function readCopy(params: Params, entry: QueryEntry<Data>) {
    const copy = ignoreErrors(() => options.persister?.read(params, path))
    const isValid = typeof source === 'function' || matchResponse(source.response, copy) !== undefined
    if (isValid) entry.data.value = copy
  }

  async function load(): Promise<void> {
    const shown = current.value
    if (!shown || !(user.isLoggedIn || options.allowSignedOut)) return
    const { params, entry } = shown
    const before = entry.requestedAt
    await fetchQuery(entry, () => send(params, { errorDisplay: 'silent' }))
    if (options.toastsRefetchError) showRefetchError()
    const { value: stored } = entry.data
    if (stored === undefined || entry.requestedAt <= before) return
    ignoreErrors(() => options.persister?.keep?.(params, stored, path))
  }

  function loadUnlessFresh() {
    const entry = current.value?.entry
    if (entry && !isFresh(entry, options.staleTime ?? 0)) void load()
  }

  // Synchronous, so that the old response is never drawn for new parameters. Also runs when a new day begins, so that
  // no page mixes figures of two days.
  watch(
    [() => wantedQuery.value?.key, isVisible, getTodayString],
    () => {
      if (!isVisible()) return
      selectEntry()
      loadUnlessFresh()
    },
    { immediate: true, flush: 'sync' },
  )
  // Not synchronous: several writes in one tick cause one request.
  watch(
    () => current.value?.entry.invalidations.value,
    (now, before) => {
      if (before !== undefined && now !== undefined && isVisible()) void load()
    },
  )
  onScopeDispose(() => {
    current.value?.entry.observers.delete(isSeen)
  })

  /** Incremented by `reload`, which restarts the 3 minutes of polling. */
  const pollingRun = shallowRef(0)
  const polls = () => isVisible() && data.value !== undefined && options.pollWhile?.(data.value) === true
  usePolling(polls, () => pollingRun.value, load, options.onPollingTimeout)

  async function settled() {
    while (current.value?.entry.pending) await current.value.entry.pending.done
  }

  const failure = computed(() => current.value?.entry.failure.value)
  const problem = computed(() =>
    failure.value === undefined ? '' : serverReason(failure.value) || '请检查网络后重试',
  )

  /** No toast without data: the page itself shows the error. */
  function showRefetchError() {
    if (!problem.value || data.value === undefined || !isVisible()) return
    showToast({ title: serverReason(failure.value) || '刷新失败，显示的是上次结果' })
  }

  const state = computed<QueryState>(() => {
    if (!current.value) return 'idle'
    if (data.value !== undefined) return 'ready'
    return failure.value === undefined || current.value.entry.isFetching.value ? 'waiting' : 'failed'
  })
  const ofPage = page && (retries.get(page) ?? new Set())
  if (ofPage) {
    retries.set(page, ofPage)
    const retry = () => state.value === 'failed' && load()
    ofPage.add(retry)
    onScopeDispose(() => ofPage.delete(retry))
  }

  return {
    data,
    shown: computed(() => (data.value === undefined ? undefined : current.value?.params)),
    state,
    problem,
    failure,
    isFetching: computed(() => current.value?.entry.isFetching.value ?? false),
    async reload() {
      const entry = current.value?.entry
      pollingRun.value += 1
      await load()
      await settled()
      if (!entry || entry !== current.value?.entry) return false
      showRefetchError()
      if (problem.value) return false
      // The connection works again, so retry the page's other failed responses.
      ofPage?.forEach((retry) => retry())
      return true
    },
    async renew() {
      const { params, entry } = current.value!
      const response = await send(params, silentErrors)
      // `updateQueryData` also overrides a response in flight, which is older.
      updateQueryData(entry, () => response)
      entry.data.value = response
      return response
    },
    change(edit) {
      if (current.value) updateQueryData(current.value.entry, edit)
    },
    settled,
  }
}

/** How long a prefetched response counts as fresh, in ms. */
const aheadFor = 10 * 60_000

/**
 * Prefetches a response that the next tap is likely to show, unless it is cached. Errors are ignored, as the opened
 * page requests the response again.
 */
export async function prefetchQuery<E extends Endpoint>(endpoint: E, params: RequestOf<E>): Promise<void> {
  const { path } = endpoint
  const entry = queryEntry(queryKey(useUserStore().ledgerOwner, path, params), path)
  const options = { errorDisplay: 'silent', isPrefetch: true } as const
  if (!isFresh(entry, aheadFor)) await fetchQuery(entry, () => call(endpoint, params as never, options))
}

/** The device's storage may be full or corrupt: the page then works without the copy. */
function ignoreErrors<T>(work: () => T): T | undefined {
  try {
    return work()
  } catch (error) {
    console.warn('[useQuery] 本地副本不可用:', error)
    return undefined
  }
}

export interface QueryResult<Params, Data> {
  data: ComputedRef<Data | undefined>
  /** The parameters that `data` belongs to. */
  shown: ComputedRef<Params | undefined>
  state: ComputedRef<QueryState>
  /** Why the last request failed, for users. `data` may still hold an earlier response. */
  problem: ComputedRef<string>
  /** The error of the last request, for telemetry. */
  failure: ComputedRef<unknown>
  isFetching: ComputedRef<boolean>
  /** Refetches; false if that failed, which the user has been told. */
  reload(): Promise<boolean>
  /** The current value, for a write that builds on it. Always sends a request; rejects if that fails. */
  renew(): Promise<Data>
  /** Optimistic update, also applied to a response in flight. The next request replaces it. */
  change(edit: (data: Data) => Data): void
  /** Resolves when no request is in flight. */
  settled(): Promise<void>
}

/** The part of a `QueryResult` that `QueryView` needs. */
export interface DisplayableQuery<Data> {
  data: Readonly<Ref<Data | undefined>>
  problem: Readonly<Ref<string>>
  isFetching: Readonly<Ref<boolean>>
  reload(): Promise<unknown>
}

function usePolling(
  isEnabled: () => boolean,
  series: () => number,
  load: () => Promise<void>,
  onTimeout?: () => void,
) {
  let timer: ReturnType<typeof setInterval> | undefined
  const stop = () => clearInterval(timer)
  watch(
    [isEnabled, series],
    ([isActive]) => {
      stop()
      if (!isActive) return
      let polls = 0
      timer = setInterval(() => {
        polls += 1
        if (polls < maxPolls) return void load()
        stop()
        onTimeout?.()
      }, pollEvery)
    },
    { immediate: true },
  )
  onScopeDispose(stop)
}
