import { shallowRef } from 'vue'
import type { Asset } from '@/api/assets'
import { onDemand } from '@/components/controls/base-sheet/onDemand'
import { showToast } from '@/platform/dialogs'
import { navigateTo } from '@/platform/pages'
import { calibrationPage } from '@/services/assets/alignment'
import type { AssetDetailDrawerApi } from './asset-detail-drawer/api'
import AssetDetailDrawerNow from './asset-detail-drawer/asset-detail-drawer.vue'

export const AssetDetailDrawer = onDemand(AssetDetailDrawerNow, 'open', 'close')

/** Opens a holding's drawer, and gives the host page the usual answers to the drawer's events. */
export function useAssetDetailDrawer() {
  const assetDetailDrawer = shallowRef<AssetDetailDrawerApi | null>(null)

  function leaveFor(path: string, query: Record<string, string | undefined>): void {
    assetDetailDrawer.value?.close()
    if (Object.values(query).every(Boolean)) void navigateTo(path, query)
    else showToast({ title: '数据错误' })
  }

  const onDrawerEditAction = (asset: Asset) => leaveFor(...calibrationPage(asset))
  const onDrawerAliasUpdated = () => assetDetailDrawer.value?.close()
  const onDrawerEditTags = ({ id: assetId, portfolio_id: id }: Asset) =>
    leaveFor('/subpages/portfolio/detail/detail', { id, assetId, action: 'editTags' })

  return {
    assetDetailDrawer,
    /** Pages that have the whole record hand it over, so that the drawer is filled at once; others what they call it. */
    openAssetDetail: (asset: Asset | string, title?: string) =>
      assetDetailDrawer.value?.open(typeof asset === 'string' ? { id: asset, title } : asset),
    onDrawerEditAction,
    /** To be bound to the drawer with `v-on`. */
    drawerAnswers: {
      'update-cost': onDrawerEditAction,
      'add-cumulative-pnl': onDrawerEditAction,
      'update-alias': onDrawerAliasUpdated,
      'edit-tags': onDrawerEditTags,
    },
  }
}
