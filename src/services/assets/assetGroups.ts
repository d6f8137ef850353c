import type { Asset } from '@/api/assets'

/** A portfolio with those of its holdings that a page lists. */
export interface AssetGroup<Item = Asset> {
  id: string
  name: string
  assets: Item[]
}

/** The groups are in the order in which their portfolios occur in `assets`. */
export function groupByPortfolio<Item extends Pick<Asset, 'portfolio_id' | 'portfolio_name'>>(
  assets: Item[],
  unnamed = '未分组',
): AssetGroup<Item>[] {
  const groups = new Map<string, AssetGroup<Item>>()
  for (const asset of assets) {
    const id = asset.portfolio_id || '__other__'
    const group = groups.get(id) ?? { id, name: asset.portfolio_name || unnamed, assets: [] }
    group.assets.push(asset)
    groups.set(id, group)
  }
  return [...groups.values()]
}
