import type { AssetUpdateStatus, WaitingAsset } from '@/api/profitRanks'

interface WaitingGroup {
  reason: string
  title: string
  isNew: boolean
  assets: WaitingAsset[]
}

const reasons = [
  { reason: 'new_asset', title: '刚添加的资产' },
  { reason: 'awaiting_quote', title: '行情还没更新到' },
]

/**
 * Groups assets by the reason why their price is missing: known reasons first, then the others in the order of the
 * response.
 */
export function waitingGroups(assets: WaitingAsset[]): WaitingGroup[] {
  const groups = new Map<string, WaitingGroup>(
    reasons.map((group) => [group.reason, { ...group, isNew: group.reason === 'new_asset', assets: [] }]),
  )
  for (const asset of assets) {
    const reason = asset.reason || 'awaiting_quote'
    const group = groups.get(reason) ?? { reason, title: '其他原因', isNew: false, assets: [] }
    group.assets.push(asset)
    groups.set(reason, group)
  }
  return [...groups.values()].filter((group) => group.assets.length)
}

export function statusSummary({ total_count, updated_count, pending_count }: AssetUpdateStatus) {
  if (!total_count) {
    return { title: '暂无可统计的资产', note: '添加资产后，这里会说明每天净值的更新机制' }
  }
  return {
    title: pending_count > 0 ? `${pending_count} 个资产暂未更新` : '所有资产都已更新',
    note: `共 ${total_count} 个系统资产，已更新 ${updated_count} 个`,
  }
}
