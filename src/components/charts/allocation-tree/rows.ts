import type { ChartNode } from '@/api/charts'
import { round } from '@/api/numbers'
import { getCurrencySymbol } from '@/utils/currency'
import { formatShare, shortenAmount } from '@/utils/format'

export interface TreeRow {
  node: ChartNode
  /** 0 at the top. */
  level: number
  /** The node names from the top level to this row. */
  names: string[]
  /** The path as a string. Rows with the same path share their expanded state. */
  key: string
  hasChildren: boolean
  expanded: boolean
}

/** Not `names.join('/')`: a name may contain any character. */
const keyOf = (names: string[]) => JSON.stringify(names)

/** The keys of the branches that are expanded at first: those above the given depth. */
export function branchesAbove(tree: ChartNode[], depth: number, parents: string[] = []): string[] {
  if (parents.length >= depth) return []
  return tree.flatMap((node) => {
    if (!node.children?.length) return []
    const names = [...parents, node.name]
    return [keyOf(names), ...branchesAbove(node.children, depth, names)]
  })
}

/** All visible rows, depth first. */
export function listRows(tree: ChartNode[], open: ReadonlySet<string>, parents: string[] = []): TreeRow[] {
  return tree.flatMap((node) => {
    const names = [...parents, node.name]
    const key = keyOf(names)
    const children = node.children ?? []
    const expanded = children.length > 0 && open.has(key)
    const row = { node, level: parents.length, names, key, hasChildren: children.length > 0, expanded }
    return [row, ...(expanded ? listRows(children, open, names) : [])]
  })
}

/** "1.2亿", "2.5万" or "800", without a sign, with the symbol of a foreign currency. */
function sizeText(amount: number, currency: string): string {
  const symbol = currency && currency !== 'CNY' ? getCurrencySymbol(currency) : ''
  return symbol + shortenAmount(Math.abs(amount), { yi: 1 })
}

export function amountText(amount: number | null | undefined, currency: string): string {
  const value = amount ?? 0
  return (value < 0 ? '-' : '') + sizeText(value, currency)
}

export function signedAmountText(amount: number | null | undefined, currency: string): string {
  if (amount == null) return '-'
  return (amount > 0 ? '+' : amount < 0 ? '-' : '') + sizeText(amount, currency)
}

/** A node's share minus its target share, in percentage points; undefined without a target. */
export function targetGap({ ratio, target_ratio: target }: ChartNode): number | undefined {
  // Removes floating-point errors, which could push the gap over a limit.
  return target == null ? undefined : round((ratio ?? 0) - target, 6)
}

export function gapText(gap: number): string {
  return `${gap > 0 ? '+' : ''}${formatShare(gap)}%`
}

export function gapClass(gap: number | undefined): string {
  if (gap === undefined) return 'muted'
  const size = Math.abs(gap)
  return size <= 2 ? 'near' : size <= 10 ? 'off' : 'far'
}
