import { oldestFirst, shiftDays } from '../../src/api/days'
import type { Account } from '../accounts/account'
import { correctDividends, dueDividends } from './dividends/automaticBooking'
import { linkDividends } from './dividends/holdingDividends'
import { dueInstalments } from './liabilities/repaymentPlans'
import { remindUntil } from './messages/reminders'
import { dueExecutions, executeWaiting } from './plans/executions'
import { executePending } from './trades/pending'
import { tryBooking } from './tryBooking'

/** The date and the ledger's version for which everything due was booked. */
const settled = new WeakMap<Account, string>()

/**
 * Books everything that fell due since the last request, and creates reminders. Called before each request. Books in
 * chronological order, as several plans may use the same money, and orders first, as their sales may pay for plans.
 * Returns the number of due items.
 */
export function bookDueEntries(account: Account): number {
  executePending(account)
  const state = () => `${account.today} ${account.writes()} ${account.revision()}`
  if (settled.get(account) === state()) return 0
  tryBooking(account, 'dividends', () => {
    linkDividends(account)
    correctDividends(account)
  })
  executeWaiting(account)
  const remind = (until: string) => tryBooking(account, 'reminders', () => remindUntil(account, until))
  const failed = new Set<string>()
  let count = 0
  let day = ''
  for (let due = firstDue(account, failed); due; due = firstDue(account, failed)) {
    // Once per day: searching for reminders takes longer than booking an entry.
    if (due.date !== day) remind(shiftDays(due.date, -1))
    day = due.date
    if (tryBooking(account, due.record, due.book)) count += 1
    else failed.add(due.record)
  }
  remind(account.today)
  settled.set(account, state())
  return count
}

const firstDue = (account: Account, failed: Set<string>) =>
  [...dueExecutions(account), ...dueInstalments(account), ...dueDividends(account)]
    .filter(({ record }) => !failed.has(record))
    .sort(oldestFirst(({ date }) => date))[0]
