import type { Asset } from '@/records/assets'
import type { AssetCardView, AssetSort, Portfolio } from '@/records/portfolios'
import { toAssetCardItem, type AssetCardItem } from '@/services/assets/assetCard'
import { readAssetSort } from '@/services/assets/holdingLists'
import { useUserStore } from '@/stores/user'
import { readSwrCache, writeSwrCache } from '@/utils/swrCache'

/** One portfolio's page as it was last loaded. */
export interface PortfolioDetailSnapshot {
  portfolio: Portfolio
  assets: AssetCardItem[]
  assetCardView: AssetCardView
  sortType: AssetSort
}

type StoredSnapshot = Omit<PortfolioDetailSnapshot, 'assets'> & { assets: Asset[]; savedAt: number }

const cacheKey = 'portfolio_detail_cache'
const keptPortfolios = 5
/** A device keeps a few megabytes for the whole app: large portfolios push older ones out sooner. */
const keptHoldings = 1000

const readAll = () =>
  readSwrCache<Record<string, StoredSnapshot>>(cacheKey, useUserStore().userInfo)?.data ?? {}

export function readSnapshot(id: string): PortfolioDetailSnapshot | undefined {
  const snapshot = readAll()[id]
  if (snapshot?.portfolio?.id !== id) return undefined
  return {
    portfolio: snapshot.portfolio,
    assets: Array.isArray(snapshot.assets) ? snapshot.assets.map(toAssetCardItem) : [],
    assetCardView: snapshot.assetCardView === 'compact' ? 'compact' : 'standard',
    sortType: readAssetSort(snapshot.sortType),
  }
}

/** Keeps the portfolios that were loaded last. */
export function writeSnapshot(snapshot: PortfolioDetailSnapshot): void {
  const { id } = snapshot.portfolio
  if (!id) return
  const kept: Record<string, StoredSnapshot> = {
    [id]: { ...snapshot, assets: snapshot.assets.map(recordOf), savedAt: Date.now() },
  }
  let holdings = snapshot.assets.length
  const others = Object.entries(readAll()).filter(([key]) => key !== id)
  for (const [key, other] of others
    .sort(([, a], [, b]) => b.savedAt - a.savedAt)
    .slice(0, keptPortfolios - 1)) {
    holdings += Array.isArray(other.assets) ? other.assets.length : 0
    if (holdings <= keptHoldings) kept[key] = other
  }
  writeSwrCache(cacheKey, useUserStore().userInfo, kept)
}

/** The record behind a card: what the card derives from it is derived again. */
function recordOf(item: AssetCardItem): Asset {
  const isRecorded = ([key, value]: [string, unknown]) => value != null && !/[A-Z]|^value$/.test(key)
  return Object.fromEntries(Object.entries(item).filter(isRecorded)) as unknown as Asset
}
