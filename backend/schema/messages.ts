/** Combines several notifications about one subject that were created during a long absence. */
export interface NotificationDigest {
  about: string
  since: string
  count: number
  told_on: string
}

/** Until when reminders were sent. */
export interface ReminderProgress {
  until: string
  /** The reminders sent on that last day, as more may follow on the same day. */
  told: string[]
}
