import type { PlanLevel, PlanTargets } from '../../src/api/rebalancing'
import type { AssetScope } from '../../src/api/scope'

/** A stored allocation plan: its levels, and the target of each category on the lowest level. */
export interface StoredRebalancePlan {
  id: string
  name: string
  hierarchy: PlanLevel[]
  scope: AssetScope
  /** In percent, by the category's path. */
  targets: PlanTargets
}
