import { computed, shallowRef } from 'vue'
import type { IndustryStandard } from '@/api/allocation'
import type { Endpoint, ResponseOf } from '@/api/endpoint'
import { usePreviousData } from '@/composables/usePreviousData'
import { useQuery, type QueryOptions } from '@/composables/useQuery'

type Params = { industry_standard: IndustryStandard }

/** Queries figures by industry. `first` is the classification to start with; the user can switch to the other. */
export function useByIndustry<E extends Endpoint<string, never, Params>>(
  endpoint: E,
  { first = 'sw', ...options }: QueryOptions<Params, ResponseOf<E>> & { first?: IndustryStandard } = {},
) {
  const standard = shallowRef<IndustryStandard>(first)
  const getParams = () => ({ industry_standard: standard.value })
  const query = usePreviousData(
    useQuery<Params, ResponseOf<E>>(endpoint as never, getParams, { ...options, name: endpoint.path }),
    ({ industry_standard }) => (standard.value = industry_standard),
  )
  return {
    ...query,
    standard: computed(() => standard.value),
    choose(next: IndustryStandard) {
      if (!query.isSwitching.value) standard.value = next
    },
  }
}
