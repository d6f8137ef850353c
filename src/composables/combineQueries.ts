import { computed } from 'vue'
import type { DisplayableQuery, QueryState } from './useQuery'

type DataOf<Query> = Query extends DisplayableQuery<infer Data> ? Data : never

/**
 * Combines several queries into one, for content that needs all of them. Its `reload` skips queries that have data.
 */
export function combineQueries<Queries extends Record<string, DisplayableQuery<unknown>>>(queries: Queries) {
  type Combined = { [Name in keyof Queries]: DataOf<Queries[Name]> }
  const all = Object.values(queries)
  const missing = computed(() => all.filter(({ data }) => data.value === undefined))
  const failed = computed(() =>
    missing.value.find(({ problem, isFetching }) => problem.value && !isFetching.value),
  )
  return {
    data: computed(() => {
      if (missing.value.length) return undefined
      const entries = Object.entries(queries).map(([name, { data }]) => [name, data.value])
      return Object.fromEntries(entries) as Combined
    }),
    state: computed<QueryState>(() => {
      if (!missing.value.length) return 'ready'
      return failed.value ? 'failed' : 'waiting'
    }),
    problem: computed(() => failed.value?.problem.value ?? ''),
    isFetching: computed(() => !failed.value && all.some(({ isFetching }) => isFetching.value)),
    reload: async () => (await Promise.all(missing.value.map((query) => query.reload()))).every(Boolean),
  }
}
