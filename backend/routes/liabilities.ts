import {
  adjustLiability,
  closeLiability,
  createLiability,
  createLiabilityTransaction,
  createRepaymentPlan,
  deleteLiability,
  deleteLiabilityTransaction,
  deleteRepaymentPlan,
  getBalanceSheet,
  getLiabilities,
  getLiability,
  getLiabilitySummary,
  getLiabilityTransactions,
  getRepaymentPlan,
  pauseRepaymentPlan,
  resumeRepaymentPlan,
  updateLiability,
  updateLiabilityTransaction,
  updateRepaymentPlan,
} from '../../src/api/liabilities'
import {
  addLiability,
  changeLiability,
  changeMovement,
  correctDebt,
  liabilityRecord,
  liabilityRecords,
  movementRecords,
  readRepayment,
  removeLiability,
  removeMovement,
  repay,
  requireLiability,
  settleDebt,
} from '../books/liabilities/liabilities'
import { balanceSheet, liabilitySummary } from '../books/liabilities/netWorth'
import { planOf, planRecord, requirePlan, resumePlan, savePlan } from '../books/liabilities/repaymentPlans'
import { createdResponse, serve } from '../http/serve'

export const liabilities = [
  serve(getLiabilities, ({ account }) => liabilityRecords(account)),
  serve(getLiabilitySummary, ({ account }) => liabilitySummary(account)),
  serve(getLiability, ({ account, id }) => liabilityRecord(account, requireLiability(account, id))),
  serve(createLiability, ({ account, body }) => createdResponse(addLiability(account, body))),
  serve(updateLiability, ({ account, id, body }) => changeLiability(account, id, body)),
  serve(deleteLiability, ({ account, id }) => removeLiability(account, id)),
  serve(closeLiability, ({ account, id }) => settleDebt(account, id)),
  serve(adjustLiability, ({ account, id, body }) => createdResponse(correctDebt(account, id, body))),

  serve(getLiabilityTransactions, ({ account, id }) => movementRecords(account, id)),
  serve(createLiabilityTransaction, ({ account, id, body }) =>
    createdResponse(repay(account, id, readRepayment(account, body))),
  ),
  serve(updateLiabilityTransaction, ({ account, id, body }) => changeMovement(account, id, body)),
  serve(deleteLiabilityTransaction, ({ account, id }) => removeMovement(account, id)),

  serve(getRepaymentPlan, ({ account, id }) => {
    const plan = planOf(account, id)
    return plan ? planRecord(plan) : null
  }),
  serve(createRepaymentPlan, ({ account, id, body }) => createdResponse(savePlan(account, id, body))),
  serve(updateRepaymentPlan, ({ account, id, body }) => {
    const plan = requirePlan(account, id)
    savePlan(account, plan.liability_id, body, plan)
  }),
  serve(pauseRepaymentPlan, ({ account, id }) =>
    account.put('repayment_plans', id, { ...requirePlan(account, id), status: 'paused' }),
  ),
  serve(resumeRepaymentPlan, ({ account, id }) => resumePlan(account, requirePlan(account, id))),
  serve(deleteRepaymentPlan, ({ account, id }) => {
    requirePlan(account, id)
    account.remove('repayment_plans', id)
  }),

  serve(getBalanceSheet, ({ account }) => balanceSheet(account)),
]
