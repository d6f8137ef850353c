import {
  correctPlanRecord,
  createPlan,
  deletePlan,
  getAccountPlanRecords,
  getAccountPlans,
  getPlanRecordPrice,
  getPlanRecords,
  getPlans,
  previewPlanDate,
  previewResume,
  rerunPlanRecord,
  restorePlanRecord,
  revokePlanRecord,
  updatePlan,
  type RecurringPlan,
} from '../../src/api/plans'
import type { Account } from '../accounts/account'
import {
  correctExecution,
  executionPage,
  priceOfRerun,
  rerunExecution,
  restoreExecution,
  revokeExecution,
  statusOf,
} from '../books/plans/corrections'
import { planRecord } from '../books/plans/planRecord'
import { addPlan, changePlan, nextDate, readSchedule, requirePlan } from '../books/plans/plans'
import { createdResponse, serve } from '../http/serve'
import { rangeOf } from '../input/paging'
import { findInstrument } from '../market/instruments'

/** In the order of creation, with the number of executions. */
function listPlans(account: Account): RecurringPlan[] {
  const counts = new Map<string, number>()
  for (const execution of account.list('plan_executions')) {
    const { plan_id } = execution
    if (statusOf(account, execution) === 'executed') counts.set(plan_id, (counts.get(plan_id) ?? 0) + 1)
  }
  return account.list('recurring_plans').map((plan) => ({
    ...planRecord(account, plan),
    executed_count: counts.get(plan.id) ?? 0,
  }))
}

export const plans = [
  serve(getPlans, ({ account, asset_id }) =>
    listPlans(account).filter((plan) => !asset_id || plan.asset_id === asset_id),
  ),
  serve(getAccountPlans, ({ account, status = 'all', type = 'all', ...range }) => {
    const found = listPlans(account).filter(
      (plan) => (status === 'all' || plan.status === status) && (type === 'all' || plan.type === type),
    )
    const named = rangeOf(found, range).map((plan) => ({
      ...plan,
      portfolio_name: account.get('portfolios', plan.portfolio_id)?.name ?? '',
    }))
    return { items: named, total: found.length }
  }),
  serve(createPlan, ({ account, asset_id, body }) => createdResponse(addPlan(account, asset_id, body))),
  serve(previewPlanDate, ({ account, plan_id, asset_id, ...schedule }) => {
    const plan = plan_id ? requirePlan(account, plan_id) : { asset_id }
    return { next_execute_date: nextDate(account, readSchedule(schedule), plan) }
  }),
  serve(previewResume, ({ account, id }) => {
    const plan = requirePlan(account, id)
    return { next_execute_date: nextDate(account, plan, plan) }
  }),
  serve(updatePlan, ({ account, id, body }) => changePlan(account, id, body)),
  serve(deletePlan, ({ account, id }) => account.remove('recurring_plans', requirePlan(account, id).id)),

  serve(getAccountPlanRecords, ({ account, ...params }) => executionPage(account, params)),
  serve(getPlanRecords, ({ account, ...params }) => {
    const page = executionPage(account, params)
    const plan = account.get('recurring_plans', params.plan_id)
    const holding = account.book.holding(plan?.asset_id ?? page.items[0]?.asset_id ?? '')
    if (!params.plan_id || !holding) return page
    const plan_info = {
      asset_id: holding.id,
      asset_name: account.book.nameOf(holding),
      asset_code: findInstrument(holding.system_asset_id)?.code ?? '',
      portfolio_name: account.get('portfolios', holding.portfolio_id)?.name ?? '',
    }
    return { ...page, plan_info }
  }),
  serve(correctPlanRecord, ({ account, id, body }) => correctExecution(account, id, body)),
  serve(revokePlanRecord, ({ account, id, body }) => revokeExecution(account, id, body)),
  serve(restorePlanRecord, ({ account, id }) => ({ skipped_create: !restoreExecution(account, id) })),
  serve(getPlanRecordPrice, ({ account, id, date }) => ({ price: priceOfRerun(account, id, date) })),
  serve(rerunPlanRecord, ({ account, id, body }) => ({ record: rerunExecution(account, id, body) })),
]
