import { get, jsonBody, noContent, nullable, post, put, queryParams, record, remove } from './endpoint'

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
interface PasswordProof {
  identity: string
  code: string
}

export type ProfileChange = Required<Pick<UserProfile, 'nick_name' | 'bio' | 'avatar_url'>>

/**
 * What becomes of the account that has the identity so far: "merge" brings all that it holds into this one, "overwrite"
 * deletes it. Without either such a binding is refused with 409.
 */
export type MergeStrategy = 'none' | 'merge' | 'overwrite'

interface Binding {
  merge_strategy?: MergeStrategy
}

/** What a provider says of who signed in there. */
export interface WeChatBinding extends Binding {
  code: string
  platform: string
}
export interface AppleBinding extends Binding {
  user_id: string
  identity_token: string
  authorization_code: string
}

/** How the user proves to be who they are before their account is deleted; the backend decides what it needs. */
export type DeletionProof = 'password' | 'code' | 'none'

export interface AccountDeletion {
  verification_type: DeletionProof
  identity: string
  /** Of telemetry. */
  session_id?: string
  /** In the order in which they were ticked. */
  reasons: string[]
  reason_text?: string
  password?: string
  code?: string
}

/** How far a sign-in on a computer has come: "pending", "scanned" or "confirmed"; anything else is a void code. */
export interface WebSignIn {
  status?: string
}

/** A preference of the user's; null or missing when it isn't set. */
export interface UserSetting {
  key?: string
  value?: unknown
}

export const sendOtp = post('/otp/send', noContent, jsonBody<OtpRequest>())
export const signInWithCode = post(
  '/auth/login/otp',
  record<SignInAnswer>('access_token'),
  jsonBody<{ identity: string; code: string }>(),
)
export const signInWithPassword = post(
  '/auth/login/password',
  record<SignInAnswer>('access_token'),
  jsonBody<{ identity: string; password: string }>(),
)
export const signInWithWeChat = post(
  '/auth/login/wechat',
  record<SignInAnswer>('access_token'),
  jsonBody<{ code: string; platform: string }>(),
)
export const signInWithApple = post(
  '/auth/login/apple',
  record<SignInAnswer>('access_token'),
  jsonBody<AppleIdentity>(),
)
export const setPassword = post(
  '/auth/password/set',
  noContent,
  jsonBody<PasswordProof & { password: string }>(),
)
export const changePassword = post(
  '/auth/password/change',
  noContent,
  jsonBody<PasswordProof & { new_password: string }>(),
)
export const bindPhone = post(
  '/auth/bind/phone',
  noContent,
  jsonBody<Binding & { phone: string; code: string }>(),
)
export const bindEmail = post(
  '/auth/bind/email',
  noContent,
  jsonBody<Binding & { email: string; code: string }>(),
)
export const bindWeChat = post('/auth/bind/wechat', noContent, jsonBody<WeChatBinding>())
export const bindApple = post('/auth/bind/apple', noContent, jsonBody<AppleBinding>())
export const getMe = get('/auth/me', nullable(record<UserProfile>('id')))
export const updateMe = put('/auth/me', record<UserProfile>('id'), jsonBody<ProfileChange>())
export const deleteMe = post('/auth/me/delete', noContent, jsonBody<AccountDeletion>())
export const getUserStats = get('/auth/me/stats', record<UserStats>('portfolioCount'))

/** By the code on the computer's screen. */
export const scanWebSignIn = post('/auth/qrcode/scan', record<WebSignIn>(), jsonBody<{ scene_id: string }>())
export const confirmWebSignIn = post(
  '/auth/qrcode/confirm',
  record<WebSignIn>(),
  jsonBody<{ scene_id: string }>(),
)

/** Wakes the service. */
export const checkHealth = get('/health', noContent)
/** What the service sets for everybody. */
export const getAppConfig = get(
  '/config/batch',
  record<Record<string, unknown>>(),
  queryParams<{ keys: string[] }>(),
)

export const getSettings = get('/settings/', record<{ settings: Record<string, unknown> }>('settings'))
export const getSetting = get('/settings/:key', record<UserSetting>())
export const saveSetting = post('/settings/', noContent, jsonBody<{ key: string; value: unknown }>())
export const saveSettings = post(
  '/settings/batch',
  noContent,
  jsonBody<{ settings: Record<string, unknown> }>(),
)
export const removeSetting = remove('/settings/:key', noContent)
