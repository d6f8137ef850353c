import { computed } from 'vue'
import { getPortfolios, type Portfolio } from '@/api/portfolios'
import { useDesensitize } from '@/composables/useDesensitize'
import { useQuery, type QueryOptions } from '@/composables/useQuery'

/** The user's portfolios, with options to filter a list by portfolio; "" means all. */
export function usePortfolioChoices({
  staleTime,
}: Pick<QueryOptions<object, Portfolio[]>, 'staleTime'> = {}) {
  const { maskName } = useDesensitize()
  const portfolios = useQuery(getPortfolios, () => ({}), { staleTime })
  const options = computed(() => [
    { value: '', label: '全部组合' },
    ...(portfolios.data.value ?? []).map(({ id, name }) => ({ value: id, label: maskName(name) })),
  ])
  return { portfolios, options }
}
