import { computed, shallowRef, type ComputedRef } from 'vue'
import type { Endpoint, RequestOf, ResponseOf } from '@/api/endpoint'
import { useQuery, type QueryOptions } from '@/composables/useQuery'
import { call, type CallOptions } from '@/utils/call'

interface LoadedItems<Item> {
  items: Item[]
  total: number
  /** The total reported by the backend, if any. */
  counted?: number
}

type ItemOf<E> =
  ResponseOf<E> extends { items: (infer Item)[] } | { records: (infer Item)[] } | { list: (infer Item)[] }
    ? Item
    : never
type PagingParam = 'skip' | 'limit' | 'page' | 'page_size' | 'size'

/** The response formats of paged endpoints. Without a total, a full page means that there may be another. */
interface PageResponse<Item> {
  items?: Item[]
  records?: Item[]
  list?: Item[]
  total?: number
}

interface Options<Item> extends Pick<QueryOptions<never, never>, 'staleTime' | 'toastsRefetchError'> {
  pageSize?: number
  /**
   * For endpoints that take a page number, starting at 1, instead of `skip`: the name of their parameter for the page
   * size.
   */
  byPage?: 'page_size' | 'size'
  /** Identifies a row, so that duplicates are dropped. */
  idOf?: (item: Item) => unknown
}

/**
 * `useQuery` for paged lists. A refetch loads all pages that were loaded before, so that the list keeps its length.
 * Rows that move to the next page while loading aren't shown twice.
 */
export function useInfiniteQuery<E extends Endpoint>(
  endpoint: E,
  getParams: () => Omit<RequestOf<E>, PagingParam> | undefined,
  {
    pageSize = 20,
    byPage,
    idOf = (item) => (item as { id?: unknown }).id,
    ...options
  }: Options<ItemOf<E>> = {},
) {
  type Item = ItemOf<E>
  type Params = Omit<RequestOf<E>, PagingParam>

  async function fetchPage(params: Params, skip: number, display: CallOptions): Promise<LoadedItems<Item>> {
    // Round up: if an earlier page repeated known rows, the number of loaded rows isn't a multiple of the page size.
    const page = Math.ceil(skip / pageSize)
    const paging = byPage ? { page: page + 1, [byPage]: pageSize } : { skip, limit: pageSize }
    const response = (await call(endpoint, { ...params, ...paging } as never, display)) as PageResponse<Item>
    const items = response.items ?? response.records ?? response.list ?? []
    const loadedCount = (byPage ? page * pageSize : skip) + items.length
    const total = response.total ?? loadedCount + Number(items.length >= pageSize)
    return { ...response, items, total, counted: response.total }
  }

  /** How many rows the user has scrolled through, and for which query. Another query starts at the top. */
  let seen = { key: '', count: 0 }

  async function fetchLoadedPages(params: Params, display: CallOptions): Promise<LoadedItems<Item>> {
    const key = JSON.stringify(params)
    const count = key === seen.key ? seen.count : 0
    let loaded = await fetchPage(params, 0, display)
    while (loaded.items.length < Math.min(count, loaded.total)) {
      const next = await fetchPage(params, loaded.items.length, display)
      if (!next.items.length) break
      loaded = appendPage(loaded, next, idOf)
    }
    seen = { key, count: loaded.items.length }
    return loaded
  }

  const name = `list ${endpoint.path}`
  const list = useQuery<Params, LoadedItems<Item>>(fetchLoadedPages, getParams, {
    ...options,
    name,
    about: endpoint,
  })
  const rows = computed(() => list.data.value?.items)
  const items = computed(() => rows.value ?? [])
  const hasMore = computed(() => items.value.length < (list.data.value?.total ?? 0))
  const isLoadingMore = shallowRef(false)
  /** The rows whose next page couldn't be loaded. A refresh or another filter replaces them. */
  const failedAfter = shallowRef<LoadedItems<Item>>()
  /** Loading the next page failed; the rows above stay. */
  const moreFailed = computed(() => hasMore.value && failedAfter.value === list.data.value)

  async function loadMore(): Promise<void> {
    const { shown } = list
    const params = shown.value
    const { value: loaded } = list.data
    if (!params || isLoadingMore.value || !hasMore.value || list.isFetching.value) return
    isLoadingMore.value = true
    failedAfter.value = undefined
    try {
      const next = await fetchPage(params, items.value.length, { errorDisplay: 'silent' })
      if (shown.value === params) await add(params, next)
    } catch (failure) {
      console.warn(`[${endpoint.path}] 加载更多失败:`, failure)
      failedAfter.value = loaded
    }
    isLoadingMore.value = false
  }

  async function add(params: Params, next: LoadedItems<Item>): Promise<void> {
    const key = JSON.stringify(params)
    const { value: loaded } = list.data
    const { counted = 0 } = loaded ?? {}
    if (next.counted !== undefined && next.counted < counted) {
      // Rows were deleted, so the following ones moved up and this page would skip some: reload from the top.
      seen = { key, count: items.value.length + 1 }
      await list.reload()
      if (list.problem.value) failedAfter.value = loaded
      return
    }
    list.change((before) => appendPage(before, next, idOf))
    seen = { key, count: items.value.length }
  }

  return {
    /** The latest response, for data other than the rows. */
    response: list.data as ComputedRef<ResponseOf<E> | undefined>,
    /** For `QueryView`: the rows, once loaded. */
    data: rows,
    items,
    total: computed(() => list.data.value?.total ?? 0),
    state: list.state,
    problem: list.problem,
    isFetching: list.isFetching,
    hasMore,
    isLoadingMore,
    moreFailed,
    loadMore,
    reload: list.reload,
    change: list.change,
  }
}

function appendPage<Item>(
  loaded: LoadedItems<Item>,
  next: LoadedItems<Item>,
  idOf: (item: Item) => unknown,
): LoadedItems<Item> {
  const ids = new Set(loaded.items.map(idOf))
  const added = next.items.filter((item) => idOf(item) === undefined || !ids.has(idOf(item)))
  const items = [...loaded.items, ...added]
  // A page without new rows is the last one, whatever total the backend reports.
  return { ...loaded, items, total: added.length ? next.total : items.length, counted: next.counted }
}
