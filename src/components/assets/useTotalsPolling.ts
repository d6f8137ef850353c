import { shallowRef, watch } from 'vue'
import type { Asset } from '@/api/assets'
import type { QueryResult } from '@/composables/useQuery'
import { isRecalculating } from '@/services/assets/recalculation'

/**
 * Refetches totals while the backend recalculates holdings, and once more afterwards: a response from just before the
 * end is stale.
 */
export function useTotalsPolling<Totals>() {
  const isWorking = shallowRef(false)
  const overtaken = shallowRef<Totals>()

  return {
    /** Pass this as `pollWhile` to the query for the totals. */
    areBehind: (totals: Totals) => isWorking.value || totals === overtaken.value,
    watchTotals(holdings: QueryResult<unknown, Asset[]>, totals: QueryResult<unknown, Totals>) {
      watch(
        () => holdings.data.value?.some(isRecalculating) ?? false,
        async (works, worked) => {
          isWorking.value = works
          if (works || !worked) return
          await totals.settled()
          overtaken.value = totals.data.value
        },
        { immediate: true },
      )
    },
  }
}
