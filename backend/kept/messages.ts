/** Messages of one thing that came in a long absence, told as one. */
export interface Pile {
  about: string
  since: string
  count: number
  told_on: string
}

/** How far the user was reminded. */
export interface Reminded {
  until: string
  /** What was told on that last day, which may still bring something new. */
  told: string[]
}
