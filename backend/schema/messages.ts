/** Messages of one thing that came in a long absence, told as one. */
export interface NotificationDigest {
  about: string
  since: string
  count: number
  told_on: string
}

/** How far the user was reminded. */
export interface ReminderProgress {
  until: string
  /** What was told on that last day, which may still bring something new. */
  told: string[]
}
