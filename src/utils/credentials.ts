import type { UserProfile } from '@/api/account'
import { resolveUserId, storage } from './storage'

/** The access token and the user's profile. A token alone is enough to be signed in; a profile alone isn't. */

export function getToken(): string {
  const token: unknown = storage.get('auth_token')
  return typeof token === 'string' ? token : ''
}
export const saveToken = (token: string): void => storage.set('auth_token', token)
export function getStoredUser(): UserProfile | null {
  const user: unknown = getToken() ? storage.get('user_info') : null
  return typeof user === 'object' && !Array.isArray(user) ? (user as UserProfile | null) : null
}
export const getStoredUserId = (): string => resolveUserId(getStoredUser())
export const saveStoredUser = (user: UserProfile): void => storage.set('user_info', user)

export function clearStoredAuth(): void {
  storage.remove('auth_token')
  storage.remove('user_info')
}
