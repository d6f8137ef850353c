import { createHash, randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import type { SignInResponse, UserProfile } from '../../src/api/account'
import type { Notification } from '../../src/api/messages'
import { momentOf } from '../books/messages/messages'
import type { Context } from '../context'
import { fail } from '../input/apiError'
import type { StoredUser } from '../schema/account'
import type { Account } from './account'

export const samplePhone = '13800138000'
/** The phone number of the sample account for operators. */
export const operatorPhone = '13900139000'

/** A phone number, an e-mail address, or an identity at WeChat or Apple. */
export type IdentityKind = 'phone' | 'email' | 'open_id' | 'apple_id'

const hashToken = (token: string) => createHash('sha256').update(token).digest('hex')

export const userOf = (account: Account): StoredUser =>
  account.get('users', account.id) ?? fail(401, '请先登录')

export const isOperator = (account: Account) => userOf(account).role === 'admin'

export function requireOperator(account: Account): void {
  if (!isOperator(account)) fail(403, '权限不足')
}

export function profile({ password, since: _since, ...user }: StoredUser): UserProfile {
  return { ...user, user_id: user.id, has_password: password !== undefined }
}

/** "phone" for a Chinese mobile number, "email" for an address. Throws otherwise. */
export function readIdentity(value: unknown): { kind: 'phone' | 'email'; text: string } {
  const text = typeof value === 'string' ? value.trim().toLowerCase() : ''
  if (/^1[3-9]\d{9}$/.test(text)) return { kind: 'phone', text }
  if (/^[a-z0-9._%+-]+@[a-z0-9.-]+\.[a-z]{2,}$/.test(text)) return { kind: 'email', text }
  return fail(422, '请输入正确的手机号或邮箱')
}

export function findByIdentity(context: Context, kind: IdentityKind, text: string): Account | undefined {
  const user = context.store.ownerOf('identities', `${kind}:${text}`)
  return user === undefined ? undefined : context.accountOf(user)
}

/** The first notification of a new user, about the limits of this backend. */
const welcome: Notification = {
  id: 1,
  type: 'important',
  title: '欢迎使用 Velmora',
  content: '这里的行情、净值和汇率都是示例数据，仅供体验，请勿作为投资依据。',
  action_type: 'none',
}

/** Creates an account for an identity that no account has yet. */
export function openNewAccount(
  context: Context,
  kind: IdentityKind,
  text: string,
  beginnings: Pick<StoredUser, 'nick_name' | 'since'> & Partial<StoredUser>,
): Account {
  const nothing = { avatar_url: '', bio: '', phone: '', email: '', open_id: '', apple_id: '', role: 'user' }
  const user: StoredUser = { id: context.store.newId(), ...nothing, ...beginnings, [kind]: text }
  const account = context.accountOf(user.id)
  account.put('users', user.id, user)
  account.put('identities', `${kind}:${text}`, {})
  account.put('notifications', '1', { ...welcome, create_time: momentOf(account, beginnings.since) })
  return account
}

/** Stores only hashes of the token and the phone's id, so that a copy of the data file can't be used to sign in. */
export function signIn(account: Account, isNew: boolean, phone = ''): SignInResponse {
  const user = profile(userOf(account))
  const token = randomBytes(32).toString('base64url')
  const created_at = account.clock.now().toISOString()
  account.put('tokens', hashToken(token), { created_at, ...(phone && { phone: hashToken(phone) }) })
  return { access_token: token, user, is_new_user: isNew }
}

/** The session id of an Authorization header, whether or not the session exists. */
export function readSession(authorization = ''): string {
  const token = /^Bearer (\S+)$/i.exec(authorization)?.[1]
  return token ? hashToken(token) : ''
}

export const signedInUser = ({ store }: Context, session: string) => store.ownerOf('tokens', session)

/** Whether the user has a session on this phone. */
export const isKnownPhone = (account: Account, phone: string) =>
  phone !== '' && account.list('tokens').some((session) => session.phone === hashToken(phone))

export const endOtherSessions = ({ store }: Context, account: Account, session: string) =>
  store.removeOthers('tokens', account.id, session)

/** Takes long on purpose. Other requests are handled meanwhile. */
const derive = promisify<string, string, number, Buffer>(scrypt)

export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16).toString('hex')
  return `${salt}:${(await derive(password, salt, 64)).toString('hex')}`
}

const nobodysPassword = `${'0'.repeat(32)}:${'0'.repeat(128)}`

/** Also calculates a hash if there is no password, so that the response time doesn't reveal who has one. */
export async function isPassword(password: string, storedHash = nobodysPassword): Promise<boolean> {
  const [salt = '', hash = ''] = storedHash.split(':')
  return timingSafeEqual(await derive(password, salt, 64), Buffer.from(hash, 'hex'))
}
