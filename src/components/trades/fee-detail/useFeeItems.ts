import { computed } from 'vue'
import { useAnswer } from '@/composables/useAnswer'
import { getFeeItems, type FeeItem } from '@/records/trades'
import type { FeeDirection } from '@/services/trades/feeDetail'

/** The fees that a trade of one scene and direction may bear; nothing is asked while they aren't wanted. */
export function useFeeItems(wanted: () => { scene: string; direction: FeeDirection } | undefined) {
  const answer = useAnswer(getFeeItems, wanted, { freshFor: 10 * 60_000 })
  const items = computed<FeeItem[]>(() => {
    const { scene = '', direction = '' } = answer.shown.value ?? {}
    return answer.data.value?.scenes[scene]?.[direction] ?? []
  })
  return { items, state: answer.state, reload: answer.reload }
}
