import { computed } from 'vue'
import { useAnswer } from '@/composables/useAnswer'
import { useDesensitize } from '@/composables/useDesensitize'
import type { ProfitOrder, Ranking } from '@/records/profitRanks'
import { assetRows, portfolioRows, type Ranked } from '@/services/profit/rankRows'
import {
  arrangeRanking,
  rankingCalls,
  type RankedKind,
  type RankOrder,
  type RankScope,
} from '@/services/profit/rankings'
import { call } from '@/utils/call'

interface Question {
  limit: number
  /** All of them without one. */
  portfolio_id?: string
  sort_by?: ProfitOrder
}

interface Options {
  /** The order of a full list; a short one stands as it comes. */
  order?: () => RankOrder
}

/** What the analysis tab shows may be half an hour old, unless the books changed. */
const freshFor = 30 * 60_000

/**
 * The gains and the losses of one ranking, ready to be drawn. While another question is under way its predecessor's
 * rows stay, and `isBehind` says so; an answer that comes late is none of theirs.
 */
export function useRanking(
  kind: RankedKind,
  scope: RankScope,
  question: () => Question | undefined,
  { order }: Options = {},
) {
  const masks = useDesensitize()
  const endpoint = rankingCalls[kind][scope]
  const answer = useAnswer<Question, Ranking<Ranked>>(
    `${kind} ranking of ${scope}s`,
    question,
    (asked, display) => call(endpoint, asked as never, display) as Promise<Ranking<Ranked>>,
    { freshFor, about: endpoint },
  )
  const known = computed<Ranking<Ranked> | undefined>(
    (before) => answer.data.value ?? (answer.state.value === 'waiting' ? before : undefined),
  )
  const lists = computed(() => {
    const { value: found } = known
    if (!found) return undefined
    const currency = found.display_currency || 'CNY'
    const { profit_top = [], loss_top = [] } = order ? arrangeRanking(found, order(), kind, currency) : found
    const rowsOf = scope === 'portfolio' ? portfolioRows : assetRows
    const words = { kind, currency, masks, isPage: order !== undefined }
    return { gains: rowsOf(profit_top, words), losses: rowsOf(loss_top, words) }
  })
  return {
    lists,
    isBehind: computed(() => lists.value !== undefined && answer.data.value === undefined),
    problem: answer.problem,
    isAsking: answer.isAsking,
    state: answer.state,
    reload: answer.reload,
  }
}
