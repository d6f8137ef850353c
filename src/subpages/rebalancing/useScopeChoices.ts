import { computed } from 'vue'
import { getPortfolios } from '@/api/portfolios'
import { getTagTypes } from '@/api/tags'
import { combineQueries } from '@/composables/combineQueries'
import { useQuery } from '@/composables/useQuery'
import { portfolioTagTypes } from '@/services/rebalancing/creation'

/** The tags and portfolios by which a plan's holdings can be chosen. */
export function useScopeChoices() {
  const types = useQuery(getTagTypes)
  const portfolios = useQuery(getPortfolios)
  const both = combineQueries({ types, portfolios })
  return {
    types,
    choices: computed(() => ({
      portfolios: (portfolios.data.value ?? []).map(({ id, name }) => ({ id, name })),
      loading: both.state.value === 'waiting',
      problem: both.problem.value,
      onRetry: both.reload,
      portfolioTagTypes: portfolioTagTypes(types.data.value ?? []),
    })),
  }
}
