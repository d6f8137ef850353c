import { oldestFirst, shiftDays } from '../../src/api/days'
import type { Account } from '../accounts/account'
import { correctDividends, dueDividends } from './dividends/automaticBooking'
import { linkDividends } from './dividends/holdingDividends'
import { dueInstalments } from './liabilities/repaymentPlans'
import { remindUntil } from './messages/reminders'
import { dueExecutions, executeWaiting } from './plans/executions'

/** The date and the ledger's version for which everything due was booked. */
const settled = new WeakMap<Account, string>()

/**
 * Books everything that fell due since the last request, and creates reminders. Called before each request. Books in
 * chronological order, as several plans may use the same money. Returns the number of due items.
 */
export function bookDueEntries(account: Account): number {
  const state = () => `${account.today} ${account.writes()} ${account.revision()}`
  if (settled.get(account) === state()) return 0
  account.transaction(() => {
    linkDividends(account)
    correctDividends(account)
  })
  executeWaiting(account)
  let count = 0
  let day = ''
  for (let due = firstDue(account); due; due = firstDue(account)) {
    // Once per day: searching for reminders takes longer than booking an entry.
    if (due.date !== day) remindUntil(account, shiftDays(due.date, -1))
    day = due.date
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
