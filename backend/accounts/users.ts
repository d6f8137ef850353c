import { createHash, randomBytes, scryptSync, timingSafeEqual } from 'node:crypto'
import type { SignInAnswer, UserProfile } from '../../src/api/account'
import type { Notification } from '../../src/api/messages'
import { momentOf } from '../books/messages/messages'
import type { Context } from '../context'
import { fail } from '../input/apiError'
import type { StoredUser } from '../schema/account'
import type { Account } from './account'

export const samplePhone = '13800138000'
/** Of the sample account that runs the service. */
export const operatorPhone = '13900139000'

/** What a person proves to be theirs: a number, an address, or an identity at a provider. */
export type IdentityKind = 'phone' | 'email' | 'open_id' | 'apple_id'

const hashToken = (token: string) => createHash('sha256').update(token).digest('hex')

export const userOf = (account: Account): StoredUser =>
  account.get('users', account.id) ?? fail(401, '请先登录')

/** Whether this user runs the service. */
export const isOperator = (account: Account) => userOf(account).role === 'admin'

/** Ends the call of anybody else. */
export function requireOperator(account: Account): void {
  if (!isOperator(account)) fail(403, '权限不足')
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

export function findByIdentity(context: Context, kind: IdentityKind, text: string): Account | undefined {
  const user = context.store.ownerOf('identities', `${kind}:${text}`)
  return user === undefined ? undefined : context.accountOf(user)
}

/** What a new user must know of this backend before anything else. */
const welcome: Notification = {
  id: 1,
  type: 'important',
  title: '欢迎使用 Velmora',
  content: '这里的行情、净值和汇率都是示例数据，仅供体验，请勿作为投资依据。',
  action_type: 'none',
}

/** Opens an account for an identity that nobody has yet. */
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

/** Only hashes of the token and the phone's id are kept, so that the data file signs nobody in. */
export function signIn(account: Account, isNew: boolean, phone = ''): SignInAnswer {
  const user = profile(userOf(account))
  const token = randomBytes(32).toString('base64url')
  const created_at = account.clock.now().toISOString()
  account.put('tokens', hashToken(token), { created_at, ...(phone && { phone: hashToken(phone) }) })
  return { access_token: token, user, is_new_user: isNew }
}

/** The session whose token stands in an Authorization header, known or not. */
export function readSession(authorization = ''): string {
  const token = /^Bearer (\S+)$/i.exec(authorization)?.[1]
  return token ? hashToken(token) : ''
}

export const signedInUser = ({ store }: Context, session: string) => store.ownerOf('tokens', session)

/** Whether this user has signed in on a phone before, and nobody has ended that since. */
export const isKnownPhone = (account: Account, phone: string) =>
  phone !== '' && account.list('tokens').some((session) => session.phone === hashToken(phone))

/** Signs the user out everywhere else. */
export const endOtherSessions = ({ store }: Context, account: Account, session: string) =>
  store.removeOthers('tokens', account.id, session)

export function hashPassword(password: string): string {
  const salt = randomBytes(16).toString('hex')
  return `${salt}:${scryptSync(password, salt, 64).toString('hex')}`
}

const nobodysPassword = `${'0'.repeat(32)}:${'0'.repeat(128)}`

/** Takes as long without a kept password, so that the time doesn't tell who has one. */
export function isPassword(password: string, kept = nobodysPassword): boolean {
  const [salt = '', hash = ''] = kept.split(':')
  return timingSafeEqual(scryptSync(password, salt, 64), Buffer.from(hash, 'hex'))
}
