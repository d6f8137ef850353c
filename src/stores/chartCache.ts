import { defineStore } from 'pinia'
import { computed, customRef, reactive } from 'vue'
import type { ChartData, ChartDefinition } from '@/records/charts'
import { getHomeStats, type HomeStats, type HomeTrendData } from '@/records/home'
import { expireAnswers, onWriteAbout } from '@/utils/answers'

const freshFor = 5 * 60 * 1000

interface TrendRangeEntry {
  data: HomeTrendData
  timestamp: number
}

interface ChartDataEntry {
  data: ChartData
  /** The currency that the amounts are in. */
  displayCurrency?: string | null
  timestamp: number
}

const emptyHome = () => ({
  stats: null as HomeStats | null,
  trendData: null as HomeTrendData | null,
  trendTimeRange: '6m',
  assetGoal: 0,
  timestamp: 0,
  isDemoMode: false,
  trendDataByRange: {} as Record<string, TrendRangeEntry>,
})

const emptyAnalysis = () => ({
  charts: [] as ChartDefinition[],
  chartDataMap: {} as Record<string, ChartDataEntry>,
  categoryId: 'all',
  timestamp: 0,
})

const isExpired = (entry: { timestamp: number } | undefined) =>
  !entry?.timestamp || Date.now() - entry.timestamp > freshFor

/** The figures that home and analysis draw: shown at once, asked again after five minutes. */
export const useChartCacheStore = defineStore('chartCache', () => {
  const homeData = reactive(emptyHome())
  const analysisData = reactive(emptyAnalysis())

  // Pages that show a kept answer ask for it anew, too.
  const clearHomeCache = () => {
    Object.assign(homeData, emptyHome())
    expireAnswers()
  }
  const clearAnalysisCache = () => {
    Object.assign(analysisData, emptyAnalysis())
    expireAnswers()
  }
  const expire = (entries: Record<string, { timestamp: number }>) =>
    Object.values(entries).forEach((entry) => (entry.timestamp = 0))
  const expireAll = () => {
    homeData.timestamp = 0
    analysisData.timestamp = 0
    expire(homeData.trendDataByRange)
    expire(analysisData.chartDataMap)
  }
  // What is drawn stays until its new figures are there.
  onWriteAbout(getHomeStats.path, expireAll)

  return {
    homeData,
    analysisData,

    // A computed value wouldn't notice that time passes.
    isHomeDataExpired: customRef(() => ({ get: () => isExpired(homeData), set() {} })),
    getHomeStats: computed(() => homeData.stats),
    getTrendData: computed(() => homeData.trendData),
    getAnalysisCharts: computed(() => analysisData.charts),
    getTrendDataByRange: (range: string) => homeData.trendDataByRange[range]?.data,
    isTrendRangeDataExpired: (range: string) => isExpired(homeData.trendDataByRange[range]),
    getChartDataById: (id: string) => analysisData.chartDataMap[id]?.data,
    isChartDataExpired: (id: string) => isExpired(analysisData.chartDataMap[id]),
    getChartDisplayCurrencyById: (id: string) => analysisData.chartDataMap[id]?.displayCurrency,

    setHomeStats(stats: HomeStats | null, isDemoMode = false) {
      Object.assign(homeData, { stats, isDemoMode, timestamp: Date.now() })
    },
    setTrendData(data: HomeTrendData, range?: string) {
      const timestamp = Date.now()
      Object.assign(homeData, { trendData: data, timestamp })
      if (!range) return
      homeData.trendTimeRange = range
      homeData.trendDataByRange[range] = { data, timestamp }
    },
    setAssetGoal(amount: number) {
      homeData.assetGoal = amount
    },
    /** A copy from the device is only as fresh as it was written. */
    restoreHomeData(copy: Partial<ReturnType<typeof emptyHome>>) {
      const {
        stats = null,
        trendData = null,
        trendTimeRange = '6m',
        isDemoMode = false,
        timestamp = 0,
      } = copy
      Object.assign(homeData, { stats, trendData, trendTimeRange, isDemoMode, timestamp })
    },
    setAnalysisCharts(charts: ChartDefinition[], categoryId = 'all') {
      Object.assign(analysisData, { charts, categoryId, timestamp: Date.now() })
    },
    restoreAnalysisData(copy: Partial<ReturnType<typeof emptyAnalysis>>) {
      Object.assign(analysisData, emptyAnalysis(), copy)
    },
    setChartData(id: string, data: ChartData, displayCurrency: string | null = null) {
      analysisData.chartDataMap[id] = { data, displayCurrency, timestamp: Date.now() }
    },
    /** Its data stays readable until the new one is there. */
    invalidateChartData(id: string) {
      const entry = analysisData.chartDataMap[id]
      if (entry) entry.timestamp = 0
    },
    invalidateAllChartData: () => expire(analysisData.chartDataMap),

    clearHomeCache,
    clearAnalysisCache,
    clearAllCache() {
      clearHomeCache()
      clearAnalysisCache()
    },
    forceRefresh() {
      expireAnswers()
      expireAll()
    },
  }
})
