import { openBook } from '../books/openBook'
import type { Clock } from '../market/clock'
import type { Collections } from '../schema/collections'
import type { Store } from '../storage/store'
import type { Account } from './account'
import type { UserRepository } from './userRepository'

/** Returns a function that opens a user's account. Accounts stay in memory, with their books. */
export function openAccounts(store: Store, clock: Clock): (user: string) => Account {
  const opened = new Map<string, Account>()
  return (user) => {
    const account = opened.get(user) ?? openAccount(store, clock, user)
    opened.set(user, account)
    return account
  }
}

/** Collections that change even if the user edits nothing. Writing to them doesn't change the ledger's version. */
const traces: (keyof Collections)[] = ['answers', 'tokens', 'visits', 'notifications', 'reminded']

function openAccount(store: Store, clock: Clock, id: string): Account {
  // The version starts with a random id, so that versions from before a restart never match.
  const opening = store.newId()
  let changes = 0
  const note = (collection: keyof Collections) => void (changes += traces.includes(collection) ? 0 : 1)
  /** Settings are read often, e.g. for each name in a response, so they are cached until the next write. */
  const settings = new Map<string, unknown>()
  let readAt = -1
  const account: UserRepository = {
    id,
    clock,
    get today() {
      return clock.today()
    },
    setting(key) {
      if (readAt !== store.writes()) settings.clear()
      readAt = store.writes()
      if (!settings.has(key)) settings.set(key, account.get('settings', key)?.value)
      return settings.get(key)
    },
    list: (collection) => store.list(collection, id),
    get: (collection, key) => (typeof key === 'string' ? store.get(collection, id, key) : undefined),
    count: (collection) => store.count(collection, id),
    put(collection, key, doc) {
      store.put(collection, id, key, doc)
      note(collection)
    },
    remove(collection, key) {
      if (store.remove(collection, id, key)) note(collection)
    },
    newId: store.newId,
    transaction(work) {
      const before = changes
      try {
        return store.transaction(work)
      } catch (error) {
        // Nothing was stored. A new version would make the app refetch everything.
        changes = before
        throw error
      }
    },
    revision: () => store.revision(id),
    writes: store.writes,
    ledgerVersion: () => `${opening}-${changes}`,
  }
  return Object.assign(account, { book: openBook(account) })
}
