import type { Clock } from '../market/clock'
import type { Collections } from '../schema/collections'

type Name = keyof Collections

/** The stored documents of one user. `openBook` reads them from here; other code uses `Account`. */
export interface UserRepository {
  readonly id: string
  readonly clock: Clock
  /** Today's date in China as YYYY-MM-DD. */
  readonly today: string
  setting(key: string): unknown
  /** In insertion order. */
  list<N extends Name>(collection: N): Collections[N][]
  /** Also returns undefined if `id` isn't a text. */
  get<N extends Name>(collection: N, id: unknown): Collections[N] | undefined
  count(collection: Name): number
  put<N extends Name>(collection: N, id: string, doc: Collections[N]): void
  remove(collection: Name, id: string): void
  newId(): string
  /** Commits all writes in `work`, or none if it throws. Each API request runs in a transaction already. */
  transaction<T>(work: () => T): T
  /** Incremented when the user's writes are rolled back; see `Store`. */
  revision(): number
  /** Incremented by every write, also by those of other users. */
  writes(): number
  /** The version of the user's data. Each change by the user creates a new version. */
  ledgerVersion(): string
}
