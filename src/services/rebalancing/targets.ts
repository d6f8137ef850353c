import { readFigure, sum } from '@/api/numbers'
import type { PlanNode, PlanTargets } from '@/api/rebalancing'
import { isGiven } from '@/utils/figures'
import { isUncategorizedName, nameOf, shownRatio } from './deviation'

/**
 * The targets of a plan while the user types them. A category's target is the sum of its subcategories' targets. If
 * these have none, the user can type the category's target.
 */

export interface TargetNode {
  name: string
  pathKey: string
  hasAssets: boolean
  /** Some of the category's assets are in none of its subcategories. */
  hasUnsorted: boolean
  /** The actual percentage. */
  ratio: number
  children: TargetNode[]
}

/** The typed targets, by the category's key. */
export type TargetTexts = Record<string, string>

/** Excludes uncategorised assets, which can't have a target. */
export function targetTree(tree: PlanNode[], above: string[] = []): TargetNode[] {
  return tree
    .filter(({ name }) => !isUncategorizedName(name))
    .map((node) => {
      const names = [...above, node.name]
      return {
        name: nameOf(node),
        ratio: node.ratio,
        hasAssets: node.value > 0,
        hasUnsorted: (node.children ?? []).some(({ name, value }) => isUncategorizedName(name) && value > 0),
        pathKey: node.path || names.join('.'),
        children: targetTree(node.children ?? [], names),
      }
    })
}

export const withinNode = (node: TargetNode): TargetNode[] => [node, ...node.children.flatMap(withinNode)]
/** The texts of the typed targets. Calculated targets have an empty text. */
export function textsOf(tree: PlanNode[], above: string[] = []): TargetTexts {
  const entries = tree.flatMap((node) => {
    const names = [...above, node.name]
    const below = textsOf(node.children ?? [], names)
    const isOwn = isGiven(node.target_ratio) && !Object.values(below).some(Boolean)
    return [[node.path || names.join('.'), isOwn ? String(node.target_ratio) : ''], ...Object.entries(below)]
  })
  return Object.fromEntries(entries) as TargetTexts
}

/** Removes everything except digits and one decimal. A comma counts as a decimal point: "2,5" isn't 25. */
export function cleanTarget(text: string): string {
  const [integer = '', ...decimals] = text
    .replace(/[,，]/g, '.')
    .replace(/[^\d.]/g, '')
    .split('.')
  return decimals.length ? `${integer}.${decimals.join('').slice(0, 1)}` : integer
}

const sumBelow = ({ children }: TargetNode, texts: TargetTexts): number | undefined => {
  const set = children.map((child) => targetOf(child, texts)).filter(isGiven)
  return set.length ? sum(set, 1) : undefined
}

export const targetOf = (node: TargetNode, texts: TargetTexts): number | undefined =>
  sumBelow(node, texts) ?? readFigure(texts[node.pathKey])

/** Whether the user can type the target; otherwise, it is calculated. */
export const takesTarget = (node: TargetNode, texts: TargetTexts): boolean =>
  sumBelow(node, texts) === undefined

const sumsOf = (tree: TargetNode[], texts: TargetTexts) =>
  tree.flatMap(withinNode).filter((node) => !takesTarget(node, texts))

/** Clears the texts of categories whose target is calculated from subcategories. */
export const effectiveTexts = (tree: TargetNode[], texts: TargetTexts): TargetTexts => ({
  ...texts,
  ...Object.fromEntries(sumsOf(tree, texts).map(({ pathKey }) => [pathKey, ''])),
})

/**
 * The message if one device has set the target of a category, and another device those of its subcategories: only the
 * targets of the subcategories apply.
 */
export function targetConflict(tree: TargetNode[], texts: TargetTexts): string {
  const both = sumsOf(tree, texts).find(({ pathKey }) => texts[pathKey])
  return both ? `「${both.name}」和它的下级刚在两处分别设了目标，现按下级汇总，请核对后再保存` : ''
}

/** The targets that the user typed, from which all others are calculated. */
export const ownTargets = (tree: TargetNode[], texts: TargetTexts): { name: string; target: number }[] =>
  tree.flatMap(withinNode).flatMap((node) => {
    const target = takesTarget(node, texts) ? targetOf(node, texts) : undefined
    return target === undefined ? [] : [{ name: node.name, target }]
  })

export const totalTarget = (tree: TargetNode[], texts: TargetTexts): number =>
  sum(
    ownTargets(tree, texts).map(({ target }) => target),
    1,
  )

export const exceedsWhole = (total: number) => total > 100.05

/** Why the targets can't be saved. */
export function targetProblem(tree: TargetNode[], texts: TargetTexts): string {
  const tooLarge = ownTargets(tree, texts).find(({ target }) => target > 100)
  if (tooLarge) return `「${tooLarge.name}」目标不能超过 100%`
  const total = totalTarget(tree, texts)
  return exceedsWhole(total) ? `所有目标之和 ${total}%，不能超过 100%` : ''
}

/** The targets to send, including calculated ones. */
export function targetsToSave(tree: TargetNode[], texts: TargetTexts): PlanTargets {
  const entries = tree.flatMap(withinNode).map((node) => [node.pathKey, targetOf(node, texts)] as const)
  return Object.fromEntries(entries.filter(([, target]) => target !== undefined)) as PlanTargets
}

/**
 * Sets the target of each category with assets to its current percentage. If the subcategories don't contain all of a
 * category's assets, the category itself gets the target.
 */
export function fillWithShares(tree: TargetNode[], texts: TargetTexts): TargetTexts {
  const textsIn = (node: TargetNode): TargetTexts => {
    if (!node.hasAssets) return {}
    if (node.children.some(({ hasAssets }) => hasAssets) && !node.hasUnsorted) {
      return Object.assign({}, ...node.children.map(textsIn)) as TargetTexts
    }
    const within = withinNode(node).map(({ pathKey }) => [pathKey, ''])
    return { ...Object.fromEntries(within), [node.pathKey]: String(shownRatio(node.ratio) || '') }
  }
  return Object.assign({}, texts, ...tree.map(textsIn)) as TargetTexts
}

/** Whether a category or one of its subcategories has assets or a target. Others are only listed on request. */
export const isInUse = (node: TargetNode, texts: TargetTexts): boolean =>
  withinNode(node).some(({ hasAssets, pathKey }) => hasAssets || Boolean(texts[pathKey]))
