import type { SimpleAsset } from '@/records/catalogue'

/** The holdings that a trade can be recorded for at once, as the quick-record sheet lists them. */

export interface AssetGroup {
  id: string
  name: string
  assets: SimpleAsset[]
}

const noPortfolio = '__other__'
const plain = (text: string | null | undefined) => (text ?? '').trim().toLowerCase()

export function groupByPortfolio(assets: SimpleAsset[]): AssetGroup[] {
  const groups = new Map<string, AssetGroup>()
  for (const asset of assets) {
    const id = asset.portfolio_id || noPortfolio
    const group = groups.get(id) ?? { id, name: asset.portfolio_name || '未分组', assets: [] }
    group.assets.push(asset)
    groups.set(id, group)
  }
  return [...groups.values()]
}

/** By name or code; the user's own names aren't searched. */
export function searchGroups(groups: AssetGroup[], keyword: string): AssetGroup[] {
  const wanted = plain(keyword)
  if (!wanted) return groups
  return groups
    .map((group) => ({
      ...group,
      assets: group.assets.filter(
        ({ name, code }) => plain(name).includes(wanted) || plain(code).includes(wanted),
      ),
    }))
    .filter((group) => group.assets.length > 0)
}

export const isCodeHit = (asset: SimpleAsset, keyword: string) =>
  Boolean(plain(keyword)) && plain(asset.code) === plain(keyword)
