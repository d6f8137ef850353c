import { computed } from 'vue'
import { getPortfolios } from '@/api/portfolios'
import { getTagTypes } from '@/api/tags'
import { useQuery } from '@/composables/useQuery'
import { portfolioTagTypes } from '@/services/rebalancing/creation'

/** The tags and portfolios by which a plan's holdings can be chosen. */
export function useScopeChoices() {
  const types = useQuery(getTagTypes)
  const portfolios = useQuery(getPortfolios)
  return {
    /** Whether the tag types have loaded or failed to load. */
    areTypesKnown: computed(() => types.state.value !== 'waiting'),
    tagTypes: computed(() => types.data.value ?? []),
    choices: computed(() => ({
      portfolios: (portfolios.data.value ?? []).map(({ id, name }) => ({ id, name })),
      loading: portfolios.state.value === 'waiting',
      problem: portfolios.problem.value || types.problem.value,
      onRetry: () => [types, portfolios].forEach(({ reload }) => void reload()),
      portfolioTagTypes: portfolioTagTypes(types.data.value ?? []),
    })),
  }
}
