import { computed, shallowRef } from 'vue'
import { stale, useLatest } from '@/composables/useLatest'
import { onEvent } from '@/platform/events'
import type { CashSummary } from '@/records/cash'
import { getCashSummary } from '@/services/home/homeFigures'
import { describeCash } from '@/services/home/homeOverview'
import { useUserStore } from '@/stores/user'
import { analytics } from '@/utils/analytics'

/** What lies on the user's cash accounts. */
export function useCashRow(isWanted: () => boolean) {
  const user = useUserStore()
  const { ask } = useLatest()
  const summary = shallowRef<CashSummary>()
  const cash = computed(() => (isWanted() ? describeCash(summary.value) : undefined))
  let reported = false
  let inFlight: Promise<void> | undefined

  const clear = () => void (summary.value = undefined)
  onEvent('auth:logout', clear)
  onEvent('auth:user-switch', clear)

  /** Asked once, also when the figures are loaded with it. */
  function load(): Promise<void> {
    if (!user.isLoggedIn) return Promise.resolve(clear())
    inFlight ??= fetchSummary().finally(() => (inFlight = undefined))
    return inFlight
  }

  async function fetchSummary(): Promise<void> {
    try {
      const answer = await ask(getCashSummary())
      if (answer === stale) return
      summary.value = answer
    } catch {
      // The row of the last time would pass for today's.
      clear()
    }
    report()
  }

  /** Once per show. */
  function report() {
    if (reported || !cash.value) return
    reported = true
    analytics.track('home_cash_row_view', { show_setting: true, negative: cash.value.negative })
  }

  function onPageShown(): Promise<void> {
    reported = false
    return load()
  }

  return { cash, load, onPageShown }
}
