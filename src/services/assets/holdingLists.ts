import type { Asset } from '@/api/assets'
import { readFigure, shareOf, sumOfPositive } from '@/api/numbers'
import type { AssetSort } from '@/api/portfolios'
import { formatShare, parseServerDate } from '@/utils/format'

/** The sort orders for holdings, in display order. */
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

/** Splits holdings into current ones, sorted and with their percentages, and closed positions. */
export function arrangeHoldings(holdings: Asset[], sort: AssetSort): { active: Asset[]; closed: Asset[] } {
  const closed = holdings.filter(isClosed)
  const active = holdings.filter((holding) => !isClosed(holding))
  return { active: withShares(sortHoldings(active, sort)), closed: closed.sort(byClosingDay) }
}

/** A holding with a running plan doesn't count as sold out, as the plan will buy again. */
export const isSoldOut = ({ is_cleared, has_recurring_plan }: Asset) =>
  is_cleared === true && has_recurring_plan !== true

/** Uses `is_cleared` from the backend; if missing, whether the value is 0. */
export function isClosed(holding: Asset): boolean {
  if (holding.has_recurring_plan === true) return false
  return holding.is_cleared ?? valueOf(holding) === 0
}

const amountOf = (holding: Asset) => readFigure(holding.amount) ?? 0

function valueOf(holding: Asset): number {
  const isForeign = Boolean(holding.original_currency) && holding.original_currency !== 'CNY'
  // For a foreign holding without a value in its own currency, uses the value in CNY.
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
  const positionOf = (holding: Asset) => holding.sort_order ?? 999_999
  return holdings.sort(
    (a, b) => positionOf(a) - positionOf(b) || (created.get(a) ?? 0) - (created.get(b) ?? 0),
  )
}

function creationTime(holding: Asset): number {
  return parseServerDate((holding.create_time ?? '').replace(' ', 'T'))?.getTime() || 0
}

function withShares(holdings: Asset[]): Asset[] {
  const owned = sumOfPositive(holdings.map(amountOf))
  return holdings.map((holding) => ({ ...holding, ratioStr: shareText(shareOf(amountOf(holding), owned)) }))
}

/** A percentage; small ones are shown as "<0.1%" instead of "0.0%". */
export function shareText(share: number): string {
  if (!(share > 0)) return '0.0%'
  return share < 0.1 ? '<0.1%' : `${formatShare(share)}%`
}
