import { Hono } from 'hono'
import type { UserStats } from '../../src/records/account'
import {
  findByIdentity,
  findOrCreateUser,
  findUser,
  hashPassword,
  isPassword,
  profile,
  readIdentity,
  saveUser,
  signIn,
  type IdentityKind,
} from '../accounts'
import { fail, readBody, userId, type Context } from '../context'

const day = 86_400_000
const shortestPassword = 6

/** Signing in, and who is signed in. */
export function auth({ store, clock, codes }: Context): Hono {
  const routes = new Hono()

  const currentUser = (id: string) => findUser(store, id) ?? fail(401, '请先登录')

  function enter(kind: IdentityKind, text: string, nickName: string) {
    const { user, isNew } = findOrCreateUser(store, kind, text, {
      nick_name: nickName,
      since: clock.today(),
    })
    return signIn(store, clock, user, isNew)
  }

  routes.post('/otp/send', async (call) => {
    const { receiver, purpose } = await readBody(call)
    codes.send(readIdentity(receiver).text, text(purpose))
    return call.json({ success: true })
  })

  routes.post('/auth/login/otp', async (call) => {
    const body = await readBody(call)
    const { kind, text: identity } = readIdentity(body.identity)
    codes.redeem(identity, 'login', text(body.code), 401)
    const nickName = kind === 'phone' ? `用户${identity.slice(-4)}` : identity.split('@')[0]!
    return call.json(enter(kind, identity, nickName))
  })

  routes.post('/auth/login/password', async (call) => {
    const body = await readBody(call)
    const { kind, text: identity } = readIdentity(body.identity)
    const user = findByIdentity(store, kind, identity)
    const isRight = user?.password && (await isPassword(text(body.password), user.password))
    if (!user || !isRight) fail(401, '账号或密码错误')
    return call.json(signIn(store, clock, user, false))
  })

  // No provider can be asked from here, so only the made-up answers of the simulated phone count.
  routes.post('/auth/login/wechat', async (call) => {
    const { code } = await readBody(call)
    if (!isSimulated(code, 'wechat')) fail(400, '本地服务只支持模拟的微信登录')
    return call.json(enter('open_id', code, '微信用户'))
  })

  // The e-mail address comes from the caller, not from the provider: it must not open an account.
  routes.post('/auth/login/apple', async (call) => {
    const { identity_token: token, full_name: fullName } = await readBody(call)
    if (!isSimulated(token, 'apple')) fail(400, '本地服务只支持模拟的 Apple 登录')
    return call.json(enter('apple_id', token, readFullName(fullName) || 'Apple 用户'))
  })

  for (const path of ['/auth/password/set', '/auth/password/change']) {
    routes.post(path, async (call) => {
      const user = currentUser(userId(call))
      const body = await readBody(call)
      const password = text(body.new_password ?? body.password)
      if (password.length < shortestPassword) fail(422, `密码至少${shortestPassword}位`)
      const { kind, text: identity } = readIdentity(body.identity)
      if (user[kind] !== identity) fail(400, '请使用已绑定的手机号或邮箱')
      codes.redeem(identity, 'bind', text(body.code), 400)
      const hashed = await hashPassword(password)
      saveUser(store, { ...currentUser(user.id), password: hashed })
      return call.json({ success: true })
    })
  }

  routes.get('/auth/me', (call) => call.json(profile(currentUser(userId(call)))))

  routes.get('/auth/me/stats', (call) => {
    const user = currentUser(userId(call))
    const stats: UserStats = {
      portfolioCount: store.count('portfolios', user.id),
      assetCount: store.count('assets', user.id),
      usageDays: Math.max(1, (Date.parse(clock.today()) - Date.parse(user.since)) / day + 1),
    }
    return call.json(stats)
  })

  return routes
}

const text = (value: unknown) => (typeof value === 'string' ? value : '')

const isSimulated = (value: unknown, provider: string): value is string =>
  typeof value === 'string' && new RegExp(`^simulated-${provider}-[\\w-]{1,100}$`).test(value)

/** Family name before given name, from the JSON text that the app sends. */
function readFullName(value: unknown): string {
  try {
    const name = JSON.parse(text(value)) as { familyName?: unknown; givenName?: unknown } | null
    return `${text(name?.familyName)}${text(name?.givenName)}`.slice(0, 50)
  } catch {
    return ''
  }
}
