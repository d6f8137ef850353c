import { computed } from 'vue'
import type { Endpoint } from '@/api/endpoint'
import type { ProfitOrder, Ranking } from '@/api/profitRanks'
import { useDesensitize } from '@/composables/useDesensitize'
import {
  arrangeRanking,
  rankingCalls,
  type RankedKind,
  type RankOrder,
  type RankScope,
} from '@/services/profit/rankings'
import { assetRows, portfolioRows, type Ranked } from '@/services/profit/rankRows'
import { useProfitQuery } from './useProfitQuery'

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
  const answer = useProfitQuery(
    rankingCalls[kind][scope] as Endpoint<string, never, Question, Ranking<Ranked>>,
    question,
    // A whole ranking leaves the device's copy of the short one alone.
    { copy: order ? 'whole' : 'short' },
  )
  const lists = computed(() => {
    const found = answer.known.value?.data
    if (!found) return undefined
    const currency = found.display_currency || 'CNY'
    const { profit_top = [], loss_top = [] } = order ? arrangeRanking(found, order(), kind, currency) : found
    const rowsOf = scope === 'portfolio' ? portfolioRows : assetRows
    const words = { kind, currency, masks, isPage: order !== undefined }
    return { gains: rowsOf(profit_top, words), losses: rowsOf(loss_top, words) }
  })
  return { ...answer, data: lists }
}
