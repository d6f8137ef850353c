import { computed } from 'vue'
import { getDailyQuotes, type DailyQuotes } from '@/api/market'
import { useQuery } from '@/composables/useQuery'
import { statusOf } from '@/platform/http'
import { areQuotesFresh } from '@/services/market/dailyQuotes'
import { analytics } from '@/utils/analytics'
import { call, type CallOptions } from '@/utils/call'
import { devicePersister } from '@/utils/devicePersister'

/** Today's quotes, for the users' and the operators' page. `report` returns details for usage statistics. */
export function useDailyQuotes(report: (quotes: DailyQuotes) => object) {
  let isForced = false

  async function fetchQuotes(_params: object, options: CallOptions): Promise<DailyQuotes> {
    const is_refresh = isForced
    try {
      const quotes = await call(getDailyQuotes, is_refresh ? { refresh: 1 } : {}, options)
      analytics.track('daily_quote_loaded', { ...report(quotes), is_refresh })
      return quotes
    } catch (failure) {
      // The backend responds with 403 if quotes are switched off.
      if (statusOf(failure) === 403) return { estimate_enabled: false }
      throw failure
    }
  }
  const query = useQuery<object, DailyQuotes>(fetchQuotes, () => ({}), {
    name: 'daily quotes',
    staleTime: 60_000,
    persister: devicePersister('daily quotes', { isGood: areQuotesFresh }),
    about: getDailyQuotes,
    toastsRefetchError: true,
  })

  async function refresh(trigger: 'button' | 'pull'): Promise<void> {
    if (trigger === 'button' && query.isFetching.value) return
    analytics.track('daily_quote_refresh', { trigger })
    isForced = true
    const reloading = query.reload()
    isForced = false
    await reloading
  }

  return {
    query,
    refresh,
    holdings: computed(() => {
      const holdings = query.data.value?.holdings
      return Array.isArray(holdings) ? holdings : []
    }),
  }
}
