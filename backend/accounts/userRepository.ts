import type { Clock } from '../market/clock'
import type { Collections } from '../schema/collections'

type Name = keyof Collections

/** What is kept of one user. The books are opened on it; everybody else has the whole `Account`. */
export interface UserRepository {
  readonly id: string
  readonly clock: Clock
  /** The day in China as YYYY-MM-DD. */
  readonly today: string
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
  /** Names what the user has entered and chosen, and has another name after each change of it. */
  ledgerVersion(): string
}
