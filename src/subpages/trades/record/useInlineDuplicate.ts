import { computed, onScopeDispose, shallowRef, watch } from 'vue'
import { findSameDay, type SameDayDuplicate, type SameDayParams } from '@/api/trades'
import { useQuery } from '@/composables/useQuery'
import { movedMoney, sameDayParams, type RecordForm } from '@/services/trades/recordForm'

const typingPause = 300

/** Looks for an existing record of the same transaction while the user types. */
export function useInlineDuplicate(form: () => RecordForm, isDone: () => boolean) {
  const compared = computed(() => {
    const { asset, date } = form()
    return asset.id && date && movedMoney(form()) > 0 ? sameDayParams(form()) : undefined
  })
  const params = shallowRef<SameDayParams>()
  let timer: ReturnType<typeof setTimeout> | undefined
  watch(
    () => JSON.stringify(compared.value),
    () => {
      clearTimeout(timer)
      timer = setTimeout(() => (params.value = compared.value), typingPause)
    },
    { immediate: true },
  )
  let isUnmounted = false
  onScopeDispose(() => {
    isUnmounted = true
    clearTimeout(timer)
  })

  // Stop searching after saving, as the new transaction would be reported as its own duplicate.
  const query = useQuery(findSameDay, () => (isDone() ? undefined : params.value))
  const duplicate = computed(() => query.data.value?.duplicate ?? null)

  /** Searches immediately instead of waiting for a pause in typing. */
  async function searchNow(): Promise<SameDayDuplicate | null> {
    clearTimeout(timer)
    params.value = compared.value
    await query.settled()
    return isUnmounted ? null : duplicate.value
  }

  return { duplicate, isLooking: computed(() => query.state.value === 'waiting'), searchNow }
}
