/** The stored user. The function `profile` removes the fields that the app must not see. */
export interface StoredUser {
  id: string
  nick_name: string
  avatar_url: string
  bio: string
  phone: string
  email: string
  open_id: string
  apple_id: string
  role: string
  /** Salt and hash. */
  password?: string
  /** The date on which the ledger began. */
  since: string
}

/** The stored response of a write, returned if the same request is sent again. */
export interface StoredResponse {
  /**
   * A hash that identifies equal requests. It depends on the idempotency key, so that passwords in a request can't be
   * guessed.
   */
  content: string
  /** JSON text. */
  answer: string
  at: string
}
