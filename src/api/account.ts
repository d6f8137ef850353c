import { get, jsonBody, noContent, nullable, post, put, queryParams, record, remove } from './endpoint'

export interface UserProfile {
  id: string
  user_id?: string
  nick_name?: string
  nickName?: string
  avatar_url?: string
  avatarUrl?: string
  bio?: string
  phone?: string
  email?: string
  /** "admin" for operators. */
  role?: string
  has_password?: boolean
  /** The user's id at WeChat. */
  open_id?: string
  apple_id?: string
}

export interface OtpRequest {
  /** A mobile number or an e-mail address. */
  receiver: string
  purpose: 'login' | 'bind' | 'delete_account'
}

export interface SignInResponse {
  access_token: string
  user: UserProfile
  /** Whether this sign-in created the account. */
  is_new_user: boolean
}

export interface UserStats {
  portfolioCount: number
  assetCount: number
  /** Days since the account was created, including the first. */
  usageDays: number
}

export interface AppleIdentity {
  identity_token: string
  authorization_code?: string
  /** The name that Apple returned, as JSON. */
  full_name: string | null
  email?: string | null
}

/** Confirms a password change with the code sent to the user's phone or e-mail address. */
interface PasswordProof {
  identity: string
  code: string
}

export type ProfileChange = Required<Pick<UserProfile, 'nick_name' | 'bio' | 'avatar_url'>>

/**
 * What happens if another account already has the number, address or identity that the user binds: "merge" moves its
 * data into the user's account, "overwrite" deletes it. With "none", the backend responds with 409.
 */
export type MergeStrategy = 'none' | 'merge' | 'overwrite'

interface Binding {
  merge_strategy?: MergeStrategy
}

/** The data that WeChat or Apple returned at sign-in. */
export interface WeChatBinding extends Binding {
  code: string
  platform: string
}
export interface AppleBinding extends Binding {
  user_id: string
  identity_token: string
  authorization_code: string
}

/**
 * What users must enter before deleting their account: their password or, if they have none, a code. "none" if they
 * have no phone number or e-mail address for the code either.
 */
export type DeletionProof = 'password' | 'code' | 'none'

export interface AccountDeletion {
  verification_type: DeletionProof
  identity: string
  /** The telemetry session. */
  session_id?: string
  /** In the order in which they were selected. */
  reasons: string[]
  reason_text?: string
  password?: string
  code?: string
}

/**
 * The progress of signing in on a computer: "pending", "scanned" or "confirmed". Any other value means that the code
 * is invalid.
 */
export interface WebSignIn {
  status?: string
}

/** One of the user's settings. The value is null or missing if it was never set. */
export interface UserSetting {
  key?: string
  value?: unknown
}

export const sendOtp = post('/otp/send', noContent, jsonBody<OtpRequest>())
export const signInWithCode = post(
  '/auth/login/otp',
  record<SignInResponse>('access_token'),
  jsonBody<{ identity: string; code: string }>(),
)
export const signInWithPassword = post(
  '/auth/login/password',
  record<SignInResponse>('access_token'),
  jsonBody<{ identity: string; password: string }>(),
)
export const signInWithWeChat = post(
  '/auth/login/wechat',
  record<SignInResponse>('access_token'),
  jsonBody<{ code: string; platform: string }>(),
)
export const signInWithApple = post(
  '/auth/login/apple',
  record<SignInResponse>('access_token'),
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
export const getUserStats = get('/auth/me/stats', record<UserStats>('portfolioCount', { portfolioCount: 0 }))

/** `scene_id` comes from the QR code on the computer's screen. */
export const scanWebSignIn = post('/auth/qrcode/scan', record<WebSignIn>(), jsonBody<{ scene_id: string }>())
export const confirmWebSignIn = post(
  '/auth/qrcode/confirm',
  record<WebSignIn>(),
  jsonBody<{ scene_id: string }>(),
)

/** The app sends this request at the start, so that the connection is open for the first real request. */
export const checkHealth = get('/health', record<object>())
/** Settings that apply to all users. */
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
