import type { MarketCode } from '@/api/market'

/** The names of holdings, and the badges with their market. */

type Code = string | null | undefined
type Maybe<T> = T | null | undefined

export interface MarketBadge {
  label: string
  className: string
}

const customBadge = { label: '自定义', className: 'custom' }
const hkConnectBadge = { label: '港股通', className: 'hk' }
const foreignBadges: Record<string, MarketBadge> = {
  hk: { label: '港', className: 'hk' },
  港股: { label: '港', className: 'hk' },
  us: { label: '美', className: 'us' },
  美股: { label: '美', className: 'us' },
}
const fundBadge = { label: '基', className: 'fund' }
const domesticBadges: Record<string, MarketBadge> = {
  stock: { label: '股', className: 'stock' },
  bond_cb: { label: '债', className: 'bond_cb' },
  fund: fundBadge,
  etf: fundBadge,
  reits: fundBadge,
  gold: { label: '金', className: 'gold' },
}

/** The fields that determine a holding's market and type. */
export interface Marketed {
  market?: MarketCode | (string & {}) | null
  type?: Code
  asset_type?: Code
  invest_type?: Code
  is_custom?: boolean | null
  is_custom_asset?: boolean | null
  is_hk_connect?: boolean | null
}

export function getMarketBadge(asset: Maybe<Marketed>): MarketBadge | undefined {
  if (!asset) return undefined
  const type = asset.type || asset.asset_type || ''
  const market = asset.market ?? ''
  if (asset.is_custom || asset.is_custom_asset || type === 'custom') return customBadge
  if (asset.is_hk_connect) return hkConnectBadge
  if (foreignBadges[market]) return foreignBadges[market]
  if (market !== 'a' && market !== 'A股') return undefined
  return domesticBadges[type] ?? (asset.invest_type?.includes('货币型') ? fundBadge : undefined)
}

export const getMarketBadgeLabel = (asset: Maybe<Marketed>) => getMarketBadge(asset)?.label ?? ''

const currencyTags: Record<string, string> = {
  HKD: '港',
  USD: '美',
  EUR: '欧',
  JPY: '日',
  GBP: '英',
  AUD: '澳',
  MOP: '澳',
  SGD: '新',
  CAD: '加',
  CHF: '瑞',
}

/** The badge beside a holding's code: its currency if foreign, or else its market. */
export function holdingTag(
  asset: Maybe<Marketed & { original_currency?: string | null }>,
): MarketBadge | undefined {
  const badge = getMarketBadge(asset)
  const currency = asset?.original_currency || 'CNY'
  if (currency !== 'CNY' && badge !== hkConnectBadge) {
    return { label: currencyTags[currency] ?? currency, className: 'us' }
  }
  return badge === customBadge ? undefined : badge
}

/** The fields from which a holding's name is chosen. */
export interface Named {
  name?: string | null
  alias?: string | null
  display_name?: string | null
}

/** Whether to prefer common names of foreign companies; set by the user store. */
let prefersDisplayName = () => true
export function setDisplayNamePreference(preference: () => boolean): void {
  prefersDisplayName = preference
}

export function getAssetDisplayName(asset: Maybe<Named>, fallback = '--'): string {
  const common = prefersDisplayName() ? asset?.display_name?.trim() : ''
  return common || asset?.name || fallback
}

/** The name that the user gave the holding, or else the asset's usual name. */
export function getAssetAliasOrName(asset: Maybe<Named>, fallback = '--'): string {
  return asset?.alias?.trim() || getAssetDisplayName(asset, fallback)
}
