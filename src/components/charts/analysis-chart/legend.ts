import type { ChartNode, SankeyLink, SankeyNode } from '@/api/charts'
import { percentOf, shortAmount } from '@/components/charts/chart-view/options/amounts'
import { traceSankeyFlow } from '@/components/charts/chart-view/options/sankeyFlow'
import { familyColor } from '@/services/charts/chartColors'

/** A row of the list below a hierarchical chart; visible while all of its ancestors are expanded. */
export interface LegendRow {
  index: number
  name: string
  color: string
  percent: string
  formattedValue: string
  level: number
  /** -1 at the top level. */
  parentIndex: number
  hasChildren: boolean
}

interface Entry {
  name: string
  color: string
  value: number
  children: () => Entry[]
}

function listEntries(entries: Entry[], total: number, symbol: string): LegendRow[] {
  const rows: LegendRow[] = []
  const add = ({ name, color, value, children }: Entry, level: number, parentIndex: number) => {
    const index = rows.length
    const below = children()
    rows.push({
      index,
      name,
      color,
      percent: percentOf(value, total),
      formattedValue: symbol + shortAmount(value, 1),
      level,
      parentIndex,
      hasChildren: below.length > 0,
    })
    for (const child of below) add(child, level + 1, index)
  }
  for (const entry of entries) add(entry, 0, -1)
  return rows
}

export function sunburstLegend(tree: ChartNode[], symbol: string): LegendRow[] {
  const toEntries = (nodes: ChartNode[], parentFamily: number, level: number): Entry[] =>
    nodes.map(({ name, value, children }, index) => ({
      name: name ?? '',
      color: familyColor(parentFamily + index, level),
      value: value ?? 0,
      children: () => toEntries(children ?? [], parentFamily + index, level + 1),
    }))
  const total = tree.reduce((sum, { value }) => sum + (value ?? 0), 0)
  return listEntries(toEntries(tree, 0, 0), total, symbol)
}

/** Lists each level by value, largest first. A node with two sources appears below both. */
export function sankeyLegend(nodes: SankeyNode[], links: SankeyLink[], symbol: string): LegendRow[] {
  const flow = traceSankeyFlow(links)
  const shownNames = new Map(nodes.map((node) => [node.name, node.original_name || node.name]))
  const toEntries = (names: string[], above: string[]): Entry[] =>
    names
      .filter((name) => !above.includes(name))
      .map((name) => ({
        name: shownNames.get(name) ?? name,
        color: flow.color(name),
        value: flow.value(name),
        children: () => toEntries(flow.targets(name), [...above, name]),
      }))
      .toSorted((one, other) => other.value - one.value)
  const first = nodes.filter(({ level }) => !level).map(({ name }) => name)
  return listEntries(toEntries(first, []), flow.total, symbol)
}
