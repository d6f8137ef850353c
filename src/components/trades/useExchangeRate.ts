import { computed } from 'vue'
import { getExchangeRate } from '@/api/market'
import { useQuery } from '@/composables/useQuery'
import { getTodayString } from '@/utils/format'

/** CNY for one unit of a currency, on an earlier day where one is given: what was paid then cost that much. */
export function useExchangeRate(currency: () => string | null | undefined, day?: () => string | undefined) {
  const isForeign = computed(() => (currency() || 'CNY') !== 'CNY')
  const earlierDay = () => {
    const date = day?.()
    return date && date < getTodayString() ? { date } : {}
  }
  const quote = useQuery(getExchangeRate, () =>
    isForeign.value ? { from: currency()!, to: 'CNY', ...earlierDay() } : undefined,
  )
  return {
    /** Null while the service hasn't said, or when it doesn't know: nothing foreign counts one to one. */
    rate: computed(() => {
      if (!isForeign.value) return 1
      const rate = Number(quote.data.value?.rate)
      return rate > 0 && rate !== 1 ? rate : null
    }),
    isFetching: quote.isFetching,
    settled: quote.settled,
    reload: quote.reload,
  }
}
