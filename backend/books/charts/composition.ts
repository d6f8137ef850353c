import type { ChartData, ChartNode, ChartSlice } from '../../../src/api/charts'
import { shareOf, sumOfPositive } from '../../../src/api/numbers'
import type { TagType } from '../../../src/api/tags'
import { groupBy } from '../groupBy'
import { sumOf, type Total } from '../totals'
import { groupIn, unclassified, type ChartPart } from './parts'

/**
 * Groups the parts by several tag types, the largest group first, and those without a tag last. Closed positions
 * aren't drawn, but count towards their group's profit.
 */
export function groupParts(all: ChartPart[], types: TagType[]): ChartNode[] {
  const parts = all.filter(({ value }) => value.cny >= 0)
  const owned = sumOfPositive(parts.map(({ value }) => value.cny))
  const nodesOf = (within: ChartPart[], [type, ...below]: TagType[]): ChartNode[] => {
    if (!type) return []
    const nodes = [...groupBy(within, (part) => groupIn(type, part))].map(([name, group]): ChartNode => {
      const value = sumOf(group.map((part) => part.value))
      const profit = (pick: (part: ChartPart) => Total | undefined) => {
        const amounts = group.flatMap((part) => pick(part) ?? [])
        return amounts.length ? sumOf(amounts) : undefined
      }
      const position = profit((part) => part.position)
      const cumulative = profit((part) => part.cumulative)
      return {
        name,
        value: value.cny,
        display_value: value.display,
        ratio: shareOf(value.cny, owned),
        position_pnl: position?.cny ?? null,
        display_position_pnl: position?.display ?? null,
        cumulative_pnl: cumulative?.cny ?? null,
        display_cumulative_pnl: cumulative?.display ?? null,
        ...(below.length > 0 && { children: nodesOf(group, below) }),
      }
    })
    const isLast = ({ name }: ChartNode) => Number(name === unclassified)
    return nodes
      .filter(({ value }) => value > 0)
      .sort((one, other) => isLast(one) - isLast(other) || other.value - one.value)
  }
  return nodesOf(parts, types)
}

export const slicesOf = (nodes: ChartNode[]): ChartSlice[] =>
  nodes.map(({ name, value, display_value }) => ({ name, value, display_value }))

/** Nodes with the same name but different parents stay separate, so that each flow is visible. */
export function flowOf(tree: ChartNode[]): Pick<ChartData, 'nodes' | 'links'> {
  const nodes: NonNullable<ChartData['nodes']> = []
  const links: NonNullable<ChartData['links']> = []
  const addFlows = ({ name, children = [] }: ChartNode, path: string[]) => {
    const names = [...path, name]
    const source = JSON.stringify(names)
    nodes.push({ name: source, original_name: name, level: path.length })
    for (const child of children) {
      const { value, display_value } = child
      links.push({ source, target: JSON.stringify([...names, child.name]), value, display_value })
      addFlows(child, names)
    }
  }
  for (const node of tree) addFlows(node, [])
  return { nodes, links }
}
