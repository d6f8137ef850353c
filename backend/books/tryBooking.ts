import type { Account } from '../accounts/account'
import { isDataFileError } from '../storage/dataFile'

/** The records of each account whose faults were logged. */
const logged = new WeakMap<Account, Set<string>>()

/** Logs a fault in a user's data. Only once, as everything due is tried again after each change. */
export function reportFault(account: Account, record: string, error: unknown): void {
  const records = logged.get(account) ?? new Set()
  if (!records.has(record)) console.error(`What is due for user ${account.id} fails at ${record}:`, error)
  logged.set(account, records.add(record))
}

/**
 * Books something due, completely or not at all. If that fails, e.g. because a holding is missing, it returns false, so
 * that the user's other entries and requests still work. `record` names it in the log, usually by collection and id.
 */
export function tryBooking(account: Account, record: string, book: () => void): boolean {
  try {
    account.transaction(book)
    return true
  } catch (error) {
    if (isDataFileError(error)) throw error
    reportFault(account, record, error)
    return false
  }
}
