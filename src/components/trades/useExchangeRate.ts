import { computed } from 'vue'
import { getExchangeRate } from '@/api/market'
import { useQuery } from '@/composables/useQuery'
import { getTodayString } from '@/utils/format'

/** The exchange rate in CNY per unit of a currency: on `day`, or else the latest. */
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
    /** Null until loaded or if unknown. Never assume 1 for a foreign currency. */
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
