import type { Asset } from '@/api/assets'
import { readFigure, shareOf, sumOfPositive } from '@/api/numbers'
import type { AssetSort } from '@/api/portfolios'
import { formatShare, parseServerDate } from '@/utils/format'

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
export function arrangeHoldings(holdings: Asset[], sort: AssetSort): { active: Asset[]; closed: Asset[] } {
  const closed = holdings.filter(isClosed)
  const active = holdings.filter((holding) => !isClosed(holding))
  return { active: withShares(sortHoldings(active, sort)), closed: closed.sort(byClosingDay) }
}

/** A running plan keeps a holding open: it buys again. */
export const isSoldOut = ({ is_cleared, has_recurring_plan }: Asset) =>
  is_cleared === true && has_recurring_plan !== true

/** The backend's word decides; without one, the value does. */
export function isClosed(holding: Asset): boolean {
  if (holding.has_recurring_plan === true) return false
  return holding.is_cleared ?? valueOf(holding) === 0
}

const amountOf = (holding: Asset) => readFigure(holding.amount) ?? 0

function valueOf(holding: Asset): number {
  const isForeign = Boolean(holding.original_currency) && holding.original_currency !== 'CNY'
  // A holding abroad whose own value is unknown counts by its value in CNY.
  return (isForeign && readFigure(holding.original_amount)) || amountOf(holding)
}

function byClosingDay(a: Asset, b: Asset): number {
  const first = a.cleared_date ?? ''
  const second = b.cleared_date ?? ''
  return first === second ? 0 : first > second ? -1 : 1
}

function sortHoldings(holdings: Asset[], sort: AssetSort): Asset[] {
  if (sort === 'amount_desc') return holdings.sort((a, b) => amountOf(b) - amountOf(a))
  if (sort === 'amount_asc') return holdings.sort((a, b) => amountOf(a) - amountOf(b))
  if (sort === 'name_asc') return holdings.sort((a, b) => assetCollator.compare(a.name ?? '', b.name ?? ''))
  const created = new Map(holdings.map((holding) => [holding, creationTime(holding)]))
  const place = (holding: Asset) => holding.sort_order ?? 999_999
  return holdings.sort((a, b) => place(a) - place(b) || (created.get(a) ?? 0) - (created.get(b) ?? 0))
}

function creationTime(holding: Asset): number {
  return parseServerDate((holding.create_time ?? '').replace(' ', 'T'))?.getTime() || 0
}

function withShares(holdings: Asset[]): Asset[] {
  const owned = sumOfPositive(holdings.map(amountOf))
  return holdings.map((holding) => ({ ...holding, ratioStr: shareText(shareOf(amountOf(holding), owned)) }))
}

/** A part of a whole in per cent; a small part never reads as nothing. */
export function shareText(share: number): string {
  if (!(share > 0)) return '0.0%'
  return share < 0.1 ? '<0.1%' : `${formatShare(share)}%`
}
