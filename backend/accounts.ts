import { createHash, randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import type { Notification } from '../src/records/messages'
import type { SignInAnswer, UserProfile } from '../src/records/account'
import { fail, type Clock } from './context'
import type { Store } from './store'

export const samplePhone = '13800138000'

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

/** What a person proves to be theirs: a number, an address, or an identity at a provider. */
export type IdentityKind = 'phone' | 'email' | 'open_id' | 'apple_id'

const derive = promisify<string, string, number, Buffer>(scrypt)
const hashToken = (token: string) => createHash('sha256').update(token).digest('hex')

export const findUser = (store: Store, user: string) => store.get<StoredUser>('users', user, user)

export function saveUser(store: Store, user: StoredUser): void {
  store.put('users', user.id, user.id, user)
}

export function profile({ password, since: _since, ...user }: StoredUser): UserProfile {
  return { ...user, user_id: user.id, has_password: password !== undefined }
}

/** "phone" for a mainland mobile number, "email" for an address; anything else is refused. */
export function readIdentity(value: unknown): { kind: 'phone' | 'email'; text: string } {
  const text = typeof value === 'string' ? value.trim().toLowerCase() : ''
  if (/^1[3-9]\d{9}$/.test(text)) return { kind: 'phone', text }
  if (/^[a-z0-9._%+-]+@[a-z0-9.-]+\.[a-z]{2,}$/.test(text)) return { kind: 'email', text }
  return fail(422, '请输入正确的手机号或邮箱')
}

const identityId = (kind: IdentityKind, text: string) => `${kind}:${text}`

export function findByIdentity(store: Store, kind: IdentityKind, text: string): StoredUser | undefined {
  const found = store.find('identities', identityId(kind, text))
  return found && findUser(store, found.owner)
}

/** What a new user must know of this backend before anything else. */
const welcome: Notification = {
  id: 1,
  type: 'important',
  title: '欢迎使用 Velmora',
  content: '这里的行情、净值和汇率都是示例数据，仅供体验，请勿作为投资依据。',
  action_type: 'none',
}

/** The user with this identity; a new identity makes a new user. */
export function findOrCreateUser(
  store: Store,
  kind: IdentityKind,
  text: string,
  beginnings: { nick_name: string; since: string },
): { user: StoredUser; isNew: boolean } {
  return store.transaction(() => {
    const known = findByIdentity(store, kind, text)
    if (known) return { user: known, isNew: false }
    const nothing = { avatar_url: '', bio: '', phone: '', email: '', open_id: '', apple_id: '', role: 'user' }
    const user = { id: store.newId(), ...nothing, ...beginnings, [kind]: text }
    saveUser(store, user)
    store.put('identities', user.id, identityId(kind, text), {})
    store.put('notifications', user.id, '1', { ...welcome, create_time: beginnings.since })
    return { user, isNew: true }
  })
}

/** Only a hash of the token is kept, so that the data file signs nobody in. */
export function signIn(store: Store, clock: Clock, user: StoredUser, isNew: boolean): SignInAnswer {
  const token = randomBytes(32).toString('base64url')
  store.put('tokens', user.id, hashToken(token), { created_at: clock.now().toISOString() })
  return { access_token: token, user: profile(user), is_new_user: isNew }
}

/** The user whose token stands in an Authorization header. */
export function signedInUser(store: Store, authorization: string | undefined): string | undefined {
  const token = /^Bearer (\S+)$/i.exec(authorization ?? '')?.[1]
  return token && store.find('tokens', hashToken(token))?.owner
}

export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16).toString('hex')
  return `${salt}:${(await derive(password, salt, 64)).toString('hex')}`
}

export async function isPassword(password: string, kept: string): Promise<boolean> {
  const [salt = '', hash = ''] = kept.split(':')
  return timingSafeEqual(await derive(password, salt, 64), Buffer.from(hash, 'hex'))
}
