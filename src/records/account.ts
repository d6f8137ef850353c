import { asks, done, get, orNone, post, record, remove, sends } from './endpoint'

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

export interface UserStats {
  portfolioCount: number
  assetCount: number
  /** Days since the account was opened, the first day included. */
  usageDays: number
}

export interface AppleIdentity {
  identity_token: string
  authorization_code?: string
  /** JSON text. */
  full_name: string | null
  email?: string | null
}

/** Proven by a code that was sent to the user's own number or address. */
export interface PasswordChange {
  identity: string
  code: string
  new_password: string
}

/** A preference of the user's; null or missing when it isn't set. */
export interface UserSetting {
  key?: string
  value?: unknown
}

export const sendOtp = post('/otp/send', done, sends<OtpRequest>())
export const signInWithCode = post(
  '/auth/login/otp',
  record<SignInAnswer>('access_token'),
  sends<{ identity: string; code: string }>(),
)
export const signInWithPassword = post(
  '/auth/login/password',
  record<SignInAnswer>('access_token'),
  sends<{ identity: string; password: string }>(),
)
export const signInWithWeChat = post(
  '/auth/login/wechat',
  record<SignInAnswer>('access_token'),
  sends<{ code: string; platform: string }>(),
)
export const signInWithApple = post(
  '/auth/login/apple',
  record<SignInAnswer>('access_token'),
  sends<AppleIdentity>(),
)
export const setPassword = post('/auth/password/set', done, sends<PasswordChange>())
export const changePassword = post('/auth/password/change', done, sends<PasswordChange>())
export const getMe = get('/auth/me', orNone(record<UserProfile>('id')))
export const getUserStats = get('/auth/me/stats', record<UserStats>('portfolioCount'))

/** Wakes the service. */
export const checkHealth = get('/health', done)
/** Switches that the service sets for everybody; `keys` separates their names by commas. */
export const getAppConfig = get('/config/batch', record<Record<string, unknown>>(), asks<{ keys: string }>())

export const getSettings = get('/settings/', record<{ settings: Record<string, unknown> }>('settings'))
export const getSetting = get('/settings/:key', record<UserSetting>())
export const saveSetting = post('/settings/', done, sends<{ key: string; value: unknown }>())
export const saveSettings = post('/settings/batch', done, sends<{ settings: Record<string, unknown> }>())
export const removeSetting = remove('/settings/:key', done)
