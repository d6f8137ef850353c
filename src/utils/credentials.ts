import type { UserProfile } from '@/records/account'
import { storage } from './storage'

/** The access token and the profile of who is signed in; a token alone signs in, a profile alone doesn't. */

export const getToken = (): string => storage.get('auth_token') ?? ''
export const saveToken = (token: string): void => storage.set('auth_token', token)
export const getStoredUser = (): UserProfile | null => storage.get('user_info') ?? null
export const saveStoredUser = (user: UserProfile): void => storage.set('user_info', user)

export function clearStoredAuth(): void {
  storage.remove('auth_token')
  storage.remove('user_info')
}
