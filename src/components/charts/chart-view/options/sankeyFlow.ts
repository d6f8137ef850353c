import { readFigure } from '@/api/numbers'
import { familyColor } from '@/services/charts/chartColors'

interface Link {
  source: string
  target: string
  value: number
}

export interface SankeyFlow {
  /** The sum that flows out of the first nodes. */
  total: number
  color(name: string): string
  /** The sum that flows out of a node; for a last node, the sum that flows in. */
  value(name: string): number
  targets(name: string): string[]
}

/** Follows the links from the roots, i.e. the nodes without inflow. Each root's colour continues along its flow. */
export function traceSankeyFlow(links: Link[]): SankeyFlow {
  const outgoing = new Map<string, Link[]>()
  const inflow = new Map<string, number>()
  for (const link of links) {
    const leaving = outgoing.get(link.source)
    if (leaving) leaving.push(link)
    else outgoing.set(link.source, [link])
    inflow.set(link.target, (inflow.get(link.target) ?? 0) + amountOf(link))
  }
  const outflow = (name: string) => (outgoing.get(name) ?? []).reduce((sum, link) => sum + amountOf(link), 0)
  const targets = (name: string) => [...new Set((outgoing.get(name) ?? []).map((link) => link.target))]

  const roots = [...outgoing.keys()].filter((name) => !inflow.has(name))
  const colors = new Map(roots.map((root, family) => [root, familyColor(family, 0)]))
  roots.forEach((root, family) => {
    const reached = new Set([root])
    const visit = (name: string, level: number) => {
      for (const target of targets(name)) {
        if (reached.has(target)) continue
        reached.add(target)
        if (!colors.has(target)) colors.set(target, familyColor(family, level))
        visit(target, level + 1)
      }
    }
    visit(root, 1)
  })

  return {
    total: roots.reduce((sum, root) => sum + outflow(root), 0),
    color: (name) => colors.get(name) ?? '#ccc',
    value: (name) => (outflow(name) > 0 ? outflow(name) : (inflow.get(name) ?? 0)),
    targets,
  }
}

function amountOf({ value }: Link): number {
  return readFigure(value) ?? 0
}
