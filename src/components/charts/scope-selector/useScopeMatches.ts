import { computed, onScopeDispose, shallowRef, watch } from 'vue'
import { matchScope } from '@/api/charts'
import type { AssetScope } from '@/api/scope'
import { useQuery } from '@/composables/useQuery'
import { isScopeComplete } from '@/services/charts/scope'

/** The debounce time in milliseconds, as users tap several tags in a row. */
const pause = 300

/** The portfolios that currently have the tags of a scope. While `waits` is true, requests are debounced. */
export function useScopeMatches(scope: () => AssetScope, waits: () => boolean) {
  const filtersOfScope = computed(() => {
    const { mode, filters = [] } = scope()
    return mode === 'portfolio_tag' && isScopeComplete(scope()) ? JSON.stringify(filters) : ''
  })
  const requested = shallowRef(filtersOfScope.value)
  let timer: ReturnType<typeof setTimeout> | undefined
  const stop = () => clearTimeout(timer)
  watch(filtersOfScope, (filters) => {
    stop()
    if (filters && waits()) timer = setTimeout(() => (requested.value = filters), pause)
    else requested.value = filters
  })
  onScopeDispose(stop)

  const query = useQuery(matchScope, () =>
    requested.value
      ? { body: { mode: 'portfolio_tag' as const, filters: JSON.parse(requested.value) as [] } }
      : undefined,
  )
  const isCurrent = computed(() => requested.value === filtersOfScope.value)
  return {
    /** Empty until the response for the currently chosen tags has arrived. */
    ids: computed(() => (isCurrent.value ? (query.data.value ?? []).map(({ id }) => id) : [])),
    isMatching: computed(() => !isCurrent.value || query.state.value === 'waiting'),
    hasFailed: computed(() => isCurrent.value && query.state.value === 'failed'),
    reload: query.reload,
  }
}
