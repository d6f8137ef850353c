import { shallowRef } from 'vue'
import { getInterestDetail, getPrincipalChanges } from '@/api/assets'
import { useQuery } from '@/composables/useQuery'
import type { ShownHolding } from './useShownHolding'

/** A deposit's interest and the history of its principal. */
export function useInterest({ item }: ShownHolding) {
  const isDetailOpen = shallowRef(false)
  /** The holding whose daily interest was opened. The query continues until the drawer shows another holding. */
  const detailedId = shallowRef<string>()

  const deposit = () => {
    const { id, is_custom: isCustom, interest_enabled: earns } = item.value ?? {}
    return id && isCustom && earns ? { id } : undefined
  }
  const principal = useQuery(getPrincipalChanges, deposit)
  const detail = useQuery(getInterestDetail, () =>
    detailedId.value === item.value?.id ? deposit() : undefined,
  )

  function showDetail() {
    detailedId.value = item.value?.id
    isDetailOpen.value = true
  }

  function reset() {
    detailedId.value = undefined
    isDetailOpen.value = false
  }

  return { principal, detail, isDetailOpen, showDetail, reset }
}
