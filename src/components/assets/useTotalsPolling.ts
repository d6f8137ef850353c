import { shallowRef, watch } from 'vue'
import type { Asset } from '@/api/assets'
import type { QueryResult } from '@/composables/useQuery'
import { isRecalculating } from '@/services/assets/recalculation'

/**
 * Totals over holdings are asked for again while the backend works these out, and once more afterwards: what it said
 * of the totals meanwhile may be from before the end.
 */
export function useTotalsPolling<Totals>() {
  const isWorking = shallowRef(false)
  const overtaken = shallowRef<Totals>()

  return {
    /** For `pollWhile` of the totals. */
    areBehind: (totals: Totals) => isWorking.value || totals === overtaken.value,
    follow(holdings: QueryResult<unknown, Asset[]>, totals: QueryResult<unknown, Totals>) {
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
