import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { watch } from 'vue'
import { hideToast, openLayers } from '@/platform/dialogs'
import { onEvent } from '@/platform/events'
import { installPhoneHost, phoneHost } from '@/platform/host'
import { setTransport } from '@/platform/http'
import { expectConsole } from '../../tests/expectConsole'
import { saveToken } from './credentials'
import { invalidatesAnalysisData, readAnalysisDirtyAt } from './dataInvalidation'
import { beginSession, connectSession, request, type RequestOptions } from './request'

let calls: Request[] = []
const responses = (...statuses: (number | 'timeout' | 'refused')[]) =>
  setTransport(async (call) => {
    calls.push(call)
    const status = statuses[Math.min(calls.length, statuses.length) - 1]!
    if (typeof status === 'string') throw new Error(status)
    return Response.json(body, { status })
  })
let body: unknown

/** Advances the clock past all retries and returns the result. */
async function resultAfterRetries(options: RequestOptions) {
  const call = request(options).then(
    (value) => ({ value }),
    (failure) => ({ failure }),
  )
  await vi.runAllTimersAsync()
  return call as Promise<{ value?: unknown; failure?: { statusCode?: number; _errorNotified?: boolean } }>
}

/** All messages that were shown, including closed ones. */
let messages: string[] = []
watch(
  () => openLayers.dialogs[0]?.title ?? openLayers.toast?.title,
  (title) => title && messages.push(title),
  { flush: 'sync' },
)

beforeEach(() => {
  vi.useFakeTimers({ now: Date.now() + (elapsed += 60_000) })
  expectConsole('[Request]', '[client-error]', '[toast:error]')
  calls = []
  messages = []
  body = { ok: true }
})
/** Network errors are only shown every few seconds, so each test starts later. */
let elapsed = 0

afterEach(() => {
  hideToast()
  openLayers.dialogs.forEach((dialog) => dialog.close({ confirm: true, content: '' }))
  setTransport()
  vi.useRealTimers()
})

const post = { url: '/transactions/', method: 'POST' }
test.each<[string, RequestOptions, Parameters<typeof responses>, number]>([
  ['a read without an answer', { url: '/a' }, ['refused'], 4],
  ['a read while the service restarts', { url: '/a' }, [503, 502, 200], 3],
  ['a read that the service failed', { url: '/a' }, [500], 1],
  ['a write', post, ['refused'], 1],
  ['a write that may be repeated', { ...post, idempotent: true }, [504], 4],
  ['a read that wants no second try', { url: '/a', retryCount: 0 }, ['refused'], 1],
])('%s is tried as often as is safe', async (_, options, statuses, attempts) => {
  responses(...statuses)
  await resultAfterRetries({ ...options, hideErrorToast: true })
  expect(calls).toHaveLength(attempts)
})

test("without a connection, all attempts together take no longer than the user's timeout", async () => {
  setTransport(
    (call) =>
      new Promise((_, reject) => call.signal.addEventListener('abort', () => reject(new Error('aborted')))),
  )
  const begun = Date.now()
  await resultAfterRetries({ url: '/a', timeout: 20_000, errorDisplay: 'silent' })
  expect(Date.now() - begun).toBeLessThanOrEqual(20_000)
})

test.each<[string, RequestOptions, 'timeout' | 'refused', string | undefined]>([
  ['no network', { url: '/a' }, 'refused', '网络不佳，请稍后重试'],
  ['a slow network', { url: '/a' }, 'timeout', '网络有点慢，请稍后重试'],
  ['a write that may be stored', post, 'timeout', '请求超时'],
  ['a slow change', { url: '/a', method: 'PUT' }, 'timeout', '网络有点慢，请稍后重试'],
  ['a silent call', { url: '/a', errorDisplay: 'silent' }, 'refused', undefined],
  [
    'an explicit toast',
    { url: '/a', errorDisplay: 'toast', hideErrorToast: true },
    'refused',
    '网络不佳，请稍后重试',
  ],
  ['an explicit dialog', { url: '/a', errorDisplay: 'modal' }, 'refused', '网络连接失败'],
])('%s says the right thing, once', async (_, options, outcome, message) => {
  responses(outcome)
  const [first, second] = await Promise.all([resultAfterRetries(options), resultAfterRetries(options)])
  expect(messages).toEqual(message ? [message] : [])
  const told = [first, second].map(({ failure }) => failure?._errorNotified ?? false)
  expect(told).toEqual([message !== undefined, false])
})

test.each<[string, unknown, number, string | undefined]>([
  ['a reason', { detail: ' 名称已存在 ' }, 400, '名称已存在'],
  ['several reasons', { detail: [{ msg: '缺少金额' }, '日期有误'] }, 422, '缺少金额；日期有误'],
  ['no words', '<html>', 500, '请求失败'],
  ['no right', {}, 403, '权限不足'],
  ['a coded error', { error: { code: 'E123', title: '暂停服务' } }, 500, '暂停服务'],
  ['an internal error', { error: { code: 'E123', show_to_user: false }, detail: 'stack' }, 500, undefined],
  ['nothing but empty members', { detail: null, message: null }, 500, '请求失败'],
  ['reasons within a reason', { detail: { detail: [{ msg: '缺少金额' }] } }, 422, '缺少金额'],
])('response', async (_, answer, status, message) => {
  responses(status)
  body = answer
  const { failure } = await resultAfterRetries({ url: '/a' })
  expect(failure).toMatchObject({ statusCode: status, data: answer })
  expect(messages).toEqual(message ? [message] : [])
})

test('an expired session signs out once; ignores late responses of an earlier session', async () => {
  let isLoggedIn = true
  const signOut = vi.fn(() => {
    isLoggedIn = false
    beginSession()
  })
  connectSession({ isLoggedIn: () => isLoggedIn, signOut })
  const expired: boolean[] = []
  const stop = onEvent('auth:expired', ({ wasLoggedIn }) => expired.push(wasLoggedIn))
  responses(401)
  const outcomes = await Promise.all([
    resultAfterRetries({ url: '/a' }),
    resultAfterRetries({ url: '/b' }),
    resultAfterRetries({ url: '/c' }),
  ])
  expect(signOut).toHaveBeenCalledTimes(1)
  expect(expired).toEqual([true])
  expect(outcomes.every(({ failure }) => failure)).toBe(true)
  expect(messages).toEqual([])

  isLoggedIn = true
  await resultAfterRetries({ url: '/auth/login/otp', method: 'POST', skipAuthHandler: true })
  expect(isLoggedIn).toBe(true)

  saveToken('of the former user')
  responses(200)
  const late = resultAfterRetries({ url: '/settings/' })
  beginSession()
  expect((await late).failure).toMatchObject({ _errorNotified: true })
  stop()
})

test("a sign-in request survives the end of the previous session, and a late refusal doesn't undo it", async () => {
  const signOut = vi.fn()
  connectSession({ isLoggedIn: () => true, signOut })
  responses(200, 401)
  const signIn = resultAfterRetries({ url: '/auth/login/otp', method: 'POST', skipAuthHandler: true })
  const askedBefore = resultAfterRetries({ url: '/notifications/' })
  beginSession()
  expect((await signIn).value).toEqual({ ok: true })
  expect((await askedBefore).failure).toMatchObject({ statusCode: 401 })
  expect(signOut).not.toHaveBeenCalled()
})

test('sends parameters and headers', async () => {
  const host = phoneHost()
  installPhoneHost({ ...host, systemInfo: () => ({ ...host.systemInfo(), model: '小米 9X' }) })
  onTestFinished(() => installPhoneHost(host))
  responses(200)
  await resultAfterRetries({
    url: 'assets?a=1',
    params: { b: null, c: '', d: 0, e: '中&' },
    header: { 'X-Client-Caps': 'x', A: 'b' },
  })
  expect(new URL(calls[0]!.url).search).toBe('?a=1&c=&d=0&e=%E4%B8%AD%26')
  expect(calls[0]!.headers.get('X-Client-Caps')).toBe('gold')
  expect(calls[0]!.headers.get('X-Install-Id')).toMatch(/^[0-9a-f]{32}$/)
  expect(calls[0]!.headers.get('X-Device-Model')).toBe('%E5%B0%8F%E7%B1%B3 9X')
})

test.each([
  ['POST', '/transactions/', true],
  ['delete', 'https://a.example/api/v1/assets/1?x=/', true],
  ['POST', '/analysis/charts/', true],
  ['POST', '/analysis/charts/preview', false],
  ['POST', '/analysis/preview', false],
  ['POST', '/feedback/', false],
  ['GET', '/transactions/', false],
])('whether %s %s changes the figures of the analysis: %s', async (method, url, changes) => {
  expect(invalidatesAnalysisData(method, url)).toBe(changes)
  responses(200)
  await resultAfterRetries({ method, url })
  expect(readAnalysisDirtyAt() > 0).toBe(changes)
})
