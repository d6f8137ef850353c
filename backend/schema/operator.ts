import type { TaskExecution } from '../../src/api/operator'

export interface StoredRun extends TaskExecution {
  /** When the execution was requested. */
  at: string
  started_at?: string
}

/** A day on which a user opened the app. */
export interface Visit {
  user: string
  day: string
}
