import { shallowRef } from 'vue'
import type { AssetDetailDrawerApi } from './asset-detail-drawer/api'
import { stale, useLatest } from '@/composables/useLatest'
import { hideLoading, showLoading, showToast } from '@/platform/dialogs'
import { navigateTo } from '@/platform/pages'
import type { AssetDrawerItem } from '@/services/assets/assetDrawer'
import { getAsset } from '@/services/assets/holdings'
import { getPriceAnchors } from '@/services/market/priceAnchors'
import { showSaveError } from '@/utils/toast'

/** Opens a holding's drawer by its id, and gives the host page the usual answers to the drawer's events. */
export function useAssetDetailDrawer() {
  const assetDetailDrawer = shallowRef<AssetDetailDrawerApi | null>(null)
  const newest = useLatest()
  let taps = 0

  async function load(id: string): Promise<AssetDrawerItem> {
    const [asset, priceAnchors] = await Promise.all([
      getAsset(id),
      getPriceAnchors(id).catch((error) => {
        console.warn('加载价格锚点失败', error)
        return []
      }),
    ])
    return { ...asset, priceAnchors }
  }

  /** Of several quick taps the last one wins. */
  async function openAssetDetail(id: string): Promise<void> {
    showLoading('加载中...')
    const tap = ++taps
    try {
      const item = await newest.ask(() => load(id))
      if (item !== stale) assetDetailDrawer.value?.open(item)
    } catch (error) {
      console.error('获取资产详情失败', error)
      showSaveError(error, '加载失败')
    }
    // Also when nobody waits for it any more, as after a sign-out: the mask holds the whole app.
    if (tap === taps) hideLoading()
  }

  function leaveFor(path: string, query: Record<string, string | undefined>): void {
    assetDetailDrawer.value?.close()
    if (Object.values(query).every(Boolean)) void navigateTo(path, query)
    else showToast({ title: '数据错误' })
  }

  return {
    assetDetailDrawer,
    openAssetDetail,
    onDrawerEditAction: (item: AssetDrawerItem) =>
      leaveFor('/subpages/asset/align-asset/align-asset', { assetId: item.id }),
    onDrawerAliasUpdated: () => assetDetailDrawer.value?.close(),
    onDrawerEditTags: (item: AssetDrawerItem) =>
      leaveFor('/subpages/portfolio/detail/detail', {
        id: item.portfolio_id,
        assetId: item.id,
        action: 'editTags',
      }),
  }
}
