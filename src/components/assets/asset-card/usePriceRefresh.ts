import { shallowRef } from 'vue'
import { refreshAssetPrice, type Asset } from '@/api/assets'
import { showToast } from '@/platform/dialogs'
import { call } from '@/utils/call'
import { serverReason } from '@/utils/toast'

/** Has the backend look for a holding's latest price; whoever shows the holding hears of it. */
export function usePriceRefresh(asset: () => Pick<Asset, 'id'>) {
  const isRefreshing = shallowRef(false)

  async function refresh(): Promise<void> {
    if (isRefreshing.value) return
    isRefreshing.value = true
    // No entry of the user's: a lost answer leaves nothing that could be booked twice.
    const title = await lookForPrice(asset().id).catch((failure: unknown) => {
      console.warn('[Price] 刷新失败:', failure)
      return serverReason(failure) || '刷新失败'
    })
    isRefreshing.value = false
    showToast({ title })
  }

  return { refresh, isRefreshing }
}

/** Resolves with what to say of it. */
async function lookForPrice(id: string): Promise<string> {
  const answer = await call(refreshAssetPrice, { id }, { errorDisplay: 'silent' })
  if (!answer.success) return answer.error || '刷新失败'
  if (!answer.updated) return answer.message || '价格无变化'
  return '已刷新'
}
