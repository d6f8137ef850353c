import type { RecurringPlan } from '../../../src/records/plans'
import type { Account } from '../../account'
import { findInstrument } from '../../market/instruments'
import type { Holding } from '../holding'
import { nextExecution } from './schedule'

export const marketOfPlan = (holding: Holding | undefined) =>
  findInstrument(holding?.system_asset_id)?.market ?? 'a'

/** A plan with its next day as it is today, whatever was worked out when the plan was saved. */
export const planRecord = ({ book, today }: Account, plan: RecurringPlan): RecurringPlan => ({
  ...plan,
  next_execute_date:
    plan.status === 'active' ? nextExecution(plan, today, marketOfPlan(book.holding(plan.asset_id))) : null,
})
