import { readFigure, round } from '@/records/numbers'
import type { PlanNode, PlanTargets } from '@/records/rebalancing'
import { isGiven } from '@/utils/figures'
import { isUncategorizedName, nameOf } from './deviation'

/** The targets of a plan while they are typed: texts of the last categories, from which all others follow. */

export interface TargetNode {
  name: string
  pathKey: string
  hasAssets: boolean
  /** In percent, as it is. */
  ratio: number
  children: TargetNode[]
}

/** By the category's key. */
export type TargetTexts = Record<string, string>

/** What nobody has sorted takes no target. */
export function targetTree(tree: PlanNode[], above: string[] = []): TargetNode[] {
  return tree
    .filter(({ name }) => !isUncategorizedName(name))
    .map((node) => {
      const names = [...above, node.name]
      return {
        name: nameOf(node),
        ratio: node.ratio,
        hasAssets: node.value > 0,
        pathKey: node.path || names.join('.'),
        children: targetTree(node.children ?? [], names),
      }
    })
}

export const withinNode = (node: TargetNode): TargetNode[] => [node, ...node.children.flatMap(withinNode)]
const leavesOf = (tree: TargetNode[]) => tree.flatMap(withinNode).filter(({ children }) => !children.length)

export function textsOf(tree: PlanNode[], above: string[] = []): TargetTexts {
  const entries = tree.flatMap((node) => {
    const names = [...above, node.name]
    const own = isGiven(node.target_ratio) ? String(node.target_ratio) : ''
    return [[node.path || names.join('.'), own], ...Object.entries(textsOf(node.children ?? [], names))]
  })
  return Object.fromEntries(entries) as TargetTexts
}

/** Digits with one decimal at most. */
export function cleanTarget(text: string): string {
  const [whole = '', ...decimals] = text.replace(/[^\d.]/g, '').split('.')
  return decimals.length ? `${whole}.${decimals.join('').slice(0, 1)}` : whole
}

const sum = (amounts: number[]) =>
  round(
    amounts.reduce((total, amount) => total + amount, 0),
    1,
  )

/** None while nothing is set; a category above others has the sum of theirs. */
export function targetOf({ pathKey, children }: TargetNode, texts: TargetTexts): number | undefined {
  if (!children.length) return readFigure(texts[pathKey])
  const set = children.map((child) => targetOf(child, texts)).filter(isGiven)
  return set.length ? sum(set) : undefined
}

export function totalTarget(tree: TargetNode[], texts: TargetTexts): number {
  return sum(leavesOf(tree).map((leaf) => targetOf(leaf, texts) ?? 0))
}

export const isOverWhole = (total: number) => total > 100.05

/** Why these targets can't be saved. */
export function targetProblem(tree: TargetNode[], texts: TargetTexts): string {
  const tooLarge = leavesOf(tree).find((leaf) => (targetOf(leaf, texts) ?? 0) > 100)
  if (tooLarge) return `「${tooLarge.name}」目标不能超过 100%`
  const total = totalTarget(tree, texts)
  return isOverWhole(total) ? `所有目标之和 ${total}%，不能超过 100%` : ''
}

/** What is sent: everything with a target, the categories above others included. */
export function targetsToSave(tree: TargetNode[], texts: TargetTexts): PlanTargets {
  const entries = tree.flatMap(withinNode).map((node) => [node.pathKey, targetOf(node, texts)] as const)
  return Object.fromEntries(entries.filter(([, target]) => target !== undefined)) as PlanTargets
}

/** Everything stays as it is: what is held gets its present share, the other targets stand. */
export function fillWithShares(tree: TargetNode[], texts: TargetTexts): TargetTexts {
  const held = leavesOf(tree).filter(({ hasAssets }) => hasAssets)
  const shares = held.map(({ pathKey, ratio }) => [pathKey, ratio > 0 ? String(ratio) : ''])
  return { ...texts, ...(Object.fromEntries(shares) as TargetTexts) }
}

/** Whether a category has a row: it or something in it is held or has a target, or the user wants to see them all. */
export const isShown = (node: TargetNode, texts: TargetTexts, showsAll: boolean): boolean =>
  showsAll || withinNode(node).some(({ hasAssets, pathKey }) => hasAssets || Boolean(texts[pathKey]))
