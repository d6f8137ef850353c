import { getAssets } from '@/api/assets'
import { useQuery } from '@/composables/useQuery'

/**
 * All of the user's holdings, for lookups and lists. Pages share the cached response, which becomes stale after each
 * write, and after a minute because prices change.
 */
export const useAllHoldings = (isEnabled: () => boolean = () => true) =>
  useQuery(getAssets, () => (isEnabled() ? {} : undefined), { staleTime: 60_000 })
