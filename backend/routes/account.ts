import {
  bindApple,
  bindEmail,
  bindPhone,
  bindWeChat,
  changePassword,
  confirmWebSignIn,
  deleteMe,
  getAppConfig,
  getMe,
  getSetting,
  getSettings,
  getUserStats,
  removeSetting,
  saveSetting,
  saveSettings,
  scanWebSignIn,
  sendOtp,
  setPassword,
  signInWithApple,
  signInWithCode,
  signInWithPassword,
  signInWithWeChat,
  updateMe,
  type MergeStrategy,
} from '../../src/api/account'
import { daysBetween } from '../../src/api/days'
import type { Account } from '../accounts/account'
import { bind } from '../accounts/bindings'
import type { Receiver } from '../accounts/signInCodes'
import {
  endOtherSessions,
  findByIdentity,
  hashPassword,
  isKnownPhone,
  isPassword,
  openNewAccount,
  profile,
  readIdentity,
  signIn,
  userOf,
  type IdentityKind,
} from '../accounts/users'
import { serve, serveAfter, serveAnyone, type RequestContext } from '../http/serve'
import { fail } from '../input/apiError'
import { oneOf, readText, type Body } from '../input/body'

const minPasswordLength = 6
/** The maximum size of one user's settings, in characters. */
const maxSettingsSize = 1_000_000

const appConfig: Record<string, unknown> = {
  vision_import_enabled: true,
  contact_wechat: { id: 'velmora-example', name: '示例客服' },
  social_xiaohongshu: { id: 'velmora-example', name: '示例账号' },
}

/** Sign-in, profile and settings. */
export const account = [
  serveAnyone(
    sendOtp,
    () => {},
    ({ body }, context) => context.codes.send(receiverOf(context, body.receiver), text(body.purpose)),
  ),
  serveAnyone(signInWithCode, ({ body }, context) => {
    const { kind, text: identity } = readIdentity(body.identity)
    context.codes.redeem(receiverOf(context, identity), 'login', text(body.code), 401)
    const nickName = kind === 'phone' ? `用户${identity.slice(-4)}` : identity.split('@')[0]!
    return signInOrRegister(context, kind, identity, nickName)
  }),
  serveAnyone(
    signInWithPassword,
    ({ body, prepared: checkedHash }, context) => {
      const { kind, text: identity } = readIdentity(body.identity)
      const existing = findByIdentity(context, kind, identity)
      if (!existing || !checkedHash || checkedHash !== userOf(existing).password) fail(401, '账号或密码错误')
      return signIn(existing, false, context.phone)
    },
    ({ body }, context) => {
      const { kind, text: identity } = readIdentity(body.identity)
      const { guesser } = receiverOf(context, identity)
      return checkPassword(context, guesser, body, findByIdentity(context, kind, identity))
    },
  ),
  // The local backend can't contact WeChat or Apple, so it accepts only the simulated phone's responses.
  serveAnyone(signInWithWeChat, ({ body: { code } }, context) => {
    if (!isSimulated(code, 'wechat')) fail(400, '本地服务只支持模拟的微信登录')
    return signInOrRegister(context, 'open_id', code, '微信用户')
  }),
  // The e-mail address comes from the client, not from Apple, so it must not grant access to an account.
  serveAnyone(signInWithApple, ({ body }, context) => {
    const { identity_token: token, full_name: fullName } = body
    if (!isSimulated(token, 'apple')) fail(400, '本地服务只支持模拟的 Apple 登录')
    return signInOrRegister(context, 'apple_id', token, readFullName(fullName) || 'Apple 用户')
  }),
  serveAfter(setPassword, hashNewPassword, ({ account, body, prepared }, context) =>
    savePassword(account, body, prepared, context),
  ),
  serveAfter(changePassword, hashNewPassword, ({ account, body, prepared }, context) =>
    savePassword(account, body, prepared, context),
  ),
  serve(bindPhone, ({ account, body }, context) => bindByCode(account, 'phone', body, context)),
  serve(bindEmail, ({ account, body }, context) => bindByCode(account, 'email', body, context)),
  serve(bindWeChat, ({ account, body }, context) => {
    if (!isSimulated(body.code, 'wechat')) fail(400, '本地服务只支持模拟的微信登录')
    bind(context, account, 'open_id', body.code, strategyOf(body))
  }),
  serve(bindApple, ({ account, body }, context) => {
    if (!isSimulated(body.identity_token, 'apple')) fail(400, '本地服务只支持模拟的 Apple 登录')
    bind(context, account, 'apple_id', body.identity_token, strategyOf(body))
  }),

  serve(scanWebSignIn, ({ account, body }, { scenes }) => ({
    status: scenes.scan(text(body.scene_id), account.id),
  })),
  serve(confirmWebSignIn, ({ account, body }, { scenes }) => ({
    status: scenes.confirm(text(body.scene_id), account.id),
  })),

  serveAnyone(getAppConfig, ({ keys = '' }) =>
    Object.fromEntries(
      keys.split(',').flatMap((key) => (Object.hasOwn(appConfig, key) ? [[key, appConfig[key]]] : [])),
    ),
  ),
  serve(getMe, ({ account }) => profile(userOf(account))),
  serve(updateMe, ({ account, body }) => {
    const nick_name = readText(body.nick_name, '昵称', 50)
    if (!nick_name.trim()) fail(422, '请输入昵称')
    const bio = readText(body.bio, '简介', 200)
    const avatar_url = readText(body.avatar_url, '头像')
    const user = { ...userOf(account), nick_name, bio, avatar_url }
    account.put('users', user.id, user)
    return profile(user)
  }),
  serveAfter(
    deleteMe,
    async ({ account, body }, context) =>
      userOf(account).password === undefined
        ? undefined
        : checkPassword(context, guesserOf(context, account), body, account),
    ({ account, body, prepared: checkedHash }, context) => {
      proveForDeletion(account, body, checkedHash, context)
      context.store.removeAll(account.id)
    },
  ),
  serve(getUserStats, ({ account }) => ({
    portfolioCount: account.count('portfolios'),
    // Without closed positions, as on the home page.
    assetCount: account.book.holdings().filter((one) => !account.book.valuation(one).cleared).length,
    usageDays: Math.max(1, daysBetween(userOf(account).since, account.today) + 1),
  })),

  serve(getSettings, ({ account }) => ({
    settings: Object.fromEntries(account.list('settings').map(({ key, value }) => [key, value])),
  })),
  serve(getSetting, ({ account, key }) => ({ key, value: account.setting(key) ?? null })),
  serve(saveSetting, ({ account, body: { key, value } }) => save(account, text(key), value)),
  serve(saveSettings, ({ account, body: { settings } }) => {
    if (typeof settings !== 'object' || settings === null || Array.isArray(settings))
      fail(422, '设置内容无效')
    for (const [key, value] of Object.entries(settings)) save(account, key, value)
  }),
  serve(removeSetting, ({ account, key }) => account.remove('settings', key)),
]

const text = (value: unknown) => (typeof value === 'string' ? value : '')

function save(account: Account, key: string, value: unknown): void {
  if (!/^[\w.:-]{1,100}$/.test(key)) fail(422, '设置项名称无效')
  if (value === null || value === undefined || value === '') return account.remove('settings', key)
  account.put('settings', key, { key, value })
  if (JSON.stringify(account.list('settings')).length > maxSettingsSize) fail(422, '设置内容过大，无法保存')
}

function signInOrRegister(context: RequestContext, kind: IdentityKind, identity: string, nick_name: string) {
  const existing = findByIdentity(context, kind, identity)
  if (existing) return signIn(existing, false, context.phone)
  const since = context.clock.today()
  return signIn(openNewAccount(context, kind, identity, { nick_name, since }), true, context.phone)
}

/**
 * Failures are counted per identity, except on phones where the user has signed in before, so that a stranger's
 * guesses can't lock the user out.
 */
function receiverOf(context: RequestContext, value: unknown): Receiver {
  const { kind, text } = readIdentity(value)
  const owner = findByIdentity(context, kind, text)
  const isOwn = owner && isKnownPhone(owner, context.phone)
  return { text, guesser: isOwn ? `${text} ${context.phone}` : text }
}

/**
 * Returns the stored hash if the password is right. Compare it with the current one later, as the user may change the
 * password meanwhile.
 */
async function checkPassword(context: RequestContext, guesser: string, body: Body, account?: Account) {
  const { passwordLimiter } = context
  passwordLimiter.check(guesser)
  const stored = account && userOf(account).password
  const isRight = await isPassword(text(body.password), stored)
  // Again, as many attempts can run at the same time.
  passwordLimiter.check(guesser)
  if (isRight) passwordLimiter.reset(guesser)
  else passwordLimiter.countFailure(guesser)
  return isRight ? stored : undefined
}

async function hashNewPassword({ body }: { body: Body }): Promise<string> {
  const password = text(body.new_password ?? body.password)
  if (password.length < minPasswordLength) fail(422, `密码至少${minPasswordLength}位`)
  return hashPassword(password)
}

function savePassword(account: Account, body: Body, hash: string, context: RequestContext): void {
  const user = userOf(account)
  const { kind, text: identity } = readIdentity(body.identity)
  if (user[kind] !== identity) fail(400, '请使用已绑定的手机号或邮箱')
  const receiver = receiverOf(context, identity)
  context.codes.redeem(receiver, 'bind', text(body.code), 400)
  account.put('users', user.id, { ...user, password: hash })
  for (const guesser of [identity, receiver.guesser]) context.passwordLimiter.reset(guesser)
  signOutElsewhere(account, context)
}

/** Ends all other sessions, as they may have been opened with the old password or a former phone number. */
function signOutElsewhere(account: Account, context: RequestContext): void {
  endOtherSessions(context, account, context.session)
  context.scenes.cancelFor(account.id)
}

const strategyOf = ({ merge_strategy = 'none' }: Body): MergeStrategy =>
  oneOf(merge_strategy, ['none', 'merge', 'overwrite'], '合并方式')

/**
 * Checks the code first, so that only the owner of a number learns whether another account has it. The code stays
 * valid until the user has decided about that account.
 */
function bindByCode(account: Account, kind: 'phone' | 'email', body: Body, context: RequestContext): void {
  const { kind: kindFound, text: identity } = readIdentity(body[kind])
  if (kindFound !== kind) fail(422, kind === 'phone' ? '请输入正确的手机号' : '请输入正确的邮箱地址')
  if (userOf(account)[kind] === identity) return
  const receiver = receiverOf(context, identity)
  context.codes.check(receiver, 'bind', text(body.code), 400)
  bind(context, account, kind, identity, strategyOf(body))
  context.codes.redeem(receiver, 'bind', text(body.code), 400)
  signOutElsewhere(account, context)
}

function guesserOf(context: RequestContext, account: Account): string {
  const { phone, email } = userOf(account)
  return phone || email ? receiverOf(context, phone || email).guesser : account.id
}

/** Which proof is needed depends on the stored account, not on the request. */
function proveForDeletion(
  account: Account,
  body: Body,
  checkedHash: string | undefined,
  context: RequestContext,
): void {
  const { phone, email, password } = userOf(account)
  if (password !== checkedHash) fail(400, '密码错误')
  if (password === undefined && (phone || email))
    context.codes.redeem(receiverOf(context, phone || email), 'delete_account', text(body.code), 400)
}

const isSimulated = (value: unknown, provider: string): value is string =>
  typeof value === 'string' && new RegExp(`^simulated-${provider}-[\\w-]{1,100}$`).test(value)

/** Family name and given name, from the app's JSON text. */
function readFullName(value: unknown): string {
  try {
    const name = JSON.parse(text(value)) as { familyName?: unknown; givenName?: unknown } | null
    return `${text(name?.familyName)}${text(name?.givenName)}`.slice(0, 50)
  } catch {
    return ''
  }
}
