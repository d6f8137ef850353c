import { computed } from 'vue'
import type { Endpoint, RequestOf, ResponseOf } from '@/api/endpoint'
import { useQuery } from '@/composables/useQuery'
import { devicePersister } from '@/utils/devicePersister'

/** What the analysis tab shows may be half an hour old, unless the books changed or the day did. */
export const staleTime = 30 * 60_000

interface Options<Question> {
  /** Names the device's copy where one endpoint answers for several places. */
  copy?: string
  /** Whether the former answer stays for good when the new one fails. */
  keeps?: (asked: Question) => boolean
}

/**
 * Asks for figures of the profit view. While another question is under way its predecessor's answer stays, and
 * `isBehind` says so.
 */
export function useProfitQuery<E extends Endpoint>(
  endpoint: E,
  question: () => RequestOf<E> | undefined,
  { copy = 'profit', keeps = () => false }: Options<RequestOf<E>> = {},
) {
  const answer = useQuery(endpoint, question, {
    staleTime,
    persister: devicePersister<RequestOf<E>, ResponseOf<E>>(copy),
  })
  type Known = { asked: RequestOf<E>; data: ResponseOf<E> } | undefined
  const known = computed<Known>((before) => {
    const data = answer.data.value
    const asked = answer.shown.value
    if (data !== undefined && asked) return { data, asked }
    if (!before || answer.state.value === 'idle') return undefined
    return answer.state.value === 'waiting' || keeps(before.asked) ? before : undefined
  })
  return {
    ...answer,
    known,
    isBehind: computed(() => known.value !== undefined && answer.data.value === undefined),
  }
}

/** All portfolios go without a name. */
export const ofPortfolio = (id: string) => (id === 'all' ? {} : { portfolio_id: id })
