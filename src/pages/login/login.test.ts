import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { UserProfile } from '@/api/account'
import { browserHost } from '@/platform/browserHost'
import { hideToast, openLayers } from '@/platform/dialogs'
import { installPhoneHost } from '@/platform/host'
import { observeHttp, setTransport } from '@/platform/http'
import { navigateTo, pressBack, switchTab } from '@/platform/pages'
import { simulatedHost } from '@/platform/simulatedHost'
import { useUserStore } from '@/stores/user'
import { analytics } from '@/utils/analytics'
import { expectConsole } from '../../../tests/expectConsole'
import { startLocalBackend, type LocalBackend } from '../../../tests/localBackend'
import { currentLocation, openPage, press } from '../../../tests/openPage'
import Login from './login.vue'

let backend: LocalBackend
let page: VueWrapper
let calls: string[]
let stopObserving: () => void

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] })
  setActivePinia(createPinia())
  backend = startLocalBackend()
  calls = []
  stopObserving = observeHttp(({ url }) => calls.push(url.replace(/.*\/api\/v1/, '')))
  vi.spyOn(analytics, 'track')
})
afterEach(() => {
  page.unmount()
  hideToast()
  stopObserving()
  backend.end()
  installPhoneHost(browserHost)
  vi.restoreAllMocks()
  vi.useRealTimers()
})

const open = async () => (page = await openPage('pages/login/login', Login))
const type = (name: string, text: string) => page.get(`[name="${name}"]`).setValue(text)
const toast = () => openLayers.toast?.title
const tracked = () => vi.mocked(analytics.track).mock.calls.map(([name, details]) => ({ name, ...details }))
/** Waits for the responses of the in-process backend. */
const settle = async () => {
  for (let round = 0; round < 20; round++) await flushPromises()
}
const callsTo = (path: string) => calls.filter((url) => url.startsWith(path))
const signInCalls = () => callsTo('/auth/login')

async function askForCode(identity: string) {
  await type('username', identity)
  await press('获取验证码')
  await settle()
}

test('signs in a new user by code, after consent, and only once', async () => {
  await open()
  await askForCode('13900000001')
  expect(toast()).toBe('验证码已发送')
  expect(page.text()).toContain('60s')

  await type('code', '123')
  await page.get('form').trigger('submit')
  expect(page.find('[role="dialog"]').exists()).toBe(false)

  await type('code', '123456')
  await page.get('form').trigger('submit')
  await press('不同意')
  expect(signInCalls()).toEqual([])

  await page.get('form').trigger('submit')
  await press('同意并继续')
  expect(signInCalls()).toEqual([])
  await press('我已阅读并同意上述协议')
  await press('同意并继续')
  await settle()
  expect(toast()).toBe('登录成功')
  expect(useUserStore().userInfo?.phone).toBe('13900000001')
  expect(tracked()).toMatchObject([
    { name: 'login', login_type: 'phone', is_new_user: true },
    { name: 'register', register_type: 'phone', has_referral: false },
  ])

  await page.get('form').trigger('submit')
  await vi.advanceTimersByTimeAsync(1400)
  expect([signInCalls().length, currentLocation().path]).toEqual([1, 'pages/login/login'])
  await vi.advanceTimersByTimeAsync(200)
  expect(currentLocation().path).toBe('pages/home/home')
})

test('shows the reason of a refusal once, and allows another attempt', async () => {
  await open()
  await press('我已阅读并同意')
  await press('使用密码登录')
  await type('username', 'nobody@example.com')
  await type('password', 'wrong one')
  await page.get('form').trigger('submit')
  // Checking a password takes long if many tests run.
  await vi.waitFor(() => expect(toast()).toBe('账号或密码错误'), 20_000)
  expect(openLayers.dialogs).toEqual([])
  expect(useUserStore().isLoggedIn).toBe(false)
  expect(tracked()).toMatchObject([
    { name: 'login_fail', login_type: 'email', status: 401, reason: '账号或密码错误' },
  ])
  await page.get('form').trigger('submit')
  await vi.waitFor(() => expect(signInCalls()).toHaveLength(2))
})

test('sends a code only to a valid receiver', async () => {
  await open()
  await askForCode('12345')
  expect([toast(), callsTo('/otp')]).toEqual(['请输入正确的手机号或邮箱', []])
})

test("doesn't navigate if the user has left the page right after signing in", async () => {
  installPhoneHost(simulatedHost('ios'))
  await open()
  await press('我已阅读并同意')
  await press('微信一键登录')
  await settle()
  expect(useUserStore().isLoggedIn).toBe(true)
  await pressBack()
  await switchTab('/pages/my/my')
  await vi.advanceTimersByTimeAsync(2000)
  expect(currentLocation().path).toBe('pages/my/my')
})

test('closes all sign-in pages if a link has opened a second one', async () => {
  expectConsole('[pnlColor]')
  await open()
  await navigateTo('pages/login/login')
  await vi.advanceTimersByTimeAsync(1000)
  useUserStore().setAuth('token', { id: 'ann' } as UserProfile)
  await settle()
  expect(currentLocation().path).toBe('pages/home/home')
})

test("a late response doesn't replace a newer sign-in", async () => {
  await open()
  await press('我已阅读并同意')
  await type('username', '13900000001')
  await type('code', '123456')
  let respondLate = () => {}
  setTransport(
    () =>
      new Promise((resolve) => {
        respondLate = () => resolve(Response.json({ access_token: 'late', user: { id: 'first' } }))
      }),
  )
  await page.get('form').trigger('submit')
  await pressBack()
  useUserStore().setAuth('newer', { id: 'second' })
  respondLate()
  await settle()
  expect([useUserStore().userInfo?.id, useUserStore().token, toast()]).toEqual(['second', 'newer', undefined])
})

test.each([
  ['never answers', () => new Promise<never>(() => {})],
  ['answers late', async () => ({ code: 'simulated-wechat-0001' })],
  ['reports an error late', () => Promise.reject({ errMsg: 'signIn:fail cancel' })],
])('signs in by code while WeChat %s', async (_, answer) => {
  let comeBack = () => {}
  const away = new Promise<void>((resolve) => (comeBack = resolve))
  installPhoneHost({ ...simulatedHost('android'), signInWithWeChat: () => away.then(answer) })
  await open()
  await press('我已阅读并同意')
  await press('微信一键登录')
  await askForCode('13900000001')
  await type('code', '123456')
  await page.get('form').trigger('submit')
  comeBack()
  await settle()
  expect([signInCalls(), toast()]).toEqual([['/auth/login/otp'], '登录成功'])
})

test('offers other ways to sign in if the phone has them', async () => {
  await open()
  expect(page.text()).not.toMatch(/微信|Apple/)
  page.unmount()

  installPhoneHost(simulatedHost('android'))
  await open()
  expect(page.text()).toContain('微信一键登录')
  expect(page.text()).not.toContain('Apple')
  page.unmount()

  installPhoneHost(simulatedHost('ios'))
  await open()
  await press('我已阅读并同意')
  await press('通过 Apple 登录')
  await settle()
  expect(tracked()[0]).toMatchObject({ name: 'login', login_type: 'apple' })
  await vi.advanceTimersByTimeAsync(1600)
  expect(currentLocation().path).toBe('pages/home/home')
})
