import { computed, shallowRef, watch } from 'vue'
import { stale, useLatest } from '@/composables/useLatest'
import { hideLoading, showLoading, showToast } from '@/platform/dialogs'
import { onEvent } from '@/platform/events'
import type { HomeStats } from '@/records/home'
import { demoData } from '@/services/home/demoFigures'
import {
  getHomeStats,
  isEmptyStats,
  refreshAllPrices,
  type HomeStatsCacheEntry,
} from '@/services/home/homeFigures'
import { useChartCacheStore } from '@/stores/chartCache'
import { useUserStore } from '@/stores/user'
import { analytics } from '@/utils/analytics'
import { readAnalysisDirtyAt } from '@/utils/dataInvalidation'
import { consumeHomeStatsDirty } from '@/services/home/homeStatsCache'
import { storage } from '@/utils/storage'
import { useHomeTrend } from './useHomeTrend'
import { showSaveError } from '@/utils/toast'

export type HomeLoadState = 'initial' | 'loading' | 'ready' | 'demo' | 'failed'

const freshFor = 60_000
const refreshPause = 60_000

/** The headline figures and their trend: at once from the last time, then fresh from the backend. */
export function useHomeFigures(options: { loadBeside: () => Promise<unknown>[] }) {
  const user = useUserStore()
  const cache = useChartCacheStore()
  const { ask, forget } = useLatest()

  const state = shallowRef<HomeLoadState>('initial')
  const stats = shallowRef<HomeStats>()
  const isDemo = computed(() => state.value === 'demo')
  const isWaiting = computed(() => state.value === 'initial' || state.value === 'loading')
  /** A quiet refresh takes long enough to be told of. */
  const refreshing = shallowRef(false)
  /** Rises when the day's profit changed under the user's eyes. */
  const flashes = shallowRef(0)

  const trend = useHomeTrend({ onLoaded: keepCopy })

  /** What the figures on screen were asked with. */
  let asked = { at: 0, currency: '', fxPnl: true }

  const hasFigures = () => state.value === 'ready' || state.value === 'demo'

  function show(figures: HomeStats, demo: boolean) {
    stats.value = figures
    state.value = demo ? 'demo' : 'ready'
  }

  function enterDemoMode() {
    forget()
    refreshing.value = false
    asked.at = 0
    show(demoData.homeStats, true)
  }

  /** The former user's figures are gone before anybody else signs in. */
  function clear() {
    refreshing.value = false
    stats.value = undefined
    state.value = 'initial'
  }
  onEvent('auth:user-switch', clear)

  watch(
    () => ({ signedIn: user.isLoggedIn, checking: user.isAuthChecking }),
    ({ signedIn, checking }, before) => {
      if (signedIn && !before.signedIn) clear()
      else if (!signedIn && !checking) enterDemoMode()
    },
  )

  /** True when figures are on screen, be it those of the last time. */
  function restore(): boolean {
    if (hasFigures()) return true
    const copy = readCopy()
    if (!copy) return false
    const { stats: figures, isDemoMode, timestamp, trendData, trendTimeRange } = copy
    asked = { at: timestamp || 0, currency: figures.displayCurrency || 'CNY', fxPnl: user.displayFxPnl }
    cache.restoreHomeData(copy)
    show(figures, isDemoMode)
    trend.restore(trendData, trendTimeRange)
    return true
  }

  function readCopy(): HomeStatsCacheEntry | undefined {
    if (!user.isLoggedIn) return undefined
    try {
      const copy = storage.get('home_stats_cache', user.userInfo) as HomeStatsCacheEntry | undefined
      return copy?.stats ? copy : undefined
    } catch (error) {
      console.error('读取首页缓存失败:', error)
      return undefined
    }
  }

  function keepCopy() {
    if (!user.isLoggedIn || !stats.value || !hasFigures()) return
    const entry: HomeStatsCacheEntry = {
      stats: stats.value,
      isDemoMode: isDemo.value,
      trendData: trend.trend.value ?? null,
      trendTimeRange: trend.shownRange() ?? trend.range.value,
      timestamp: asked.at,
    }
    try {
      storage.set('home_stats_cache', entry, user.userInfo)
    } catch (error) {
      console.warn('保存首页缓存失败:', error)
    }
  }

  /** With a skeleton or a message of its own when nothing is on screen yet. */
  async function load({ useCache = true } = {}): Promise<void> {
    if (!user.isLoggedIn) {
      if (!user.isAuthChecking) enterDemoMode()
      else state.value = 'loading'
      return
    }
    if (!hasFigures()) state.value = 'loading'
    await fetchFigures({ silent: false, useCache })
  }

  async function refreshQuietly({ useCache = true } = {}): Promise<void> {
    if (!user.isLoggedIn) return
    const timer = setTimeout(() => (refreshing.value = true), 800)
    await fetchFigures({ silent: true, useCache })
    clearTimeout(timer)
    refreshing.value = false
  }

  async function fetchFigures({ silent, useCache }: { silent: boolean; useCache: boolean }): Promise<void> {
    // What changed the total also changed the trends of all ranges.
    if (!useCache) cache.forceRefresh()
    const question = { at: Date.now(), currency: user.mainCurrency, fxPnl: user.displayFxPnl }
    const beside = Promise.allSettled([trend.load({ useCache, silent }), ...options.loadBeside()])
    try {
      const answer = await ask(getHomeStats(silent ? { errorDisplay: 'silent' } : {}))
      if (answer === stale) return
      const before = state.value === 'ready' ? stats.value?.holdingPnl : undefined
      const demo = isEmptyStats(answer)
      asked = question
      show(demo || !answer ? demoData.homeStats : answer, demo)
      if (before !== undefined && before !== stats.value?.holdingPnl) flashes.value += 1
      cache.setHomeStats(stats.value ?? null, demo)
      keepCopy()
    } catch (error) {
      console.error('获取首页数据失败', error)
      if (hasFigures()) return
      state.value = 'failed'
      showSaveError(error, '加载失败')
    }
    await beside
  }

  /** On each show: nothing is asked while the figures are young and nothing has changed them. */
  function refreshOnShow(): Promise<void> {
    const wasInvalidated = consumeHomeStatsDirty()
    if (!restore()) return load()
    const hasChanged =
      wasInvalidated ||
      readAnalysisDirtyAt() >= asked.at ||
      asked.currency !== user.mainCurrency ||
      asked.fxPnl !== user.displayFxPnl
    if (!hasChanged && Date.now() - asked.at < freshFor) return Promise.resolve()
    return refreshQuietly({ useCache: !hasChanged })
  }

  // The newest prices of all holdings, at most once a minute.
  const pricesRunning = shallowRef(false)
  let pricesEndedAt = 0
  async function refreshAllPortfolios() {
    if (pricesRunning.value) return
    if (!user.isLoggedIn) return showToast({ title: '演示模式无需刷新' })
    const left = refreshPause - (Date.now() - pricesEndedAt)
    if (left > 0) return showToast({ title: `刷新太频繁，请${Math.ceil(left / 1000)}秒后再试` })
    pricesRunning.value = true
    showLoading('正在刷新...')
    let message: string | undefined
    try {
      const answer = await refreshAllPrices()
      const count = answer.total_updated ?? answer.updated_portfolios ?? 0
      message = answer.success ? `更新成功: ${count}个资产` : '刷新失败'
      if (answer.success) {
        analytics.track('global_refresh', { updated_count: count })
        void load({ useCache: false })
      }
    } catch (error) {
      console.error('全局刷新失败', error)
      // The request layer has told of a refused one.
      if ((error as { statusCode?: number }).statusCode !== 403) message = '刷新失败'
    }
    hideLoading()
    if (message) showToast({ title: message, duration: 2000 })
    pricesRunning.value = false
    pricesEndedAt = Date.now()
  }

  return {
    state,
    stats,
    isDemo,
    isWaiting,
    refreshing,
    flashes,
    trend,
    load,
    refreshQuietly,
    refreshOnShow,
    pricesRunning,
    refreshAllPortfolios,
  }
}
