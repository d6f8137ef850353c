import type { ChartNode } from './charts'
import { sum } from './numbers'

/** The targets of an allocation, as both sides lay them over its tree. */

/** Under which a target is kept: the names that lead to its group. */
export const targetKey = (names: string[]) => names.join('.')

/** Targets are set on the last level; what lies above shows the sum of those below. */
export function withTargets(
  nodes: ChartNode[],
  targets: Record<string, number>,
  above: string[] = [],
): ChartNode[] {
  return nodes.map((node) => {
    const names = [...above, node.name]
    if (!node.children?.length) return { ...node, target_ratio: targets[targetKey(names)] ?? null }
    const children = withTargets(node.children, targets, names)
    const known = children.flatMap(({ target_ratio }) => target_ratio ?? [])
    return {
      ...node,
      children,
      target_ratio: known.length ? sum(known, 1) : null,
      target_derived: known.length > 0,
    }
  })
}
