/** Combines several notifications about one subject that were created during a long absence. */
export interface NotificationDigest {
  about: string
  since: string
  count: number
  told_on: string
}

/** How far reminders have been sent: up to the day `until`. */
export interface ReminderProgress {
  until: string
  /** The reminders already sent on the day `until`, as more may follow on that day. */
  told: string[]
}
