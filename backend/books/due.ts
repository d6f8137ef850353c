import { oldestFirst, shiftDays } from '../../src/api/days'
import type { Account } from '../accounts/account'
import { dueDividends } from './dividends/automaticBooking'
import { tieDividends } from './dividends/holdingDividends'
import { dueInstalments } from './liabilities/repaymentPlans'
import { remindUntil } from './messages/reminders'
import { dueExecutions, executeWaiting } from './plans/executions'

/** The day and the books for which everything was settled. */
const settled = new WeakMap<Account, string>()

/**
 * Books what fell due since the last time, before anything is answered from the books. What comes first in time is
 * booked first: the same money may pay for several plans, and one plan for another. The user is reminded of each day
 * as the books stood in its evening. Tells how much was due.
 */
export function bookDueEntries(account: Account): number {
  const state = () => `${account.today} ${account.writes()} ${account.revision()}`
  if (settled.get(account) === state()) return 0
  account.transaction(() => tieDividends(account))
  executeWaiting(account)
  let count = 0
  for (let due = firstDue(account); due; due = firstDue(account)) {
    remindUntil(account, shiftDays(due.date, -1))
    account.transaction(due.book)
    count += 1
  }
  remindUntil(account, account.today)
  settled.set(account, state())
  return count
}

const firstDue = (account: Account) =>
  [...dueExecutions(account), ...dueInstalments(account), ...dueDividends(account)].sort(
    oldestFirst(({ date }) => date),
  )[0]
