import { getAssets } from '@/api/assets'
import { useQuery } from '@/composables/useQuery'

/**
 * All that the user holds, for names to look up and lists to choose from. Pages share the answer: it is asked for anew
 * when the books have changed, and after a minute, since prices move.
 */
export const useAllHoldings = (isWanted: () => boolean = () => true) =>
  useQuery(getAssets, () => (isWanted() ? {} : undefined), { staleTime: 60_000 })
