import { defineStore } from 'pinia'
import { reactive, toRefs } from 'vue'
import { getSettings } from '@/api/account'
import { getChartData, getCharts, type ChartData, type ChartDefinition } from '@/api/charts'
import type { Endpoint, ResponseOf } from '@/api/endpoint'
import { getHomeStats, getHomeTrend, type HomeStats, type HomeTrendData } from '@/api/home'
import {
  clearQueryCache,
  isFresh,
  markQueriesStale,
  queryEntry,
  queryKey,
  setQueryData,
  updateQueryData,
} from '@/utils/queryCache'
import { useUserStore } from './user'

interface DrawnChart {
  data: ChartData
  display_currency?: string | null
}

const isExpired = (entry: Parameters<typeof isFresh>[0]) => !isFresh(entry, 5 * 60_000)

/** Accesses the cached figures of home and analysis. The store itself holds no data: the query cache does. */
export const useChartCacheStore = defineStore('chartCache', () => {
  const user = useUserStore()
  const cachedResponse = <Data>({ path }: Endpoint, params: object, name = path) =>
    queryEntry<Data>(queryKey(user.ledgerOwner, name, params), path)
  const stats = () => cachedResponse<HomeStats>(getHomeStats, {})
  const trend = (time_range: string) =>
    cachedResponse<HomeTrendData>(getHomeTrend, { time_range }, 'home trend')
  const charts = (tag_value_id: string) =>
    cachedResponse<ChartDefinition[]>(
      getCharts,
      tag_value_id === 'all' ? { filter_type: 'all' } : { filter_type: 'tag', tag_value_id },
    )
  const settings = () => cachedResponse<ResponseOf<typeof getSettings>>(getSettings, {})
  const chart = (id: string) => cachedResponse<DrawnChart>(getChartData, { id })

  const homeData = reactive({
    trendTimeRange: '6m',
    isDemoMode: false,
    get assetGoal() {
      return Number(settings().data.value?.settings.asset_goal_amount) || 0
    },
    get stats() {
      return stats().data.value ?? null
    },
    get trendData() {
      return trend(this.trendTimeRange).data.value ?? null
    },
    get timestamp() {
      return stats().requestedAt
    },
  })
  const analysisData = reactive({
    categoryId: 'all',
    get charts() {
      return charts(this.categoryId).data.value ?? []
    },
    get timestamp() {
      return charts(this.categoryId).requestedAt
    },
  })
  const getters = reactive({
    get isHomeDataExpired() {
      return isExpired(stats())
    },
    get getHomeStats() {
      return homeData.stats
    },
    get getTrendData() {
      return homeData.trendData
    },
    get getAnalysisCharts() {
      return analysisData.charts
    },
  })

  function setHomeStats(figures: HomeStats | null, isDemoMode = false, at = Date.now()) {
    homeData.isDemoMode = isDemoMode
    setQueryData(stats(), figures ?? undefined, at)
  }
  function setTrendData(data: HomeTrendData | null, range = homeData.trendTimeRange, at = Date.now()) {
    homeData.trendTimeRange = range
    setQueryData(trend(range), data ?? undefined, at)
  }
  function setAnalysisCharts(list: ChartDefinition[], categoryId = 'all', at = Date.now()) {
    analysisData.categoryId = categoryId
    setQueryData(charts(categoryId), list, at)
  }

  return {
    homeData,
    analysisData,
    ...toRefs(getters),
    getTrendDataByRange: (range: string) => trend(range).data.value,
    isTrendRangeDataExpired: (range: string) => isExpired(trend(range)),
    getChartDataById: (id: string) => chart(id).data.value?.data,
    isChartDataExpired: (id: string) => isExpired(chart(id)),
    getChartDisplayCurrencyById: (id: string) => chart(id).data.value?.display_currency,

    setHomeStats,
    setTrendData,
    setAssetGoal: (asset_goal_amount: number) =>
      updateQueryData(settings(), (current) => ({ settings: { ...current.settings, asset_goal_amount } })),
    restoreHomeData(copy: Partial<typeof homeData>) {
      setHomeStats(copy.stats ?? null, copy.isDemoMode, copy.timestamp ?? 0)
      setTrendData(copy.trendData ?? null, copy.trendTimeRange ?? '6m', copy.timestamp ?? 0)
    },
    setAnalysisCharts,
    restoreAnalysisData: (copy: Partial<typeof analysisData>) =>
      setAnalysisCharts(copy.charts ?? [], copy.categoryId, copy.timestamp ?? 0),
    setChartData(id: string, data: ChartData, display_currency: string | null = null) {
      setQueryData(chart(id), { data, display_currency })
    },
    invalidateChartData(id: string) {
      chart(id).requestedAt = 0
    },
    invalidateAllChartData: markQueriesStale,
    clearHomeCache: clearQueryCache,
    clearAnalysisCache: clearQueryCache,
    clearAllCache: clearQueryCache,
    forceRefresh: markQueriesStale,
  }
})
