import { round } from '@/api/numbers'
import type { PlanNode, RebalancePlan } from '@/api/rebalancing'
import { isGiven } from '@/utils/figures'
import { formatWan } from '@/utils/format'

/** The deviations of a plan's categories from their targets, and their texts. */

export const nameOf = ({ display_name, name }: PlanNode) => display_name || name

/** The category for assets that fit no other on this level. It is always last and grey, and has no target. */
export const isUncategorizedName = (name: string) => name === '未分类'

export const hasTarget = ({ target_ratio }: PlanNode): boolean => isGiven(target_ratio)

export const isVisible = ({ value, target_ratio }: PlanNode) => value > 0 || (target_ratio ?? 0) > 0

const allNodes = (tree: PlanNode[]): PlanNode[] =>
  tree.flatMap((node) => [node, ...allNodes(node.children ?? [])])

export const nodeAt = ({ tree }: Pick<RebalancePlan, 'tree'>, nodePath: string): PlanNode | undefined =>
  allNodes(tree).find(({ path }) => path === nodePath)

/** All amounts of a plan have one currency: the user's, or CNY if one couldn't be converted. */
export interface PlanMoney {
  currency: string
  total: number
  isConverted: boolean
}

export function moneyOf(plan: RebalancePlan): PlanMoney {
  const { display_currency = 'CNY', display_total_value, total_value, tree } = plan
  const whole = { value: total_value, display_value: display_total_value }
  // The service may omit amounts of 0.
  const amounts = [whole, ...allNodes(tree)].filter(({ value }) => value)
  const isConverted =
    display_currency !== 'CNY' && amounts.every(({ display_value }) => isGiven(display_value))
  return {
    isConverted,
    currency: isConverted ? display_currency : 'CNY',
    total: (isConverted ? display_total_value : total_value) ?? 0,
  }
}

export const amountOf = (
  { value, display_value }: { value: number; display_value?: number | null },
  { isConverted }: PlanMoney,
): number => (isConverted ? display_value : value) ?? 0

export const targetAmount = ({ target_ratio }: PlanNode, { total }: PlanMoney): number =>
  round((total * (target_ratio ?? 0)) / 100, 0)

export function differenceText(node: PlanNode, money: PlanMoney): string {
  const difference = amountOf(node, money) - targetAmount(node, money)
  if (Math.abs(difference) < 1) return '0'
  return (difference > 0 ? '+' : '-') + formatWan(Math.abs(difference))
}

/** The service may omit 0. */
export const shownRatio = (percent = 0) => round(percent, 2)

type Gap = number | null | undefined

export function gapBand(gap: Gap): 'in-band' | 'over' | 'severe' | undefined {
  if (!isGiven(gap)) return undefined
  const distance = Math.abs(gap)
  return distance < 3 ? 'in-band' : distance <= 8 ? 'over' : 'severe'
}

/** Empty if the deviation is shown as 0. */
export function gapDirection(gap: Gap): string {
  const shown = shownRatio(gap ?? 0)
  return !shown ? '' : shown > 0 ? '超配' : '欠配'
}

/** The category with the largest deviation from its own target, with its path. */
export function largestDeviation(tree: PlanNode[]): string {
  let widest: { names: string[]; gap: number } | undefined
  const walk = (nodes: PlanNode[], above: string[]) => {
    for (const node of nodes) {
      const names = [...above, nameOf(node)]
      const { gap } = node
      if (isGiven(gap) && (!widest || Math.abs(gap) > Math.abs(widest.gap))) widest = { names, gap }
      walk(node.children ?? [], names)
    }
  }
  walk(tree, [])
  if (!widest) return ''
  const { names, gap } = widest
  return [names.slice(-2).join(' › '), gapDirection(gap), `${shownRatio(Math.abs(gap))}pp`]
    .filter(Boolean)
    .join(' ')
}

/** The text beside the plan's status. */
export function deviationText({
  health,
  tree,
  total_value,
}: Pick<RebalancePlan, 'health' | 'tree' | 'total_value'>): string {
  if (health.level === 'unset') return '设置目标后可查看偏离'
  if (!total_value) return '有了资产后可查看偏离'
  // Empty if the service omits all deviations, as they are 0.
  const largest = largestDeviation(tree)
  return largest && `最大偏离：${largest}`
}

export const planOrders = [
  { value: 'order', label: '默认顺序', name: '默认顺序（按分类）' },
  { value: 'amount', label: '按金额', name: '按金额排序' },
  { value: 'gap', label: '按偏离', name: '按偏离排序' },
] as const
export type PlanOrder = (typeof planOrders)[number]['value']

export const readPlanOrder = (stored: unknown): PlanOrder =>
  planOrders.find(({ value }) => value === stored)?.value ?? 'order'

/** Sorts every level. */
export function sortPlan(tree: PlanNode[], order: PlanOrder): PlanNode[] {
  const keys = {
    order: ({ sort_order }: PlanNode) => [sort_order ?? 1_000_000],
    amount: ({ value }: PlanNode) => [-(value || 0)],
    gap: ({ gap, sort_order }: PlanNode) => [isGiven(gap) ? -Math.abs(gap) : 1, sort_order ?? 1_000_000],
  }
  const keyOf = (node: PlanNode) => [Number(isUncategorizedName(node.name)), ...keys[order](node)]
  const compare = (one: number[], other: number[]) =>
    one.map((key, index) => key - (other[index] ?? 0)).find((difference) => difference !== 0) ?? 0
  return tree
    .map((node) => ({ ...node, children: sortPlan(node.children ?? [], order) }))
    .sort((one, other) => compare(keyOf(one), keyOf(other)))
}

/** The colours of a level's categories, by position. The last one is for uncategorised assets. */
const rebalancePalette = {
  dark: ['#2E6FE8', '#A85F14', '#0A824F', '#8257E8', '#C7415A', '#0F7F97', '#9C683F', '#5A6478', '#6E7278'],
  light: ['#1E6EE8', '#D97706', '#0A824F', '#8257E8', '#D4385E', '#0F7F97', '#9C683F', '#60708A', '#6B7280'],
}

export const getRebalanceNodeColor = (index: number, theme?: string): string =>
  rebalancePalette[theme === 'light' ? 'light' : 'dark'].at(index < 0 ? -1 : index % 8)!

/** The colour index of each category on a level; -1 for uncategorised assets. */
export function colorIndexes(nodes: PlanNode[]): number[] {
  let next = 0
  return nodes.map((node) => (isUncategorizedName(nameOf(node)) ? -1 : next++))
}
