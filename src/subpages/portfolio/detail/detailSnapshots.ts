import type { AssetCardView, AssetSort, Portfolio } from '@/records/portfolio'
import type { AssetCardItem } from '@/services/assetCard'
import { readAssetSort } from '@/services/holdingLists'
import { useUserStore } from '@/stores/user'
import { readSwrCache, writeSwrCache } from '@/utils/swrCache'

/** One portfolio's page as it was last loaded. */
export interface PortfolioDetailSnapshot {
  portfolio: Portfolio
  assets: AssetCardItem[]
  assetCardView: AssetCardView
  sortType: AssetSort
}

type Snapshots = Record<string, PortfolioDetailSnapshot & { savedAt: number }>

const cacheKey = 'portfolio_detail_cache'
const kept = 5

const readAll = () => readSwrCache<Snapshots>(cacheKey, useUserStore().userInfo)?.data ?? {}

export function readSnapshot(id: string): PortfolioDetailSnapshot | undefined {
  const snapshot = readAll()[id]
  if (snapshot?.portfolio?.id !== id) return undefined
  return {
    portfolio: snapshot.portfolio,
    assets: Array.isArray(snapshot.assets) ? snapshot.assets : [],
    assetCardView: snapshot.assetCardView === 'compact' ? 'compact' : 'standard',
    sortType: readAssetSort(snapshot.sortType),
  }
}

/** Keeps the five portfolios that were loaded last. */
export function writeSnapshot(snapshot: PortfolioDetailSnapshot): void {
  const { id } = snapshot.portfolio
  if (!id) return
  const others = Object.entries(readAll())
    .filter(([key]) => key !== id)
    .sort(([, a], [, b]) => b.savedAt - a.savedAt)
    .slice(0, kept - 1)
  const all: Snapshots = { ...Object.fromEntries(others), [id]: { ...snapshot, savedAt: Date.now() } }
  writeSwrCache(cacheKey, useUserStore().userInfo, all)
}
