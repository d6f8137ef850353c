import type { Account } from '../account'
import { dueDividends } from './dividends/automaticBooking'
import { dueInstalments } from './liabilities/repaymentPlans'
import { dueExecutions, executeWaiting } from './plans/executions'

/**
 * Books what fell due since the last time, before anything is answered from the books. What comes first in time is
 * booked first: the same money may pay for several plans, and one plan for another. Tells how much was due.
 */
export function settleDue(account: Account): number {
  executeWaiting(account)
  let count = 0
  for (let due = firstDue(account); due; due = firstDue(account)) {
    account.transaction(due.book)
    count += 1
  }
  return count
}

const firstDue = (account: Account) =>
  [...dueExecutions(account), ...dueInstalments(account), ...dueDividends(account)].sort((one, other) =>
    one.date.localeCompare(other.date),
  )[0]
