import type { ChartNode } from '@/api/charts'
import { targetKey } from '@/api/chartTargets'
import { round, sum } from '@/api/numbers'

/** A row in the list of target percentages, which can only be set on the lowest level. */
export interface TargetRow {
  /** The key of the target; also identifies the row when expanding a group. */
  key: string
  name: string
  /** 0 for the top level. */
  level: number
  /** The keys of the groups that contain the row. */
  above: string[]
  isGroup: boolean
}

/** The rows, depth first. Targets whose group is no longer in the tree come last, with their full path. */
export function targetRows(tree: ChartNode[], targets: Record<string, number>): TargetRow[] {
  const rows: TargetRow[] = []
  const list = (nodes: ChartNode[], names: string[], above: string[]) => {
    for (const { name, children = [] } of nodes) {
      const path = [...names, name]
      const key = targetKey(path)
      const isGroup = children.length > 0
      rows.push({ key, name, level: names.length, above, isGroup })
      list(children, path, [...above, key])
    }
  }
  list(tree, [], [])
  const existingKeys = new Set(rows.flatMap(({ key, isGroup }) => (isGroup ? [] : key)))
  const deletedKeys = Object.keys(targets).filter((key) => !existingKeys.has(key))
  return [...rows, ...deletedKeys.map((key) => ({ key, name: key, level: 0, above: [], isGroup: false }))]
}

/** The visible rows: those in expanded groups, or those that match the search. */
export function shownRows(rows: TargetRow[], open: ReadonlySet<string>, search: string): TargetRow[] {
  const searchText = search.trim().toLowerCase()
  if (!searchText) return rows.filter(({ above }) => above.every((key) => open.has(key)))
  const matching = rows.filter(({ isGroup, name }) => !isGroup && name.toLowerCase().includes(searchText))
  const around = new Set(matching.flatMap(({ above }) => above))
  return rows.filter((row) => matching.includes(row) || (row.isGroup && around.has(row.key)))
}

/** Rounded to one decimal, like targets. */
export const sumOfTargets = (targets: (number | undefined)[]): number => sum(targets, 1)

export const sumBelow = (rows: TargetRow[], { key }: TargetRow, targets: Record<string, number>): number =>
  sumOfTargets(
    rows.flatMap((row) => (!row.isGroup && row.above.includes(key) ? targets[row.key] : undefined)),
  )

/** Rounds a typed target and limits it to 0 to 100. Undefined removes the target. */
export function tidyTarget(value: number | undefined): number | undefined {
  return value === undefined ? undefined : round(Math.min(100, Math.max(0, value)), 1)
}
