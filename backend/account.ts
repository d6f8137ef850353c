import { openBook, type Book } from './books/book'
import type { Collections } from './collections'
import type { Clock } from './context'
import type { Store } from './store'

type Name = keyof Collections

/** What belongs to one user. Routes and books read and change it here, and nobody else's. */
export interface Account {
  readonly id: string
  readonly clock: Clock
  /** The day in China as YYYY-MM-DD. */
  readonly today: string
  /** The holdings with their entries. */
  readonly book: Book
  /** A preference of the user's. */
  setting(key: string): unknown
  /** In the order in which they were first put. */
  list<N extends Name>(collection: N): Collections[N][]
  /** Nothing too when what a caller sent as an id is none. */
  get<N extends Name>(collection: N, id: unknown): Collections[N] | undefined
  count(collection: Name): number
  put<N extends Name>(collection: N, id: string, doc: Collections[N]): void
  remove(collection: Name, id: string): void
  newId(): string
  /** All changes of the work, or none when it throws. Every call of the API is one already. */
  transaction<T>(work: () => T): T
  /** Grows when changes were taken back, see `Store`. */
  revision(): number
  /** Grows with every change of anybody's documents. */
  writes(): number
}

/** The accounts of a store, each with one book, which stays in memory. */
export function openAccounts(store: Store, clock: Clock): (user: string) => Account {
  const opened = new Map<string, Account>()
  return (user) => {
    const account = opened.get(user) ?? openAccount(store, clock, user)
    opened.set(user, account)
    return account
  }
}

function openAccount(store: Store, clock: Clock, id: string): Account {
  const account: Omit<Account, 'book'> = {
    id,
    clock,
    get today() {
      return clock.today()
    },
    setting: (key) => account.get('settings', key)?.value,
    list: (collection) => store.list(collection, id),
    get: (collection, key) => (typeof key === 'string' ? store.get(collection, id, key) : undefined),
    count: (collection) => store.count(collection, id),
    put: (collection, key, doc) => store.put(collection, id, key, doc),
    remove: (collection, key) => void store.remove(collection, id, key),
    newId: store.newId,
    transaction: store.transaction,
    revision: store.revision,
    writes: store.writes,
  }
  return Object.assign(account, { book: openBook(account) })
}
