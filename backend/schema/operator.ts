import type { TaskExecution } from '../../src/api/operator'

/** One run of a task as it is kept. */
export interface StoredRun extends TaskExecution {
  /** The moment at which it was asked for. */
  at: string
  started_at?: string
}

/** A user opened the app on a day. */
export interface Visit {
  user: string
  day: string
}
