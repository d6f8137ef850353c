import { openBook } from '../books/openBook'
import type { Clock } from '../market/clock'
import type { Collections } from '../schema/collections'
import type { Store } from '../storage/store'
import type { Account } from './account'
import type { UserRepository } from './userRepository'

/** The accounts of a store, each with one book, which stays in memory. */
export function openAccounts(store: Store, clock: Clock): (user: string) => Account {
  const opened = new Map<string, Account>()
  return (user) => {
    const account = opened.get(user) ?? openAccount(store, clock, user)
    opened.set(user, account)
    return account
  }
}

/** What a call leaves behind without changing anything that its user sees in a form. */
const traces: (keyof Collections)[] = ['answers', 'tokens', 'visits', 'notifications', 'reminded']

function openAccount(store: Store, clock: Clock, id: string): Account {
  // A service that starts anew doesn't know what others have heard before.
  const opening = store.newId()
  let changes = 0
  const note = (collection: keyof Collections) => void (changes += traces.includes(collection) ? 0 : 1)
  /** Some are asked for with each name that is told: they are read once until something is written. */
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
    transaction: store.transaction,
    revision: store.revision,
    writes: store.writes,
    ledgerVersion: () => `${opening}-${changes}`,
  }
  return Object.assign(account, { book: openBook(account) })
}
