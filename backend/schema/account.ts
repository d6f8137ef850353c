/** The user as kept; `profile` makes of it what the app may see. */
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
  /** The day on which the ledger began. */
  since: string
}

/** The answer of one write, kept so that the same call again is told the same and changes nothing. */
export interface StoredResponse {
  /** Tells whether a call asks for the same. A password in it can't be guessed from here without the key. */
  content: string
  /** JSON text. */
  answer: string
  at: string
}
