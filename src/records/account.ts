/** The signed-in user, as the backend sends the record. */
export interface UserProfile {
  id: string
  user_id?: string
  nick_name?: string
  nickName?: string
  avatar_url?: string
  avatarUrl?: string
  /** What the user says of themselves. */
  bio?: string
  phone?: string
  email?: string
  /** "admin" for those who run the service. */
  role?: string
  has_password?: boolean
  /** Set when a WeChat identity is bound. */
  open_id?: string
  /** Set when an Apple identity is bound. */
  apple_id?: string
}

export interface OtpRequest {
  /** A mobile number or an e-mail address. */
  receiver: string
  purpose: 'login' | 'bind' | 'delete_account'
}

export interface SignInAnswer {
  access_token: string
  user: UserProfile
  /** This sign-in created the account. */
  is_new_user: boolean
}

/** What GET "/auth/me/stats" answers. */
export interface UserStats {
  portfolioCount: number
  assetCount: number
  /** Days since the account was opened, the first day included. */
  usageDays: number
}
