import { computed } from 'vue'
import type { Endpoint, RequestOf, ResponseOf } from '@/api/endpoint'
import { useQuery } from '@/composables/useQuery'
import { devicePersister } from '@/utils/devicePersister'

/** Responses for the analysis tab are stale after half an hour, at midnight and after each write. */
export const staleTime = 30 * 60_000

interface Options<Params> {
  /** The name of the stored copy, if several parts of a page use the same endpoint. */
  copy?: string
  /** Whether to keep showing the previous data if the request fails. */
  keeps?: (params: Params) => boolean
  /** In place of half an hour. */
  staleTime?: number
}

/**
 * Queries figures for the analysis tab. While new parameters are loading, `loaded` still holds the previous data and
 * `isBehind` is true.
 */
export function useProfitQuery<E extends Endpoint>(
  endpoint: E,
  getParams: () => RequestOf<E> | undefined,
  { copy = 'profit', keeps = () => false, ...options }: Options<RequestOf<E>> = {},
) {
  const query = useQuery(endpoint, getParams, {
    staleTime,
    ...options,
    persister: devicePersister<RequestOf<E>, ResponseOf<E>>(copy),
  })
  type LoadedData = { params: RequestOf<E>; data: ResponseOf<E> } | undefined
  const shown = computed<LoadedData>((before) => {
    const data = query.data.value
    const params = query.shown.value
    if (data !== undefined && params) return { data, params }
    if (!before || query.state.value === 'idle') return undefined
    return query.state.value === 'waiting' || keeps(before.params) ? before : undefined
  })
  return {
    ...query,
    loaded: shown,
    isBehind: computed(() => shown.value !== undefined && query.data.value === undefined),
  }
}

/** The request parameter for a portfolio; "all" is sent as no parameter. */
export const portfolioParam = (id: string) => (id === 'all' ? {} : { portfolio_id: id })
