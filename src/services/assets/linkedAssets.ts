import type { Asset } from '@/records/assets'

/** The holdings that can pay for a trade or take its money, by portfolio. */
export interface LinkedAssetGroup {
  id: string
  name: string
  assets: Asset[]
}

export function isLinkable(asset: Asset, currentAssetId: string, currency: string): boolean {
  const sameCurrency = !currency || (asset.original_currency || 'CNY') === currency
  return asset.id !== currentAssetId && sameCurrency && Boolean(asset.is_custom || asset.can_be_linked_asset)
}

/** In the order of the list, but for the current portfolio, which comes first. */
export function groupLinkedAssets(
  assets: Asset[],
  current: { assetId: string; currency: string; portfolioId: string },
): LinkedAssetGroup[] {
  const groups = new Map<string, LinkedAssetGroup>()
  for (const asset of assets) {
    if (!isLinkable(asset, current.assetId, current.currency)) continue
    const id = asset.portfolio_id || 'default'
    const group = groups.get(id) ?? { id, name: asset.portfolio_name || '其他', assets: [] }
    group.assets.push(asset)
    groups.set(id, group)
  }
  const isCurrent = (group: LinkedAssetGroup) => group.id === current.portfolioId
  return [...groups.values()].sort((a, b) => Number(isCurrent(b)) - Number(isCurrent(a)))
}

const comingFrom = ['buy', 'deposit', 'initial']
const goingTo = ['sell', 'withdraw', 'dividend']

/** What the row is called; empty for what moves no money. */
export function fundSourceLabel(type: string): string {
  if (comingFrom.includes(type)) return '资金来源'
  return goingTo.includes(type) ? '资金去向' : ''
}
