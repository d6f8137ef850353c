import type { SimpleAsset } from '@/api/catalogue'
import { getAssetAliasOrName } from '@/services/assets/holdingNames'

export const statementName = (asset: SimpleAsset) => getAssetAliasOrName(asset, asset.code || '未命名资产')

export const readIds = (query: Record<string, string | undefined>) =>
  (query.assetIds ?? query.asset_ids ?? '').split(',').filter(Boolean)

export interface AssetGroup {
  id: string
  name: string
  assets: SimpleAsset[]
  isCurrent: boolean
}

/** The assets that a statement can contain, by portfolio; that of the current holding first. */
export function statementGroups(all: SimpleAsset[], currentId: string): AssetGroup[] {
  const offered = all.filter(({ is_custom, code }) => !is_custom && code)
  const current = offered.find(({ id }) => id === currentId)
  const groups = new Map<string, AssetGroup>()
  const first = current?.portfolio_id ?? ''
  groups.set(first, { id: first, name: current?.portfolio_name || '当前组合', assets: [], isCurrent: true })
  for (const asset of current ? [current, ...offered.filter(({ id }) => id !== currentId)] : offered) {
    const { portfolio_id: id, portfolio_name: name } = asset
    const group = groups.get(id) ?? { id, name: name || '未命名组合', assets: [], isCurrent: false }
    group.assets.push(asset)
    groups.set(id, group)
  }
  return [...groups.values()]
}

/** If another holding of the same fund is selected already, returns it: a statement can't distinguish them. */
export function sameFundChosen(asset: SimpleAsset, chosen: SimpleAsset[]): SimpleAsset | undefined {
  if (!asset.system_asset_id || chosen.some(({ id }) => id === asset.id)) return undefined
  return chosen.find(({ system_asset_id }) => system_asset_id === asset.system_asset_id)
}
