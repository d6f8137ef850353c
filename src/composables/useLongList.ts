import { computed, shallowRef } from 'vue'
import { useAnswer, type AnswerOptions } from '@/composables/useAnswer'
import type { AnswerOf, Endpoint, GivenTo } from '@/records/endpoint'
import { call, type CallOptions } from '@/utils/call'

interface Slice<Item> {
  items: Item[]
  total: number
}

type SliceOf<E> = AnswerOf<E> extends { items: (infer Item)[] } ? Item : never

/**
 * `useAnswer` for lists that come in pieces: what was loaded stays loaded when the list is asked for anew, so that
 * nothing jumps, and no row stands twice when the books grew meanwhile.
 */
export function useLongList<E extends Endpoint>(
  name: string,
  question: () => Omit<GivenTo<E>, 'skip' | 'limit'> | undefined,
  endpoint: E,
  { pageSize = 20, ...options }: Pick<AnswerOptions<never, never>, 'freshFor'> & { pageSize?: number } = {},
) {
  type Item = SliceOf<E>
  type Question = Omit<GivenTo<E>, 'skip' | 'limit'>

  const ask = (asked: Question, skip: number, display: CallOptions) =>
    call(endpoint, { ...asked, skip, limit: pageSize } as never, display) as Promise<Slice<Item>>

  /** How much of which question the user has scrolled through. Another question begins at its top. */
  let seen = { question: '', count: 0 }

  async function askAll(asked: Question, display: CallOptions): Promise<Slice<Item>> {
    const question = JSON.stringify(asked)
    const wanted = question === seen.question ? seen.count : 0
    let found = await ask(asked, 0, display)
    while (found.items.length < Math.min(wanted, found.total)) {
      const next = await ask(asked, found.items.length, display)
      if (!next.items.length) break
      found = joined(found, next)
    }
    seen = { question, count: found.items.length }
    return found
  }

  const list = useAnswer<Question, Slice<Item>>(name, question, askAll, { ...options, about: endpoint })
  const items = computed(() => list.data.value?.items ?? [])
  const hasMore = computed(() => items.value.length < (list.data.value?.total ?? 0))
  const isLoadingMore = shallowRef(false)
  /** The next piece couldn't be had; the ones above it stand. */
  const moreFailed = shallowRef(false)

  async function loadMore(): Promise<void> {
    const { shown } = list
    const asked = shown.value
    if (!asked || isLoadingMore.value || !hasMore.value || list.isAsking.value) return
    isLoadingMore.value = true
    moreFailed.value = false
    try {
      const next = await ask(asked, items.value.length, { errorDisplay: 'silent' })
      if (shown.value === asked) {
        list.change((found) => joined(found, next))
        seen.count = items.value.length
      }
    } catch (failure) {
      console.warn(`[${name}] 加载更多失败:`, failure)
      moreFailed.value = true
    }
    isLoadingMore.value = false
  }

  return {
    items,
    total: computed(() => list.data.value?.total ?? 0),
    state: list.state,
    problem: list.problem,
    isAsking: list.isAsking,
    hasMore,
    isLoadingMore,
    moreFailed,
    loadMore,
    reload: list.reload,
    change: list.change,
  }
}

function joined<Item>(found: Slice<Item>, next: Slice<Item>): Slice<Item> {
  const idOf = (item: Item) => (item as { id?: unknown }).id
  const known = new Set(found.items.map(idOf))
  return {
    total: next.total,
    items: [
      ...found.items,
      ...next.items.filter((item) => idOf(item) === undefined || !known.has(idOf(item))),
    ],
  }
}
