import type { AppleIdentity } from '@/api/account'
import type { AppleSignIn } from '@/platform/host'

export type LoginType = 'phone' | 'email' | 'wechat' | 'apple'

export const isEmail = (identity: string) => identity.includes('@')

const mobileNumber = /^1[3-9]\d{9}$/
export const isEmailAddress = (text: string) => /^[A-Za-z0-9._%+-]+@[A-Za-z0-9.-]+\.[A-Za-z]{2,}$/.test(text)

/** Whether a code can be sent to it. */
export function isReachable(identity: string): boolean {
  return mobileNumber.test(identity) || isEmailAddress(identity)
}

export const appleIdentity = (apple: AppleSignIn): AppleIdentity => ({
  identity_token: apple.identityToken,
  authorization_code: apple.authorizationCode,
  full_name: apple.fullName ? JSON.stringify(apple.fullName) : null,
  email: apple.email,
})

/** What a failed call rejects with, as far as these pages read it. */
interface Failure {
  statusCode?: number
  data?: { detail?: unknown; message?: unknown; error?: { show_to_user?: boolean } }
  errMsg?: string
  message?: string
  _errorNotified?: boolean
}

const textOf = (value: unknown) => (typeof value === 'string' ? value.trim() : '')

/** For telemetry: why a sign-in failed, in a few words. */
export function failureReason(failure: unknown): string {
  const { data, errMsg, message } = Object(failure) as Failure
  const reason = [data?.detail, data?.message, errMsg, message].map(textOf).find(Boolean)
  return (reason ?? 'unknown').slice(0, 60)
}

/**
 * What the page still has to say of a failed call; "" when the request function has told the user.
 * A refusal that it hands back in silence (401) carries the server's reason.
 */
export function untoldFailure(failure: unknown, fallback: string): string {
  const { statusCode, data, message, _errorNotified } = Object(failure) as Failure
  if (statusCode === undefined) return _errorNotified ? '' : textOf(message) || fallback
  if (data?.error?.show_to_user === false) return fallback
  return statusCode === 401 ? textOf(data?.detail) || textOf(data?.message) || fallback : ''
}
