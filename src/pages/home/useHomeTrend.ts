import { shallowRef } from 'vue'
import type { TimeRange } from '@/api/charts'
import { getHomeTrend, type HomeTrendData } from '@/api/home'
import { useQuery } from '@/composables/useQuery'
import { timeRangeOptions } from '@/services/charts/timeRange'
import { toTrendData } from '@/services/home/homeFigures'
import { call, type CallOptions } from '@/utils/call'
import { devicePersister } from '@/utils/devicePersister'
import { storage } from '@/utils/storage'

function readRange(): TimeRange {
  const stored = storage.get('home_trend_time_range')
  return timeRangeOptions.find(({ value }) => value === stored)?.value ?? '1m'
}

type Params = { time_range: TimeRange }
const fetchTrend = async (params: Params, display: CallOptions) =>
  toTrendData(await call(getHomeTrend, params, display))

/** The user's total assets over the chosen time range. */
export function useHomeTrend() {
  const range = shallowRef(readRange())
  const query = useQuery(fetchTrend, () => ({ time_range: range.value }), {
    name: 'home trend',
    about: getHomeTrend,
    staleTime: 5 * 60_000,
    persister: devicePersister<Params, HomeTrendData>('home trend'),
  })

  function selectRange(chosen: TimeRange) {
    range.value = chosen
    try {
      storage.set('home_trend_time_range', chosen)
    } catch (error) {
      console.warn('[Home] 保存趋势图区间失败:', error)
    }
  }

  return { ...query, range, selectRange }
}
