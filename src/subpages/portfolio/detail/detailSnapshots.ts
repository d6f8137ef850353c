import type { Asset } from '@/records/assets'
import type { AssetCardView, AssetSort, Portfolio } from '@/records/portfolios'
import { useUserStore } from '@/stores/user'
import { readSwrCache, writeSwrCache } from '@/utils/swrCache'

/** One portfolio's page as it was last loaded. */
export interface PortfolioDetailSnapshot {
  portfolio: Portfolio
  assets: Asset[]
  assetCardView: AssetCardView
  sortType: AssetSort
}

type StoredSnapshot = PortfolioDetailSnapshot & { savedAt: number }

const cacheKey = 'portfolio_detail_cache'
const keptPortfolios = 5
/** A device keeps a few megabytes for the whole app: large portfolios push older ones out sooner. */
const keptHoldings = 1000

const readAll = () =>
  readSwrCache<Record<string, StoredSnapshot>>(cacheKey, useUserStore().userInfo)?.data ?? {}

/** Undefined too when the user reads totals in another currency by now. */
export function readSnapshot(id: string): PortfolioDetailSnapshot | undefined {
  const { mainCurrency } = useUserStore()
  const snapshot = readAll()[id]
  if (snapshot?.portfolio?.id !== id || !Array.isArray(snapshot.assets)) return undefined
  const isCurrent = snapshot.assets.every((asset) => (asset.display_currency || 'CNY') === mainCurrency)
  return isCurrent ? snapshot : undefined
}

/** Keeps the portfolios that were loaded last. */
export function writeSnapshot(snapshot: PortfolioDetailSnapshot): void {
  const { id } = snapshot.portfolio
  const kept: Record<string, StoredSnapshot> = {
    [id]: { ...snapshot, assets: snapshot.assets.map(withoutGaps), savedAt: Date.now() },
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

/** What a record doesn't tell takes no room either. */
const withoutGaps = (asset: Asset) =>
  Object.fromEntries(Object.entries(asset).filter(([, value]) => value != null)) as unknown as Asset
