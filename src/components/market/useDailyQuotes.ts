import { computed } from 'vue'
import { useAnswer } from '@/composables/useAnswer'
import { statusOf } from '@/platform/http'
import { getDailyQuotes, type DailyQuotes } from '@/records/market'
import { areQuotesGood } from '@/services/market/dailyQuotes'
import { analytics } from '@/utils/analytics'
import { call, type CallOptions } from '@/utils/call'
import { lastAnswer } from '@/utils/lastAnswer'

/** Today's quotes, which two pages show. `report` tells of each answer what its page counts. */
export function useDailyQuotes(report: (quotes: DailyQuotes) => object) {
  let isForced = false

  async function ask(_question: object, options: CallOptions): Promise<DailyQuotes> {
    const is_refresh = isForced
    try {
      const quotes = await call(getDailyQuotes, is_refresh ? { refresh: 1 } : {}, options)
      analytics.track('daily_quote_loaded', { ...report(quotes), is_refresh })
      return quotes
    } catch (failure) {
      // That is how the service says that it has switched them off.
      if (statusOf(failure) === 403) return { estimate_enabled: false }
      throw failure
    }
  }
  const answer = useAnswer<object, DailyQuotes>(ask, () => ({}), {
    name: 'daily quotes',
    freshFor: 60_000,
    copy: lastAnswer('daily quotes', { isGood: areQuotesGood }),
    about: getDailyQuotes,
    tellsWhenOld: true,
  })

  async function refresh(trigger: 'button' | 'pull'): Promise<void> {
    if (trigger === 'button' && answer.isAsking.value) return
    analytics.track('daily_quote_refresh', { trigger })
    isForced = true
    const isDone = answer.reload()
    isForced = false
    await isDone
  }

  return {
    answer,
    refresh,
    holdings: computed(() => {
      const holdings = answer.data.value?.holdings
      return Array.isArray(holdings) ? holdings : []
    }),
  }
}
