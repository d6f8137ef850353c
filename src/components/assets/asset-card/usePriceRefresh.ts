import { shallowRef } from 'vue'
import { refreshAssetPrice, type Asset } from '@/api/assets'
import { showToast } from '@/platform/dialogs'
import { call } from '@/utils/call'
import { serverReason } from '@/utils/toast'

/**
 * Asks the backend to fetch a holding's latest price. `unchangedText`: the message if the price is the same as before,
 * in place of the backend's.
 */
export function usePriceRefresh(asset: () => Pick<Asset, 'id'>, unchangedText?: string) {
  const isRefreshing = shallowRef(false)

  async function refresh(): Promise<void> {
    if (isRefreshing.value) return
    isRefreshing.value = true
    // Without `useMutation`, which prevents duplicate writes: refreshing a price twice does no harm.
    const title = await refreshPrice(asset().id, unchangedText).catch((failure: unknown) => {
      console.warn('[Price] 刷新失败:', failure)
      return serverReason(failure) || '刷新失败'
    })
    isRefreshing.value = false
    showToast({ title })
  }

  return { refresh, isRefreshing }
}

/** Resolves to the message for the user. */
async function refreshPrice(id: string, unchangedText?: string): Promise<string> {
  const response = await call(refreshAssetPrice, { id }, { errorDisplay: 'silent' })
  if (!response.success) return response.error || '刷新失败'
  if (!response.updated) return unchangedText ?? (response.message || '价格无变化')
  return '已刷新'
}
