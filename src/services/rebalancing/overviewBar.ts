import { charactersOf } from '@/api/characters'
import { readFigure, round } from '@/api/numbers'
import type { PlanNode } from '@/api/rebalancing'
import { colorIndexes, hasTarget, isVisible, nameOf } from './deviation'

/** A level of a plan as two bars with the same categories: the targets above, the actual values below. */

interface LabelTier {
  tier: 'full' | 'full-sm' | 'name-wrapped' | 'pct-only' | 'none'
  /** All sizes are in layout units. */
  fontSize: number
  nameLines: number
  hasPercent: boolean
  margin: number
}

const allocationLabelTiers: LabelTier[] = [
  { tier: 'full', fontSize: 22, nameLines: 1, hasPercent: true, margin: 12 },
  { tier: 'full-sm', fontSize: 18, nameLines: 1, hasPercent: true, margin: 12 },
  { tier: 'name-wrapped', fontSize: 18, nameLines: 2, hasPercent: false, margin: 8 },
  { tier: 'pct-only', fontSize: 18, nameLines: 0, hasPercent: true, margin: 8 },
]
const noLabel: LabelTier = { tier: 'none', fontSize: 18, nameLines: 0, hasPercent: false, margin: 0 }

const trackWidth = 586
const wideCharacter =
  /[\u1100-\u115F\u2E80-\uA4CF\uAC00-\uD7A3\uF900-\uFAFF\uFE30-\uFE4F\uFF00-\uFF60\uFFE0-\uFFE6]/

const estimateTextWidth = (text: string, fontSize = 22): number =>
  [...text].reduce((width, letter) => width + fontSize * (wideCharacter.test(letter) ? 1 : 0.6), 0)

/** The width of "…", the same for all font sizes. */
const ellipsisWidth = 18

function truncateToWidth(text: string, budget = 100, fontSize = 22): string {
  if (estimateTextWidth(text, fontSize) <= budget) return text
  const letters = charactersOf(text)
  let count = 0
  while (estimateTextWidth(letters.slice(0, count + 1).join(''), fontSize) + ellipsisWidth <= budget) count++
  return count ? `${letters.slice(0, count).join('')}…` : (letters[0] ?? '')
}

const nameBudget = ({ nameLines }: LabelTier) => (nameLines === 2 ? 112 : 100)

export const getAllocationLabelText = (tier: LabelTier, name: string): string =>
  tier.nameLines ? truncateToWidth(name, nameBudget(tier), tier.fontSize) : ''

function labelTierWidth(tier: LabelTier, name: string, percent: string): number {
  const label = estimateTextWidth(getAllocationLabelText(tier, name), tier.fontSize)
  const figure = tier.hasPercent ? estimateTextWidth(percent, tier.fontSize) : 0
  return Math.max(tier.nameLines ? label / tier.nameLines : 0, figure) + tier.margin
}

/** The most detailed label that fits into a block. */
export function pickAllocationLabelTier(widthPercent: number, name: string, percent: string): LabelTier {
  const width = (widthPercent / 100) * trackWidth
  return allocationLabelTiers.find((tier) => labelTierWidth(tier, name, percent) <= width) ?? noLabel
}

export const formatPercent1 = (value: unknown): string => String(round(readFigure(value) ?? 0, 1))

interface Block {
  label: string
  percent: string
  tier: LabelTier
  /** In percent of the level's total. */
  width: number
}
export interface NodeBlock extends Block {
  node: PlanNode
  colorIndex: number
}

export interface OverviewLevel {
  targets: NodeBlock[]
  actual: NodeBlock[]
  /** The part of the level without targets. */
  untargeted?: Block
}

function block(name: string, share: number, total: number): Block {
  const width = (share / total) * 100
  const percent = `${formatPercent1(share)}%`
  const tier = pickAllocationLabelTier(width, name, percent)
  return { label: getAllocationLabelText(tier, name), percent, tier, width }
}

/**
 * Both bars have the same scale, so that equal percentages are equally wide. The scale is the larger of both totals.
 * The rest of the upper bar belongs to categories without a target.
 */
export function overviewLevel(level: PlanNode[]): OverviewLevel {
  const nodes = level.filter(isVisible)
  const colors = colorIndexes(nodes)
  const sum = (shares: number[]) => shares.reduce((total, share) => total + share, 0)
  const held = sum(nodes.map(({ ratio }) => ratio || 0))
  const targetTotal = sum(nodes.map(({ target_ratio }) => target_ratio ?? 0))
  const scale = Math.max(held, targetTotal)
  if (scale <= 0) return { targets: [], actual: [] }
  const blocks = (shareOf: (node: PlanNode) => number | null | undefined) =>
    nodes.flatMap((node, index): NodeBlock[] => {
      const share = shareOf(node) ?? 0
      return share > 0 ? [{ ...block(nameOf(node), share, scale), node, colorIndex: colors[index]! }] : []
    })
  const remaining = held - targetTotal
  const hasRemaining = remaining >= 0.1 && nodes.some((node) => !hasTarget(node))
  return {
    targets: blocks(({ target_ratio }) => target_ratio),
    actual: blocks(({ ratio }) => ratio),
    untargeted: hasRemaining ? block('未设目标', remaining, scale) : undefined,
  }
}

/** The categories that the user has opened, from the top level down. */
export function nodesOnPath(tree: PlanNode[], names: string[]): PlanNode[] {
  const [name, ...below] = names
  const node = tree.find((node) => node.name === name)
  return node ? [node, ...nodesOnPath(node.children ?? [], below)] : []
}

/** Shortens the path to a category to one line, keeping its start and end. */
export function fitBreadcrumb(names: string[]): string {
  const parts = names.filter(Boolean)
  const last = (count: number) => parts.slice(-count)
  const shorter = Array.from({ length: parts.length }, (_, index) => parts.length - 1 - index)
  const candidates = [
    parts,
    ...shorter
      .filter((count) => count >= 1 && count <= parts.length - 2)
      .map((count) => [parts[0]!, '…', ...last(count)]),
    ...shorter.filter((count) => count >= 1).map((count) => ['…', ...last(count)]),
  ].map((chain) => chain.join(' › '))
  return candidates.find((text) => estimateTextWidth(text) <= 460) ?? parts.at(-1) ?? ''
}
