import { computed, watch } from 'vue'
import { getCashSummary } from '@/api/cash'
import { useQuery } from '@/composables/useQuery'
import { onShow } from '@/platform/pageLifecycle'
import { describeCash } from '@/services/home/homeOverview'
import { analytics } from '@/utils/analytics'
import { devicePersister } from '@/utils/devicePersister'

/** The total balance of the user's cash accounts. */
export function useCashRow(isEnabled: () => boolean) {
  const summary = useQuery(getCashSummary, () => (isEnabled() ? {} : undefined), {
    staleTime: 60_000,
    persister: devicePersister('cash summary'),
  })
  const cash = computed(() => describeCash(summary.data.value))

  /** Reports the row to the usage statistics, once each time the page is shown. */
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
