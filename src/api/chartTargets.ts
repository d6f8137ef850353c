import type { ChartNode } from './charts'
import { sum } from './numbers'

/** Target shares of a composition chart, calculated in the same way by app and backend. */

/** The key of a target: the names on the path to its node. */
export const targetKey = (names: string[]) => names.join('.')

/** Adds the target shares to a tree. Users set them on the lowest level; higher levels get the sums. */
export function withTargets(
  nodes: ChartNode[],
  targets: Record<string, number>,
  above: string[] = [],
): ChartNode[] {
  return nodes.map((node) => {
    const names = [...above, node.name]
    if (!node.children?.length) return { ...node, target_ratio: targets[targetKey(names)] ?? null }
    const children = withTargets(node.children, targets, names)
    const targetsBelow = children.flatMap(({ target_ratio }) => target_ratio ?? [])
    return {
      ...node,
      children,
      target_ratio: targetsBelow.length ? sum(targetsBelow, 1) : null,
      target_derived: targetsBelow.length > 0,
    }
  })
}
