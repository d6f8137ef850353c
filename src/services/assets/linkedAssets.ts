import type { Asset } from '@/api/assets'
import { groupByPortfolio, type AssetGroup } from './assetGroups'

function isLinkable(asset: Asset, currentAssetId: string, currency: string): boolean {
  const sameCurrency = !currency || (asset.original_currency || 'CNY') === currency
  return asset.id !== currentAssetId && sameCurrency && Boolean(asset.is_custom || asset.can_be_linked_asset)
}

/** The holdings that can pay for a trade or receive its proceeds, the current portfolio first. */
export function groupLinkedAssets(
  assets: Asset[],
  current: { assetId: string; currency: string; portfolioId: string },
): AssetGroup[] {
  const linkable = assets.filter((asset) => isLinkable(asset, current.assetId, current.currency))
  const isCurrent = (group: AssetGroup) => group.id === current.portfolioId
  return groupByPortfolio(linkable, '其他').sort((a, b) => Number(isCurrent(b)) - Number(isCurrent(a)))
}

const comingFrom = ['buy', 'deposit', 'initial']
const goingTo = ['sell', 'withdraw', 'dividend']

/** The label of the payment account; empty for entries that move no money. */
export function fundSourceLabel(type: string): string {
  if (comingFrom.includes(type)) return '资金来源'
  return goingTo.includes(type) ? '资金去向' : ''
}
