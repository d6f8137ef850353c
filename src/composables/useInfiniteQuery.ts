import { computed, shallowRef, type ComputedRef } from 'vue'
import type { Endpoint, RequestOf, ResponseOf } from '@/api/endpoint'
import { useQuery, type QueryOptions } from '@/composables/useQuery'
import { call, type CallOptions } from '@/utils/call'

interface Slice<Item> {
  items: Item[]
  total: number
  /** What the service itself said of the total, if anything. */
  counted?: number
}

type SliceOf<E> =
  ResponseOf<E> extends { items: (infer Item)[] } | { records: (infer Item)[] } | { list: (infer Item)[] }
    ? Item
    : never
type Place = 'skip' | 'limit' | 'page' | 'page_size' | 'size'

/** What a service may say of a piece. Without a total, a full piece has another one behind it. */
interface Piece<Item> {
  items?: Item[]
  records?: Item[]
  list?: Item[]
  total?: number
}

interface Options<Item> extends Pick<QueryOptions<never, never>, 'staleTime' | 'toastsRefetchError'> {
  pageSize?: number
  /** The service counts pages, the first one as 1, and not rows; this is what it calls their length. */
  byPage?: 'page_size' | 'size'
  /** By which a row is known that comes twice. */
  idOf?: (item: Item) => unknown
}

/**
 * `useQuery` for lists that come in pieces: what was loaded stays loaded when the list is asked for anew, so that
 * nothing jumps, and no row stands twice when the books grew meanwhile.
 */
export function useInfiniteQuery<E extends Endpoint>(
  endpoint: E,
  question: () => Omit<RequestOf<E>, Place> | undefined,
  {
    pageSize = 20,
    byPage,
    idOf = (item) => (item as { id?: unknown }).id,
    ...options
  }: Options<SliceOf<E>> = {},
) {
  type Item = SliceOf<E>
  type Question = Omit<RequestOf<E>, Place>

  async function ask(asked: Question, skip: number, display: CallOptions): Promise<Slice<Item>> {
    // Rows that came on top since pushed known ones onto the page that the count alone would name.
    const page = Math.ceil(skip / pageSize)
    const place = byPage ? { page: page + 1, [byPage]: pageSize } : { skip, limit: pageSize }
    const piece = (await call(endpoint, { ...asked, ...place } as never, display)) as Piece<Item>
    const items = piece.items ?? piece.records ?? piece.list ?? []
    const known = (byPage ? page * pageSize : skip) + items.length
    const total = piece.total ?? known + Number(items.length >= pageSize)
    return { ...piece, items, total, counted: piece.total }
  }

  /** How much of which question the user has scrolled through. Another question begins at its top. */
  let seen = { question: '', count: 0 }

  async function askAll(asked: Question, display: CallOptions): Promise<Slice<Item>> {
    const question = JSON.stringify(asked)
    const wanted = question === seen.question ? seen.count : 0
    let found = await ask(asked, 0, display)
    while (found.items.length < Math.min(wanted, found.total)) {
      const next = await ask(asked, found.items.length, display)
      if (!next.items.length) break
      found = joined(found, next, idOf)
    }
    seen = { question, count: found.items.length }
    return found
  }

  const name = `list ${endpoint.path}`
  const list = useQuery<Question, Slice<Item>>(askAll, question, { ...options, name, about: endpoint })
  const rows = computed(() => list.data.value?.items)
  const items = computed(() => rows.value ?? [])
  const hasMore = computed(() => items.value.length < (list.data.value?.total ?? 0))
  const isLoadingMore = shallowRef(false)
  /** The next piece couldn't be had; the ones above it stand. */
  const moreFailed = shallowRef(false)

  async function loadMore(): Promise<void> {
    const { shown } = list
    const asked = shown.value
    if (!asked || isLoadingMore.value || !hasMore.value || list.isFetching.value) return
    isLoadingMore.value = true
    moreFailed.value = false
    try {
      const next = await ask(asked, items.value.length, { errorDisplay: 'silent' })
      if (shown.value === asked) await add(asked, next)
    } catch (failure) {
      console.warn(`[${endpoint.path}] 加载更多失败:`, failure)
      moreFailed.value = true
    }
    isLoadingMore.value = false
  }

  async function add(asked: Question, next: Slice<Item>): Promise<void> {
    const question = JSON.stringify(asked)
    const { counted = 0 } = list.data.value ?? {}
    if (next.counted !== undefined && next.counted < counted) {
      // Rows have left, and those behind them moved up: this piece begins after some that nobody has seen.
      seen = { question, count: items.value.length + 1 }
      await list.reload()
      moreFailed.value = Boolean(list.problem.value)
      return
    }
    list.change((found) => joined(found, next, idOf))
    seen = { question, count: items.value.length }
  }

  return {
    /** What came beside the rows. */
    answer: list.data as ComputedRef<ResponseOf<E> | undefined>,
    /** The rows once they are known, as `QueryView` takes them. */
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

function joined<Item>(found: Slice<Item>, next: Slice<Item>, idOf: (item: Item) => unknown): Slice<Item> {
  const known = new Set(found.items.map(idOf))
  const added = next.items.filter((item) => idOf(item) === undefined || !known.has(idOf(item)))
  const items = [...found.items, ...added]
  // With nothing new, there is no more to come, whatever the service counts.
  return { ...found, items, total: added.length ? next.total : items.length, counted: next.counted }
}
