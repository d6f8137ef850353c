import { computed } from 'vue'
import { useAnswer } from '@/composables/useAnswer'
import type { AnswerOf, Endpoint, GivenTo } from '@/records/endpoint'
import { lastAnswer } from '@/utils/lastAnswer'

/** What the analysis tab shows may be half an hour old, unless the books changed or the day did. */
export const freshFor = 30 * 60_000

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
export function useProfitAnswer<E extends Endpoint>(
  endpoint: E,
  question: () => GivenTo<E> | undefined,
  { copy = 'profit', keeps = () => false }: Options<GivenTo<E>> = {},
) {
  const answer = useAnswer(endpoint, question, {
    freshFor,
    copy: lastAnswer<GivenTo<E>, AnswerOf<E>>(copy),
  })
  type Known = { asked: GivenTo<E>; data: AnswerOf<E> } | undefined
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
