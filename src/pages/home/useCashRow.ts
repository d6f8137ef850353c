import { computed, watch } from 'vue'
import { useAnswer } from '@/composables/useAnswer'
import { onShow } from '@/platform/pageLife'
import { getCashSummary } from '@/records/cash'
import { describeCash } from '@/services/home/homeOverview'
import { analytics } from '@/utils/analytics'
import { lastAnswer } from '@/utils/lastAnswer'

/** What lies on the user's cash accounts. */
export function useCashRow(isWanted: () => boolean) {
  const summary = useAnswer(getCashSummary, () => (isWanted() ? {} : undefined), {
    freshFor: 60_000,
    copy: lastAnswer('cash summary'),
  })
  const cash = computed(() => describeCash(summary.data.value))

  /** Once per show. */
  let isReported = false
  function report() {
    if (isReported || !cash.value) return
    isReported = true
    analytics.track('home_cash_row_view', { show_setting: true, negative: cash.value.negative })
  }
  watch(cash, report)
  onShow(() => {
    isReported = false
    report()
  })

  return { cash, isWaiting: computed(() => summary.state.value === 'waiting'), reload: summary.reload }
}
