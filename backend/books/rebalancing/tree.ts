import { assetClassNames, investMarkets, riskLevels } from '../../../src/api/assets'
import { sum } from '../../../src/api/numbers'
import type { PlanLevel, PlanNode } from '../../../src/api/rebalancing'
import type { Account } from '../../accounts/account'
import type { StoredRebalancePlan } from '../../schema/rebalancing'
import { partOf, type Owned } from '../allocation/ownedAssets'
import { groupBy } from '../groupBy'
import { totalOf } from '../totals'

/** A category on one level of a plan. Its key is part of its path, and stays the same if the user renames it. */
interface Value {
  key: string
  name: string
}

interface Dimension {
  values: Value[]
  /** Undefined if the asset has no value on this level. */
  valueOf(owned: Owned): string | undefined
}

const unsorted: Value = { key: '未分类', name: '未分类' }
const named = (names: readonly string[]): Value[] => names.map((name) => ({ key: name, name }))

const attributes = {
  asset_category: { values: named(assetClassNames), valueOf: ({ category }: Owned) => category },
  invest_market: { values: named(investMarkets), valueOf: ({ market }: Owned) => market },
  risk_level: { values: named(riskLevels), valueOf: ({ risk }: Owned) => risk },
}

function dimensionOf(account: Account, { field, tag_type_id }: PlanLevel): Dimension {
  if (field) return attributes[field]
  const type = account.get('tag_types', tag_type_id)
  return {
    values: (type?.values ?? []).map(({ id, value }) => ({ key: id, name: value })),
    valueOf: ({ holding }) => holding?.tags.find((tag) => tag.tagTypeId === tag_type_id)?.tagValueId,
  }
}

/** With more categories than this, those without assets and without a target are omitted. */
const maxCategories = 1000

export function planTree(
  account: Account,
  owned: Owned[],
  { hierarchy, targets }: Pick<StoredRebalancePlan, 'hierarchy' | 'targets'>,
): PlanNode[] {
  const dimensions = hierarchy.map((level) => dimensionOf(account, level))
  const whole = totalOf(owned)

  /**
   * The categories below `above`. `parts` are its assets, `targetPaths` the paths with targets, and `count` the
   * number of categories on the level above.
   */
  function categories(
    {
      above,
      parts,
      targetPaths,
      count,
    }: { above: string; parts: Owned[]; targetPaths: string[]; count: number },
    [dimension, ...below]: Dimension[],
  ): PlanNode[] {
    if (!dimension) return []
    const inAll = count * (dimension.values.length || 1)
    const groups = groupBy(parts, (one) => keyIn(dimension, one))
    return [...dimension.values, unsorted].flatMap((value, index) => {
      const path = above + value.key
      const inGroup = groups.get(value.key) ?? []
      const targetsHere = targetPaths.filter((target) => `${target}.`.startsWith(`${path}.`))
      const isOffered = value !== unsorted && (inAll <= maxCategories || targetsHere.length > 0)
      if (!inGroup.length && !isOffered) return []
      const here = { above: `${path}.`, parts: inGroup, targetPaths: targetsHere, count: inAll }
      const within = categories(here, below)
      const children = within.every(isUnsorted) ? [] : within
      const total = totalOf(inGroup)
      const target = targetOf(children) ?? targets[path]
      const ratio = partOf(total, whole)
      return {
        name: value.name,
        path,
        sort_order: index,
        ratio,
        children,
        value: total.cny,
        display_value: total.display,
        target_ratio: target ?? null,
        gap: target === undefined || !owned.length ? null : ratio - target,
      }
    })
  }
  return categories({ above: '', parts: owned, targetPaths: Object.keys(targets), count: 1 }, dimensions)
}

function keyIn({ values, valueOf }: Dimension, owned: Owned): string {
  const key = valueOf(owned)
  return values.some((value) => value.key === key) ? key! : unsorted.key
}

/** A level that contains only unsorted assets is omitted. */
const isUnsorted = ({ name, children }: PlanNode) => name === unsorted.name && !children?.length

const hasTarget = ({ target_ratio }: PlanNode) => typeof target_ratio === 'number'

/**
 * The target of a category is the sum of the targets below it. Undefined if there are none: then its own target
 * applies.
 */
function targetOf(children: PlanNode[]): number | undefined {
  const set = children.filter(hasTarget)
  return set.length ? sum(set.map(({ target_ratio }) => target_ratio!)) : undefined
}

export const allNodes = (tree: PlanNode[]): PlanNode[] =>
  tree.flatMap((node) => [node, ...allNodes(node.children ?? [])])

export function assetsInCategory(
  account: Account,
  owned: Owned[],
  hierarchy: PlanLevel[],
  path: string,
): Owned[] {
  const dimensions = hierarchy.map((level) => dimensionOf(account, level))
  const pathOf = (one: Owned) => dimensions.map((dimension) => keyIn(dimension, one)).join('.')
  return owned.filter((one) => `${pathOf(one)}.`.startsWith(`${path}.`))
}
