import type { HomeStats } from '@/api/home'
import { readFigure } from '@/api/numbers'
import { getAssetAliasOrName, getMarketBadgeLabel } from '@/services/assets/holdingNames'
import type { RankLine } from '@/services/profit/rankRow'
import { formatShare } from '@/utils/format'
import { isCustomAsset } from './homeFigures'
import { wholeMoney } from './homeOverview'

interface Masks {
  maskName(name: string): string
  maskCode(code: string): string
  maskFormatted(text: string): string
}

/** All holdings for the ranking, the largest first. */
export function holdingRanking(stats: HomeStats, withCustom: boolean, masks: Masks): RankLine[] {
  return (stats.allRankAssets ?? []).flatMap((asset, index) => {
    const isCustom = isCustomAsset(asset)
    if (isCustom && !withCustom) return []
    const code = !isCustom && asset.code ? masks.maskCode(asset.code) : ''
    const portfolios = [asset.portfolioNames ?? []].flat().map(masks.maskName).join(', ')
    return {
      id: asset.id || asset._id || `rank-${index}-${asset.name}`,
      name: masks.maskName(getAssetAliasOrName(asset)),
      tag: getMarketBadgeLabel({ ...asset, is_custom: isCustom }),
      notes: [[code, portfolios].filter(Boolean).join(' · ')],
      figure: masks.maskFormatted(wholeMoney(stats, asset.displayAmount, asset.amount)),
      rate: `${formatShare(readFigure(asset.percentage))}%`,
    }
  })
}
