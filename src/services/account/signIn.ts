import type { AppleIdentity } from '@/api/account'
import type { AppleSignIn } from '@/platform/host'

export type LoginType = 'phone' | 'email' | 'wechat' | 'apple'

export const isEmail = (identity: string) => identity.includes('@')

const mobileNumber = /^1[3-9]\d{9}$/
export const isEmailAddress = (text: string) => /^[A-Za-z0-9._%+-]+@[A-Za-z0-9.-]+\.[A-Za-z]{2,}$/.test(text)

/** Whether a code can be sent to this phone number or e-mail address. */
export function isReachable(identity: string): boolean {
  return mobileNumber.test(identity) || isEmailAddress(identity)
}

export const appleIdentity = (apple: AppleSignIn): AppleIdentity => ({
  identity_token: apple.identityToken,
  authorization_code: apple.authorizationCode,
  full_name: apple.fullName ? JSON.stringify(apple.fullName) : null,
  email: apple.email,
})

/** The fields of an error that the sign-in pages read. */
interface Failure {
  statusCode?: number
  data?: { detail?: unknown; message?: unknown; error?: { show_to_user?: boolean } }
  errMsg?: string
  message?: string
  _errorNotified?: boolean
}

const textOf = (value: unknown) => (typeof value === 'string' ? value.trim() : '')

/** A short reason why the sign-in failed, for telemetry. */
export function failureReason(failure: unknown): string {
  const { data, errMsg, message } = Object(failure) as Failure
  const reason = [data?.detail, data?.message, errMsg, message].map(textOf).find(Boolean)
  return (reason ?? 'unknown').slice(0, 60)
}

/**
 * The message that the page must show for a failed request; "" if `request` has already shown one, which it never
 * does for a 401.
 */
export function messageOfFailure(failure: unknown, fallback: string): string {
  const { statusCode, data, message, _errorNotified } = Object(failure) as Failure
  if (statusCode === undefined) return _errorNotified ? '' : textOf(message) || fallback
  if (data?.error?.show_to_user === false) return fallback
  return statusCode === 401 ? textOf(data?.detail) || textOf(data?.message) || fallback : ''
}
