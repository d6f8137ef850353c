import { computed, shallowRef } from 'vue'
import { stale, useLatest } from '@/composables/useLatest'
import { useRecalcPolling } from '@/composables/useRecalcPolling'
import { showToast } from '@/platform/dialogs'
import { onEvent } from '@/platform/events'
import type { AssetSort } from '@/records/portfolios'
import { toAssetCardItem, type AssetCardItem } from '@/services/assets/assetCard'
import { refreshedFigures, refreshedPrice } from '@/services/assets/holdingRefresh'
import { arrangeHoldings } from '@/services/assets/holdingLists'
import { getAsset, getPortfolioAssets, refreshAssetPrice } from '@/services/assets/holdings'
import { useChartCacheStore } from '@/stores/chartCache'

export interface PriceRefreshEvent {
  item: AssetCardItem
  /** Ends the card's turning icon. */
  done: () => void
}

/**
 * The holdings of one portfolio: loaded, arranged as the user wants them, and kept fresh while the backend
 * recomputes them.
 */
export function useHoldings(options: {
  portfolioId: () => string
  sort: () => AssetSort
  /** What the polling reloads; the holdings alone when absent. */
  reload?: () => Promise<unknown>
}) {
  const holdings = shallowRef<AssetCardItem[]>([])
  const { ask, forget } = useLatest()
  const arranged = computed(() => arrangeHoldings(holdings.value, options.sort()))

  const isWaiting = (status: unknown) => status === 'pending' || status === 'running'
  const isRecalculating = () =>
    holdings.value.some((item) => isWaiting(item.cumulativePnlStatus) || isWaiting(item.costPriceStatus))

  const polling = useRecalcPolling({ isRecalculating, reload: options.reload ?? load })

  /** What changed since the newest list was asked for, which may tell of it as it was before. */
  const changes = new Map<string, Partial<AssetCardItem>>()

  async function load(): Promise<'done' | 'failed' | 'stale'> {
    changes.clear()
    try {
      const answer = await ask(getPortfolioAssets(options.portfolioId()))
      if (answer === stale) return 'stale'
      if (!Array.isArray(answer)) throw new Error('the answer is no list')
      holdings.value = answer.map((asset) => ({ ...toAssetCardItem(asset), ...changes.get(asset.id) }))
      polling.follow()
      return 'done'
    } catch (error) {
      console.error('获取资产列表失败', error)
      return 'failed'
    }
  }

  /** Nothing is listed any more, and no answer on its way will be. */
  function clear() {
    forget()
    polling.stop()
    holdings.value = []
  }
  onEvent('auth:logout', clear)
  onEvent('auth:user-switch', clear)

  function patch(id: string, change: Partial<AssetCardItem>) {
    changes.set(id, { ...changes.get(id), ...change })
    holdings.value = holdings.value.map((item) => (item.id === id ? { ...item, ...change } : item))
  }

  async function refreshItemPrice({ item, done }: PriceRefreshEvent): Promise<void> {
    try {
      if (!item?.code || item.isCustom) return
      const result = await refreshAssetPrice(item.id)
      if (result.success && result.updated) {
        patch(item.id, refreshedPrice(item, result))
        await refreshAssetItem(item.id)
        useChartCacheStore().clearAllCache()
        showToast({ title: '已刷新' })
      } else if (result.success) showToast({ title: result.message || '价格无变化' })
      else showToast({ title: result.error || '刷新失败' })
    } catch {
      showToast({ title: '刷新失败' })
    } finally {
      done()
    }
  }

  async function refreshAssetItem(id: string): Promise<void> {
    try {
      const asset = await getAsset(id)
      if (asset) patch(id, refreshedFigures(asset))
    } catch (error) {
      console.error('刷新资产详情失败:', error)
    }
  }

  return {
    holdings,
    active: computed(() => arranged.value.active),
    closed: computed(() => arranged.value.closed),
    load,
    clear,
    patch,
    refreshItemPrice,
    stopPolling: polling.stop,
  }
}
