import { shallowRef } from 'vue'
import { stale, useLatest } from '@/composables/useLatest'
import { onEvent } from '@/platform/events'
import type { TimeRange } from '@/records/charts'
import type { HomeTrendData } from '@/records/home'
import { getHomeTrend } from '@/services/home/homeFigures'
import { useChartCacheStore } from '@/stores/chartCache'
import { useUserStore } from '@/stores/user'
import { storage } from '@/utils/storage'
import { timeRangeOptions } from '@/utils/timeRange'

function readRange(): TimeRange {
  const stored = storage.get('home_trend_time_range')
  return timeRangeOptions.find(({ value }) => value === stored)?.value ?? '1m'
}

/** The course of the user's total assets over the chosen range; each range is kept for five minutes. */
export function useHomeTrend(options: { onLoaded: () => void }) {
  const user = useUserStore()
  const cache = useChartCacheStore()
  const { ask, forget } = useLatest()

  const range = shallowRef(readRange())
  const trend = shallowRef<HomeTrendData>()
  const loading = shallowRef(false)
  const failed = shallowRef(false)
  /** The range that the trend on screen belongs to. */
  let shownRange: TimeRange | undefined
  let inFlight: { range: TimeRange; done: Promise<void> } | undefined

  function show(data: HomeTrendData | undefined) {
    trend.value = data
    shownRange = data && range.value
  }

  function clear() {
    forget()
    inFlight = undefined
    show(undefined)
    loading.value = failed.value = false
  }
  onEvent('auth:logout', clear)
  onEvent('auth:user-switch', clear)

  /** Settles when the trend is there, or isn't to be had. */
  function load({ useCache = true, silent = false } = {}): Promise<void> {
    if (!user.isLoggedIn) return Promise.resolve(clear())
    const wanted = range.value
    const kept = useCache ? cache.getTrendDataByRange(wanted) : undefined
    if (kept) show(kept)
    if (kept && !cache.isTrendRangeDataExpired(wanted)) {
      forget()
      inFlight = undefined
      loading.value = failed.value = false
      return Promise.resolve()
    }
    if (useCache && inFlight?.range === wanted) return inFlight.done
    const question = { range: wanted, done: fetchTrend(wanted, silent) }
    inFlight = question
    return question.done.finally(() => {
      if (inFlight === question) inFlight = undefined
    })
  }

  async function fetchTrend(wanted: TimeRange, silent: boolean): Promise<void> {
    loading.value = true
    failed.value = false
    try {
      const answer = await ask(getHomeTrend(wanted, silent ? { errorDisplay: 'silent' } : {}))
      if (answer === stale) return
      show(answer)
      cache.setTrendData(answer, wanted)
      options.onLoaded()
    } catch (error) {
      console.error('[Home] 获取趋势图数据失败:', error)
      failed.value = true
      // Another range's line would pass for this one's.
      if (shownRange !== wanted) show(undefined)
    }
    loading.value = false
  }

  function selectRange(wanted: TimeRange) {
    range.value = wanted
    try {
      storage.set('home_trend_time_range', wanted)
    } catch (error) {
      console.warn('[Home] 保存趋势图区间失败:', error)
    }
    void load()
  }

  /** The device's copy, until the backend has answered. */
  function restore(data: HomeTrendData | null | undefined, itsRange: string | undefined) {
    if (data && itsRange === range.value) show(data)
  }

  return { range, trend, shownRange: () => shownRange, loading, failed, load, selectRange, restore }
}

export type HomeTrend = ReturnType<typeof useHomeTrend>
