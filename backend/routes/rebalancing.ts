import {
  createRebalancePlan,
  deleteRebalancePlan,
  getPlanNodeAssets,
  getPlanTemplates,
  getRebalancePlan,
  getRebalancePlans,
  savePlanTargets,
  updateRebalancePlan,
} from '../../src/api/rebalancing'
import {
  addRebalancePlan,
  changeRebalancePlan,
  planNodeAssets,
  rebalancePlan,
  requireRebalancePlan,
  saveTargets,
} from '../books/rebalancing/plans'
import { planTemplates } from '../books/rebalancing/templates'
import { serve } from '../http/serve'

/** Allocation plans: the target allocation compared with the actual one. */
export const rebalancing = [
  serve(getRebalancePlans, ({ account }) =>
    account.list('rebalance_plans').map(({ id, name }) => ({ id, name })),
  ),
  serve(getPlanTemplates, () => planTemplates),
  serve(getRebalancePlan, ({ account, id }) => rebalancePlan(account, id)),
  serve(createRebalancePlan, ({ account, body }) => addRebalancePlan(account, body)),
  serve(updateRebalancePlan, ({ account, id, body }) => changeRebalancePlan(account, id, body)),
  serve(deleteRebalancePlan, ({ account, id }) =>
    account.remove('rebalance_plans', requireRebalancePlan(account, id).id),
  ),
  serve(savePlanTargets, ({ account, id, body }) => saveTargets(account, id, body.targets)),
  serve(getPlanNodeAssets, ({ account, id, node_path = '' }) => planNodeAssets(account, id, node_path)),
]
