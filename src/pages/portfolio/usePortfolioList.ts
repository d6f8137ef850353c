import { computed, shallowRef, watch } from 'vue'
import { getAssets } from '@/api/assets'
import { sumOfPositive } from '@/api/numbers'
import { getPortfolioDisplay, getPortfolios, type AssetSort, type Portfolio } from '@/api/portfolios'
import { usePortfolioHoldings } from '@/components/assets/usePortfolioHoldings'
import { useTotalsPolling } from '@/components/assets/useTotalsPolling'
import { prefetchQuery, useQuery } from '@/composables/useQuery'
import { showToast } from '@/platform/dialogs'
import { usePage } from '@/platform/pageLifecycle'
import { whenIdle } from '@/platform/window'
import { sortPortfolios, splitPortfolios } from '@/services/portfolios/portfolios'
import { leaveSinglePortfolioMode } from '@/services/portfolios/singlePortfolioMode'
import { useUserStore } from '@/stores/user'
import { analytics } from '@/utils/analytics'
import { devicePersister } from '@/utils/devicePersister'

const cardsOnScreen = 3

/** The user's portfolios for the portfolio tab. `single` is set if there is only one active portfolio. */
export function usePortfolioList() {
  const user = useUserStore()
  const totals = useTotalsPolling<Portfolio[]>()
  const list = useQuery(getPortfolios, () => ({}), {
    persister: devicePersister('portfolios'),
    pollWhile: totals.areBehind,
  })
  const sort = shallowRef<AssetSort>('custom')

  const portfolios = computed(() => sortPortfolios(list.data.value ?? [], sort.value))
  const groups = computed(() => splitPortfolios(portfolios.value, user.autoCollapseCleared))
  const total = computed(() => sumOfPositive(portfolios.value.map((each) => each.total_amount ?? 0)))
  const single = computed(() => (groups.value.active.length === 1 ? groups.value.active[0] : undefined))
  const isSingleMode = computed(() => user.singlePortfolioMode && single.value !== undefined)
  /** The holdings of the only portfolio. `HoldingList` uses the same cached response. */
  const holdings = usePortfolioHoldings(() => (isSingleMode.value && single.value?.id) || '')
  totals.watchTotals(holdings, list)

  // Leave single-portfolio mode if there is a second portfolio. Wait for the response, as the stored copy may be
  // outdated.
  const page = usePage()
  const isUpToDate = () => page.visible.value && !list.isFetching.value && !list.problem.value
  watch(
    () => user.singlePortfolioMode && isUpToDate() && groups.value.active.length > 1,
    (needsList) => needsList && leaveSingleMode(groups.value.active.length),
  )
  function leaveSingleMode(count: number) {
    leaveSinglePortfolioMode()
    showToast({ title: '组合超过1个，已切换为列表' })
    analytics.track('single_portfolio_mode_auto_disabled', { portfolio_count: count })
  }

  // Prefetches the portfolios on screen, as the user will probably open one of them.
  watch(
    () => (isUpToDate() ? groups.value.active.slice(0, cardsOnScreen) : []),
    async (next) => {
      for (const { id } of next) {
        await new Promise<void>(whenIdle)
        if (page.visible.value)
          await Promise.all([
            prefetchQuery(getPortfolioDisplay, { id }),
            prefetchQuery(getAssets, { portfolio_id: id }),
          ])
      }
    },
  )

  return { list, holdings, portfolios, sort, groups, total, single, isSingleMode }
}
