import { shallowRef, watch } from 'vue'
import type { ShownAnswer } from '@/composables/useAnswer'
import type { Asset } from '@/records/assets'
import { isRecalculating } from '@/services/assets/recalculation'

/**
 * Totals over holdings are asked for again while the backend works these out, and once more afterwards: what it said
 * of the totals meanwhile may be from before the end.
 */
export function useTotalsInStep<Totals>() {
  const isWorking = shallowRef(false)
  const overtaken = shallowRef<Totals>()

  return {
    /** For `pollWhile` of the totals. */
    areBehind: (totals: Totals) => isWorking.value || totals === overtaken.value,
    follow(holdings: ShownAnswer<unknown, Asset[]>, totals: ShownAnswer<unknown, Totals>) {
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
