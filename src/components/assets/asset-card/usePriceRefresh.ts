import { useWrite } from '@/composables/useWrite'
import { showToast } from '@/platform/dialogs'
import { refreshAssetPrice, type Asset } from '@/records/assets'
import { useChartCacheStore } from '@/stores/chartCache'
import { call } from '@/utils/call'

/** Has the backend look for a holding's latest price; whoever shows the holding hears of it. */
export function usePriceRefresh(asset: () => Asset) {
  const { write, isWriting } = useWrite()

  async function refresh(): Promise<void> {
    const { id } = asset()
    const written = await write({
      name: '最新价格',
      send: (once) => call(refreshAssetPrice, { id }, once),
      onStored: (result) => void (result?.updated && useChartCacheStore().clearAllCache()),
      refused: '刷新失败',
    })
    if (!written) return
    const { success, updated, message, error } = written.answer ?? {}
    if (!success) showToast({ title: error || '刷新失败' })
    else showToast({ title: updated ? '已刷新' : message || '价格无变化' })
  }

  return { refresh, isRefreshing: isWriting }
}
