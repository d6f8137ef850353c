import { computed } from 'vue'
import { getFeeItems, type FeeItem } from '@/api/trades'
import { useQuery } from '@/composables/useQuery'
import type { FeeDirection } from '@/services/trades/feeDetail'

/** The possible fee items for a scene and direction. No request if `getParams` returns undefined. */
export function useFeeItems(getParams: () => { scene: string; direction: FeeDirection } | undefined) {
  const query = useQuery(getFeeItems, getParams, { staleTime: 10 * 60_000 })
  const items = computed<FeeItem[]>(() => {
    const { scene = '', direction = '' } = query.shown.value ?? {}
    return query.data.value?.scenes[scene]?.[direction] ?? []
  })
  return { items, state: query.state, reload: query.reload }
}
