import type { AssetSort } from '@/records/portfolios'
import type { AssetCardItem } from './assetCard'
import { parseServerDate } from '@/utils/format'

/** The orders that a list of holdings can take, as the picker lists them. */
export const assetSorts: { value: AssetSort; label: string }[] = [
  { value: 'custom', label: '自定义' },
  { value: 'amount_desc', label: '金额降序' },
  { value: 'amount_asc', label: '金额升序' },
  { value: 'name_asc', label: '名称排序' },
]

export function readAssetSort(value: unknown): AssetSort {
  return assetSorts.find((sort) => sort.value === value)?.value ?? 'custom'
}

export function assetSortLabel(value: unknown): string {
  return assetSorts.find((sort) => sort.value === readAssetSort(value))?.label ?? ''
}

const collator = new Intl.Collator('zh-Hans-CN')
const assetCollator = new Intl.Collator('zh-Hans-CN', { sensitivity: 'accent' })

export function compareNames(a: string | null | undefined, b: string | null | undefined): number {
  return collator.compare(a ?? '', b ?? '')
}

/** Splits holdings into what is held, in the chosen order and with its share, and what was sold off. */
export function arrangeHoldings(
  holdings: AssetCardItem[],
  sort: AssetSort,
): { active: AssetCardItem[]; closed: AssetCardItem[] } {
  const closed = holdings.filter(isClosed)
  const active = holdings.filter((holding) => !isClosed(holding))
  return { active: withShares(sortHoldings(active, sort)), closed: closed.sort(byClosingDay) }
}

/** The backend's word decides; without one, the value does. A running plan keeps a holding open. */
export function isClosed(holding: AssetCardItem): boolean {
  if (holding.has_recurring_plan === true) return false
  return holding.isCleared ?? valueOf(holding) === 0
}

function valueOf(holding: AssetCardItem): number {
  const isForeign = Boolean(holding.originalCurrency) && holding.originalCurrency !== 'CNY'
  // A holding abroad whose own value is unknown counts by its value in CNY.
  const value = (isForeign && holding.originalAmount) || holding.amount
  return readShownAmount(value)
}

/** Amounts of a card may be numbers or their texts with thousands commas. */
function readShownAmount(value: unknown): number {
  return Number(String(value ?? '').replaceAll(',', '')) || 0
}

function byClosingDay(a: AssetCardItem, b: AssetCardItem): number {
  const [first, second] = [a.clearedDate ?? '', b.clearedDate ?? '']
  return first === second ? 0 : first > second ? -1 : 1
}

function sortHoldings(holdings: AssetCardItem[], sort: AssetSort): AssetCardItem[] {
  const amounts = new Map(holdings.map((holding) => [holding, readShownAmount(holding.amount)]))
  const amount = (holding: AssetCardItem) => amounts.get(holding) ?? 0
  if (sort === 'amount_desc') return holdings.sort((a, b) => amount(b) - amount(a))
  if (sort === 'amount_asc') return holdings.sort((a, b) => amount(a) - amount(b))
  if (sort === 'name_asc') return holdings.sort((a, b) => assetCollator.compare(a.name ?? '', b.name ?? ''))
  const created = new Map(holdings.map((holding) => [holding, creationTime(holding)]))
  const place = (holding: AssetCardItem) => holding.sort_order ?? 999_999
  return holdings.sort((a, b) => place(a) - place(b) || (created.get(a) ?? 0) - (created.get(b) ?? 0))
}

function creationTime(holding: AssetCardItem): number {
  return parseServerDate((holding.create_time ?? '').replace(' ', 'T'))?.getTime() || 0
}

function withShares(holdings: AssetCardItem[]): AssetCardItem[] {
  const total = holdings.reduce((sum, holding) => sum + readShownAmount(holding.amount), 0)
  return holdings.map((holding) => ({
    ...holding,
    ratioStr: shareText(total > 0 ? (readShownAmount(holding.amount) / total) * 100 : 0),
  }))
}

/** A part of a whole in per cent; a small part never reads as nothing. */
export function shareText(share: number): string {
  if (!(share > 0)) return '0.0%'
  return share < 0.1 ? '<0.1%' : `${share.toFixed(1)}%`
}
