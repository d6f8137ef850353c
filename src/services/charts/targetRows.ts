import type { ChartNode } from '@/api/charts'
import { targetKey } from '@/api/chartTargets'
import { round, sum } from '@/api/numbers'

/** The groups of an allocation, to each of the last level of which a target can be given. */
export interface TargetRow {
  /** Of the target; also what opens and closes a group. */
  key: string
  name: string
  /** 0 at the top. */
  level: number
  /** Keys of the groups that it lies in. */
  above: string[]
  isGroup: boolean
}

/** Depth first. What has a target and isn't in the tree any more follows under its whole name. */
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
  const known = new Set(rows.flatMap(({ key, isGroup }) => (isGroup ? [] : key)))
  const gone = Object.keys(targets).filter((key) => !known.has(key))
  return [...rows, ...gone.map((key) => ({ key, name: key, level: 0, above: [], isGroup: false }))]
}

/** The rows in sight: of open groups, or found by the name of a last group. */
export function shownRows(rows: TargetRow[], open: ReadonlySet<string>, search: string): TargetRow[] {
  const wanted = search.trim().toLowerCase()
  if (!wanted) return rows.filter(({ above }) => above.every((key) => open.has(key)))
  const found = rows.filter(({ isGroup, name }) => !isGroup && name.toLowerCase().includes(wanted))
  const around = new Set(found.flatMap(({ above }) => above))
  return rows.filter((row) => found.includes(row) || (row.isGroup && around.has(row.key)))
}

/** One decimal, as targets have. */
export const sumOfTargets = (targets: (number | undefined)[]): number => sum(targets, 1)

export const sumBelow = (rows: TargetRow[], { key }: TargetRow, targets: Record<string, number>): number =>
  sumOfTargets(
    rows.flatMap((row) => (!row.isGroup && row.above.includes(key) ? targets[row.key] : undefined)),
  )

/** A typed share as it is kept; undefined leaves the group without a target. */
export function tidyTarget(value: number | undefined): number | undefined {
  return value === undefined ? undefined : round(Math.min(100, Math.max(0, value)), 1)
}
