import type { SimpleAsset } from '@/api/catalogue'
import type { AssetGroup } from '@/services/assets/assetGroups'

/** The search in the sheet for quickly recording a trade. */

const normalize = (text: string | null | undefined) => (text ?? '').trim().toLowerCase()

/** Searches by name or code, but by alias only if `textsOf` returns it. */
export function searchGroups(
  groups: AssetGroup<SimpleAsset>[],
  keyword: string,
  textsOf = ({ name, code }: SimpleAsset) => [name, code],
): AssetGroup<SimpleAsset>[] {
  const searchText = normalize(keyword)
  if (!searchText) return groups
  return groups
    .map((group) => ({
      ...group,
      assets: group.assets.filter((asset) =>
        textsOf(asset).some((text) => normalize(text).includes(searchText)),
      ),
    }))
    .filter((group) => group.assets.length > 0)
}

export const isCodeHit = (asset: SimpleAsset, keyword: string) =>
  Boolean(normalize(keyword)) && normalize(asset.code) === normalize(keyword)
