import { computed, shallowRef } from 'vue'
import { stale, useLatest } from '@/composables/useLatest'
import { showToast } from '@/platform/dialogs'
import { onEvent } from '@/platform/events'
import type { AssetSort, Portfolio } from '@/records/portfolios'
import { getPortfolios } from '@/services/assets/holdings'
import { sortPortfolios, splitPortfolios } from '@/services/portfolios/portfolios'
import { useUserStore } from '@/stores/user'
import { analytics } from '@/utils/analytics'
import { saveUserSetting } from '@/utils/settings'
import { readSwrCache, writeSwrCache } from '@/utils/swrCache'
import { showSaveError } from '@/utils/toast'

const cacheKey = 'portfolio_list_cache'

/** The signed-in user's portfolios: what the tab lists, and which of them stands alone. */
export function usePortfolioList() {
  const user = useUserStore()
  const { ask } = useLatest()

  const portfolios = shallowRef<Portfolio[]>([])
  const state = shallowRef<'idle' | 'loading' | 'failed'>('idle')
  const sort = shallowRef<AssetSort>('custom')

  const groups = computed(() => splitPortfolios(portfolios.value, user.autoCollapseCleared))
  const total = computed(() => portfolios.value.reduce((sum, each) => sum + (each.total_amount ?? 0), 0))
  /** The one active portfolio when there is exactly one. */
  const single = computed(() => (groups.value.active.length === 1 ? groups.value.active[0] : undefined))
  const isSingleMode = computed(() => user.singlePortfolioMode && single.value !== undefined)

  const clear = () => {
    portfolios.value = []
    state.value = 'idle'
  }
  onEvent('auth:logout', clear)
  onEvent('auth:user-switch', clear)

  async function loadPortfolioList(): Promise<void> {
    if (!user.isLoggedIn) return clear()
    if (portfolios.value.length === 0) showCopy()
    state.value = portfolios.value.length === 0 ? 'loading' : 'idle'
    try {
      const answer = await ask(getPortfolios())
      if (answer === stale) return
      if (!Array.isArray(answer)) throw new Error('the answer is no list')
      portfolios.value = answer
      writeSwrCache(cacheKey, user.userInfo, answer)
      leaveSingleMode()
      portfolios.value = sortPortfolios(answer, sort.value)
      state.value = 'idle'
    } catch (error) {
      console.error('[Portfolio] 加载组合失败:', error)
      state.value = portfolios.value.length === 0 ? 'failed' : 'idle'
      if (state.value === 'failed') showSaveError(error, '加载失败')
    }
  }

  function dropPortfolio(id: string) {
    portfolios.value = portfolios.value.filter((portfolio) => portfolio.id !== id)
    void loadPortfolioList()
  }

  /** The list as it was last time, until the backend has answered. */
  function showCopy() {
    const copy = readSwrCache<Portfolio[]>(cacheKey, user.userInfo)?.data
    if (Array.isArray(copy) && copy.length) portfolios.value = sortPortfolios(copy, sort.value)
  }

  /** With a second portfolio the list is needed again. */
  function leaveSingleMode() {
    const count = groups.value.active.length
    if (!user.singlePortfolioMode || count <= 1) return
    user.setSinglePortfolioMode(false)
    saveUserSetting('single_portfolio_mode', false).catch(() => {})
    showToast({ title: '组合超过1个，已切换为列表' })
    analytics.track('single_portfolio_mode_auto_disabled', { portfolio_count: count })
  }

  function sortBy(mode: AssetSort) {
    sort.value = mode
    // The user's own order is the backend's.
    if (mode === 'custom') void loadPortfolioList()
    else portfolios.value = sortPortfolios(portfolios.value, mode)
  }

  return {
    portfolios,
    state,
    sort,
    groups,
    total,
    single,
    isSingleMode,
    loadPortfolioList,
    dropPortfolio,
    sortBy,
  }
}
