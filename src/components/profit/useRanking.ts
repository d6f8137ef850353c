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

interface Params {
  limit: number
  /** Undefined for all portfolios. */
  portfolio_id?: string
  sort_by?: ProfitOrder
}

interface Options {
  /** How to sort a complete list. Short lists are sorted by the backend. */
  order?: () => RankOrder
}

/**
 * The rows of a ranking, divided into gains and losses. While new parameters are loading, the previous rows remain
 * and `isBehind` is true.
 */
export function useRanking(
  kind: RankedKind,
  scope: RankScope,
  getParams: () => Params | undefined,
  { order }: Options = {},
) {
  const masks = useDesensitize()
  const query = useProfitQuery(
    rankingCalls[kind][scope] as Endpoint<string, never, Params, Ranking<Ranked>>,
    getParams,
    // Complete and short rankings have separate copies on this device. Pages refetch the complete one on each visit.
    order ? { copy: 'whole', staleTime: 0 } : { copy: 'short' },
  )
  const lists = computed(() => {
    const ranking = query.loaded.value?.data
    if (!ranking) return undefined
    const currency = ranking.display_currency || 'CNY'
    const { profit_top = [], loss_top = [] } = order
      ? arrangeRanking(ranking, order(), kind, currency)
      : ranking
    const rowsOf = scope === 'portfolio' ? portfolioRows : assetRows
    const words = { kind, currency, masks, isPage: order !== undefined }
    return { gains: rowsOf(profit_top, words), losses: rowsOf(loss_top, words) }
  })
  return { ...query, data: lists }
}
