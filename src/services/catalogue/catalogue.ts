import type { Asset } from '@/api/assets'
import type { SystemAsset } from '@/api/catalogue'
import type { Portfolio } from '@/api/portfolios'

/** The catalogue of assets with a market price. */

export const searchLimit = 100

export const systemAssetTypeLabels: Record<string, string> = {
  fund: '基金',
  fund_hk: '港股基金',
  stock: '股票',
  stock_hk: '港股',
  stock_us: '美股',
  etf: 'ETF',
  etf_hk: '港股ETF',
  bond_cb: '可转债',
  reits: 'REITs',
  gold: '黄金',
  bond: '债券',
  cash: '现金',
  other: '其他',
  custom: '自定义',
}

/** Whether to show the market beside the type. Gold has no market, and for some assets both texts are the same. */
export const hasMarketTag = ({ type, market }: Pick<SystemAsset, 'type' | 'market'>) =>
  type !== 'gold' && Boolean(market) && market !== systemAssetTypeLabels[type]

export const quickAddItems = [
  {
    id: 'gold_9999',
    type: 'gold',
    label: '黄金',
    desc: '按「黄金9999」计价（元/克）· 可添加多条',
    code: 'AU9999',
    help: '各渠道（银行积存金、金条、金交所等）都按「黄金9999」计价估值（元/克）；\n不同渠道成本不同，可重复添加多条，并在「名称」里注明（如"工行积存金"）。',
  },
]
export type QuickAddItem = (typeof quickAddItems)[number]

/** One or two digits match too many codes; a single letter or Chinese character is enough. */
export function isShortNumericKeyword(keyword: string): boolean {
  return /^\d{1,2}$/.test(keyword.trim())
}

export const isSearchable = (keyword: string) => keyword.trim() !== '' && !isShortNumericKeyword(keyword)

export type CatalogueEntry = SystemAsset & { isAdded: boolean; addedCount: number }

/** How many times and in which portfolios the user holds an asset. */
export interface AddedEntry {
  count: number
  portfolios: { id: string; name: string; count: number }[]
}
export type AddedAssetIndex = Map<string, AddedEntry>

export function buildAddedAssetIndex(
  assets: Pick<Asset, 'system_asset_id' | 'portfolio_id'>[],
  portfolios: Pick<Portfolio, 'id' | 'name'>[],
): AddedAssetIndex {
  const names = new Map(portfolios.map((portfolio) => [portfolio.id, portfolio.name]))
  const index: AddedAssetIndex = new Map()
  for (const { system_asset_id: id, portfolio_id: portfolioId = '' } of assets) {
    if (!id) continue
    const entry = index.get(String(id)) ?? { count: 0, portfolios: [] }
    let holder = entry.portfolios.find((portfolio) => portfolio.id === portfolioId)
    if (!holder) {
      holder = { id: portfolioId, name: names.get(portfolioId) || '某个组合', count: 0 }
      entry.portfolios.push(holder)
    }
    holder.count += 1
    entry.count += 1
    index.set(String(id), entry)
  }
  return index
}

export function toCatalogueEntry(asset: SystemAsset, added: AddedAssetIndex): CatalogueEntry {
  const addedCount = added.get(String(asset.id))?.count ?? 0
  return { ...asset, id: String(asset.id), isAdded: addedCount > 0, addedCount }
}

/** "场内" or "场外", for a fund that exists on and off the exchange. */
export function formLabel(asset: SystemAsset): string {
  return asset.fund_form === 'otc' || !asset.is_exchange_traded ? '场外' : '场内'
}

/** The question before starting a plan for an asset that the user already holds. */
export function heldAlreadyText(name: string, added: AddedEntry, hasPortfolio: boolean): string {
  const counts = added.portfolios.map((portfolio) => `「${portfolio.name}」×${portfolio.count}`).join('、')
  const finding = hasPortfolio
    ? `检测到当前组合里已有 ${added.count} 条「${name}」。`
    : `检测到你的账户里已有 ${added.count} 条「${name}」（${counts}）。`
  return `${finding}\n\n选「新建资产」会再创建新资产并设置定投；\n选「去已有资产」则为已有资产设置定投。`
}
