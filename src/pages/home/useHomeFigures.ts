import { computed, shallowRef, watch } from 'vue'
import { useHomeStats } from '@/components/home/useHomeStats'
import { usePage } from '@/platform/pageLifecycle'
import { demoData } from '@/services/home/demoFigures'
import { isEmptyStats } from '@/services/home/homeFigures'
import { useUserStore } from '@/stores/user'

/** Milliseconds after which a running request shows a loading indicator. */
const quietFor = 800

/** The user's total figures. Users without any records see demo figures. */
export function useHomeFigures() {
  const user = useUserStore()
  const page = usePage()
  const query = useHomeStats()

  // After the session has expired, the user's own figures stay behind the sign-in page, instead of demo figures.
  const isDemo = computed(() =>
    user.isLoggedIn || user.ledgerOwner ? isEmptyStats(query.data.value) : !user.isAuthChecking,
  )
  const stats = computed(() => (isDemo.value ? demoData.homeStats : query.data.value))
  const hasFailed = computed(() => !stats.value && query.state.value === 'failed')

  const refreshing = shallowRef(false)
  watch(
    query.isFetching,
    (isFetching, _, onCleanup) => {
      refreshing.value = false
      if (!isFetching) return
      const timer = setTimeout(() => (refreshing.value = true), quietFor)
      onCleanup(() => clearTimeout(timer))
    },
    { immediate: true },
  )

  /** Incremented when the day's profit changes while the page is visible. */
  const flashes = shallowRef(0)
  watch([query.data, () => user.ledgerOwner], ([now, owner], [before, formerOwner]) => {
    if (!now || !before || isEmptyStats(before) || owner !== formerOwner || !page.visible.value) return
    if (now.holdingPnl !== before.holdingPnl) flashes.value += 1
  })

  return {
    stats,
    isDemo,
    isWaiting: computed(() => !stats.value && !hasFailed.value),
    hasFailed,
    problem: query.problem,
    refreshing,
    flashes,
    reload: query.reload,
  }
}
