import { shallowRef } from 'vue'
import type { Asset } from '@/api/assets'
import { onDemand } from '@/components/controls/base-sheet/onDemand'
import { showToast } from '@/platform/dialogs'
import { navigateTo } from '@/platform/pages'
import { calibrationPage } from '@/services/assets/alignment'
import type { AssetDetailDrawerApi } from './asset-detail-drawer/api'
import AssetDetailDrawerNow from './asset-detail-drawer/asset-detail-drawer.vue'

export const AssetDetailDrawer = onDemand(AssetDetailDrawerNow, { open: true, close: true })

/** Opens the detail drawer of a holding, and handles the drawer's events for the page. */
export function useAssetDetailDrawer() {
  const assetDetailDrawer = shallowRef<AssetDetailDrawerApi | null>(null)

  function closeAndOpen(path: string, query: Record<string, string | undefined>): void {
    assetDetailDrawer.value?.close()
    if (Object.values(query).every(Boolean)) void navigateTo(path, query)
    else showToast({ title: '数据错误' })
  }

  const onDrawerEditAction = (asset: Asset) => closeAndOpen(...calibrationPage(asset))
  const onDrawerAliasUpdated = () => assetDetailDrawer.value?.close()
  const onDrawerEditTags = ({ id: assetId, portfolio_id: id }: Asset) =>
    closeAndOpen('/subpages/portfolio/detail/detail', { id, assetId, action: 'editTags' })

  return {
    assetDetailDrawer,
    /** With the whole record, the drawer has content at once; with an id, only the given title. */
    openAssetDetail: (asset: Asset | string, title?: string) =>
      assetDetailDrawer.value?.open(typeof asset === 'string' ? { id: asset, title } : asset),
    onDrawerEditAction,
    drawerListeners: {
      'update-cost': onDrawerEditAction,
      'add-cumulative-pnl': onDrawerEditAction,
      'update-alias': onDrawerAliasUpdated,
      'edit-tags': onDrawerEditTags,
    },
  }
}
