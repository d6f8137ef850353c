import { emitEvent } from '@/platform/events'
import { useChartCacheStore } from '@/stores/chartCache'

/** The books of a holding changed: what charts and lists elsewhere keep is old. */
export function tellOfTrades(): void {
  useChartCacheStore().clearAllCache()
  emitEvent('transactionListNeedRefresh')
}
