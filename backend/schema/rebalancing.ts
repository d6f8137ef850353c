import type { PlanLevel, PlanTargets } from '../../src/api/rebalancing'
import type { AssetScope } from '../../src/api/scope'

/** A plan as it is kept: how to sort, and how much there should be of each last category. */
export interface StoredRebalancePlan {
  id: string
  name: string
  hierarchy: PlanLevel[]
  scope: AssetScope
  /** In percent, by the category's path. */
  targets: PlanTargets
}
