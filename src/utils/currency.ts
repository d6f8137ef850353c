import type { Currency, MarketCode } from '@/records/market'

/** Currencies, kinds of asset, units and market badges: the words that money and instruments are named by. */

export const currencySymbols: Record<Currency, string> = {
  CNY: '¥',
  USD: '$',
  HKD: 'HK$',
  EUR: '€',
  JPY: 'JP¥',
  GBP: '£',
  AUD: 'A$',
  CAD: 'C$',
  SGD: 'S$',
  CHF: 'CHF',
  MOP: 'MOP$',
}

export const currencyNames: Record<Currency, string> = {
  CNY: '人民币',
  USD: '美元',
  HKD: '港币',
  EUR: '欧元',
  JPY: '日元',
  GBP: '英镑',
  AUD: '澳元',
  CAD: '加元',
  SGD: '新加坡元',
  CHF: '瑞士法郎',
  MOP: '澳门元',
}

export const supportedCurrencies = Object.keys(currencySymbols) as Currency[]
export const currencyOptions = supportedCurrencies.map((value) => ({
  value,
  label: `${currencyNames[value]} (${currencySymbols[value]})`,
}))

type Code = string | null | undefined

export function getCurrencySymbol(code?: Code): string {
  const normal = (code || 'CNY').trim().toUpperCase()
  return currencySymbols[normal as Currency] ?? normal
}

export function getCurrencyName(code?: Code): string {
  const normal = (code ?? '').trim().toUpperCase() || 'CNY'
  return currencyNames[normal as Currency] ?? normal
}

/** The members that tell in which currency a holding or a trade is counted. */
export interface Valued {
  original_currency?: Code
  originalCurrency?: Code
  is_hk_connect?: boolean | null
  isHkConnect?: boolean | null
  settlement_currency?: Code
  amount?: number | string | null
  original_amount?: number | string | null
}

type Maybe<T> = T | null | undefined

export function getOriginalCurrency(record: Maybe<Valued>): string {
  return (record?.original_currency || record?.originalCurrency || '').trim().toUpperCase() || 'CNY'
}

const isHkConnect = (record: Maybe<Valued>) => Boolean(record?.is_hk_connect || record?.isHkConnect)

/** The currency in which a holding's own amounts are shown. */
export function getAssetDisplayCurrency(record: Maybe<Valued>): string {
  return isHkConnect(record) ? 'CNY' : getOriginalCurrency(record)
}

export function isCnySettled(record: Maybe<Valued>): boolean {
  return (
    record?.settlement_currency === 'CNY' || record?.is_hk_connect === true || record?.isHkConnect === true
  )
}

export function getSettlementCurrency(record: Maybe<Valued>): string {
  return isCnySettled(record) ? 'CNY' : getOriginalCurrency(record)
}

export function getSettlementAmount(record: Maybe<Valued>): number | string {
  if (!record) return 0
  if (isCnySettled(record)) return record.amount ?? record.original_amount ?? 0
  return record.original_amount || record.amount || 0
}

type Figure = number | string | null | undefined

/** An amount with the currency that it is in: a figure in CNY never stands behind a foreign symbol. */
export function pickMoney(
  record: Maybe<Valued>,
  own: Figure,
  cny: Figure,
): { amount: Figure; currency: string } {
  const currency = getOriginalCurrency(record)
  const isPresent = (figure: Figure) => figure !== null && figure !== undefined
  const prefersOwn = isHkConnect(record) ? !isPresent(cny) : currency !== 'CNY' && isPresent(own)
  return prefersOwn ? { amount: own, currency } : { amount: cny, currency: 'CNY' }
}

export function pickCurrencyAmount(record: Maybe<Valued>, own: Figure, cny: Figure): Figure {
  return pickMoney(record, own, cny).amount
}

export const assetUnits = {
  share: { key: 'share', per: '份', name: '份额', priceUnit: '元/份', quantityPlaceholder: '0.00' },
  gram: { key: 'gram', per: '克', name: '克数', priceUnit: '元/克', quantityPlaceholder: '0.0000' },
  coin: { key: 'coin', per: '枚', name: '数量', priceUnit: '元/枚', quantityPlaceholder: '0.0000' },
}
export type UnitKey = keyof typeof assetUnits

export const assetUnitByType: Record<string, UnitKey> = {
  stock: 'share',
  fund: 'share',
  reits: 'share',
  bond_cb: 'share',
  gold: 'gram',
}

export const quantityDecimalsByType: Record<string, number> = {
  stock: 4,
  fund: 2,
  etf: 2,
  reits: 2,
  bond: 2,
  bond_cb: 2,
  gold: 4,
  precious_metal: 4,
}

export function getQuantityDecimals(type: Code): number {
  return quantityDecimalsByType[type ?? ''] ?? 4
}

export function getUnitKey(type: Code): UnitKey {
  return assetUnitByType[type ?? ''] ?? 'share'
}

export function getAssetUnit(type: Code, unitKey?: Code) {
  return assetUnits[(unitKey || getUnitKey(type)) as UnitKey] ?? assetUnits.share
}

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
export const marketBadges = {
  custom: customBadge,
  hkConnect: hkConnectBadge,
  ...foreignBadges,
  ...domesticBadges,
}

/** The members that tell a holding's market and kind. */
export interface Marketed {
  market?: MarketCode | (string & {}) | null
  type?: Code
  asset_type?: Code
  invest_type?: Code
  is_custom?: boolean | null
  isCustom?: boolean | null
  is_custom_asset?: boolean | null
  is_hk_connect?: boolean | null
  isHkConnect?: boolean | null
}

export function getMarketBadge(asset: Maybe<Marketed>): MarketBadge | undefined {
  if (!asset) return undefined
  const type = asset.type || asset.asset_type || ''
  const market = asset.market ?? ''
  if (asset.isCustom || asset.is_custom || asset.is_custom_asset || type === 'custom') return customBadge
  if (asset.is_hk_connect || asset.isHkConnect) return hkConnectBadge
  if (foreignBadges[market]) return foreignBadges[market]
  if (market !== 'a' && market !== 'A股') return undefined
  return domesticBadges[type] ?? (asset.invest_type?.includes('货币型') ? fundBadge : undefined)
}

export const getMarketBadgeLabel = (asset: Maybe<Marketed>) => getMarketBadge(asset)?.label ?? ''
export const getMarketBadgeClass = (asset: Maybe<Marketed>) => getMarketBadge(asset)?.className ?? ''

/** The members that a holding's name is picked from. */
export interface Named {
  name?: string | null
  alias?: string | null
  display_name?: string | null
}

/** Whether common names of the market go before stored ones; the user store tells. */
let prefersDisplayName = () => true
export function setDisplayNamePreference(preference: () => boolean): void {
  prefersDisplayName = preference
}

export function getAssetDisplayName(asset: Maybe<Named>, fallback = '--'): string {
  const common = prefersDisplayName() ? asset?.display_name?.trim() : ''
  return common || asset?.name || fallback
}

/** The user's own name for a holding, else the one it is known by. */
export function getAssetAliasOrName(asset: Maybe<Named>, fallback = '--'): string {
  return asset?.alias?.trim() || getAssetDisplayName(asset, fallback)
}

/** How large an amount is, for telemetry, which never learns the amount. */
export function getAmountBucket(amount: unknown): string {
  const size = Math.abs(Number(amount)) || 0
  if (size === 0) return '0'
  if (size < 100) return '<100'
  if (size < 1000) return '100-1k'
  if (size < 10_000) return '1k-10k'
  return size < 100_000 ? '10k-100k' : '>=100k'
}
