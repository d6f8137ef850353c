import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { enveloped, get, jsonBody, list, noContent, nullable, post, record } from '@/api/endpoint'
import { hideToast, openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { expectConsole } from '../../tests/expectConsole'
import { call } from './call'

interface Fund {
  id: string
  code?: string
  data?: number[]
}
const getFund = get('/funds/:id', record<Fund>('id'))
const getSettings = get('/settings', record<{ mode?: string }>())
const getFunds = get('/funds/', list<Fund>())
const getCharts = get('/charts', list<Fund>('list'))
const getTasks = get('/admin/tasks', enveloped(list<Fund>()))
const getEntry = get('/entry', nullable(record<Fund>('id')))
interface Debts {
  total: number
  items: { name: string; parts: string[] }[]
  due: { date: string } | null
}
const getDebts = get('/debts', record<Debts>('total', { items: [{ parts: [] }], due: null }))
const getPayments = get('/payments', record<Pick<Debts, 'items'>>('items', { items: [] }))
const save = post('/funds/', record<Fund>('id'), jsonBody<{ name: string }, { from?: string }>())
const confirm = post('/confirm', noContent)
const publish = post('/admin/versions', enveloped(noContent))

let response: unknown
let requests: Request[]
beforeEach(() => {
  expectConsole('[Request]', '[toast:error]')
  hideToast()
  requests = []
  setTransport(async (request) => {
    requests.push(request)
    return typeof response === 'string' ? new Response(response) : Response.json(response)
  })
})
afterEach(() => setTransport())

const fund = { id: 'a', code: '110011' }
const sealedIn = (data: unknown) => ({ code: 0, data })
test.each<[string, () => Promise<unknown>, unknown, unknown]>([
  ['a bare record', () => call(getFund, { id: 'a' }), fund, fund],
  ['a record in an envelope', () => call(getFund, { id: 'a' }), sealedIn(fund), fund],
  ['a record in an envelope without a code', () => call(getFund, { id: 'a' }), { data: fund }, fund],
  [
    'a record that has data itself',
    () => call(getFund, { id: 'a' }),
    { id: 'a', data: [1] },
    { id: 'a', data: [1] },
  ],
  ['settings of which none is set', () => call(getSettings), sealedIn({}), {}],
  [
    'a record that omits lists',
    () => call(getDebts),
    { total: 0, items: [{ name: 'a', parts: null }] },
    { total: 0, items: [{ name: 'a', parts: [] }], due: null },
  ],
  [
    'a record that omits a whole list',
    () => call(getDebts),
    { total: 0 },
    { total: 0, items: [], due: null },
  ],
  ['a record that omits the list that marks it', () => call(getPayments), sealedIn({}), { items: [] }],
  ['a list without its record', () => call(getPayments), [fund], { items: [fund] }],
  ['a list that is omitted below its name', () => call(getCharts), {}, []],
  ['nothing in place of an empty list', () => call(getFunds), null, []],
  ['nothing in an envelope in place of an empty list', () => call(getFunds), sealedIn(null), []],
  ['an envelope that omits an empty list', () => call(getFunds), { code: 0, message: 'ok' }, []],
  ['a list', () => call(getFunds), [fund], [fund]],
  ['an empty list in an envelope', () => call(getFunds), sealedIn([]), []],
  ['a list below its name', () => call(getCharts), sealedIn({ list: [fund] }), [fund]],
  ['nothing, where that is an answer', () => call(getEntry), sealedIn(null), null],
  ['nothing in an envelope without a code', () => call(getEntry), { data: null }, null],
  ['a sealed list', () => call(getTasks), sealedIn([fund]), [fund]],
  ['a seal around nothing', () => call(getTasks), { code: 0 }, []],
  [
    'a stored entry that the backend says little of',
    () => call(save, { body: { name: 'x' } }),
    { ok: true },
    { ok: true },
  ],
  ['a write that answers nothing', () => call(confirm), '', undefined],
])('%s is understood', async (_, ask, body, expected) => {
  response = body
  expect(await ask()).toEqual(expected)
  expect(openLayers.toast).toBeUndefined()
})

test.each<[string, () => Promise<unknown>, unknown, string]>([
  [
    'a web page in place of a record',
    () => call(getFund, { id: 'a' }),
    '<html>登录网络</html>',
    '网络不佳，请稍后重试',
  ],
  ['a web page in place of a write', () => call(confirm), '<html>登录网络</html>', '网络不佳，请稍后重试'],
  ['an answer without its member', () => call(getFund, { id: 'a' }), { ok: true }, '请求失败'],
  ['an error without a code in place of a list', () => call(getFunds), { message: '维护中' }, '维护中'],
  ['an error without a code in place of a record', () => call(getPayments), { detail: '维护中' }, '维护中'],
  ['nothing at all in place of a list', () => call(getFunds), '', '请求失败'],
  [
    'a refusal in a good envelope',
    () => call(getFund, { id: 'a' }),
    { code: 40001, message: '已停用' },
    '已停用',
  ],
  [
    'a refusal with data',
    () => call(getPayments),
    { code: 40301, message: '没有权限', data: {} },
    '没有权限',
  ],
  [
    'a refused write',
    () => call(save, { body: { name: 'x' } }),
    { code: 1, message: '重名了', data: null },
    '重名了',
  ],
  ['a list that should be sealed', () => call(getTasks), [fund], '请求失败'],
  ['a seal of another kind', () => call(publish), { code: '0' }, '请求失败'],
  [
    'a refusal where a list may be missing',
    () => call(getPayments),
    { code: 7, message: '请稍候' },
    '请稍候',
  ],
  ['a refusal where none would be an answer', () => call(getEntry), { code: 7, message: '请稍候' }, '请稍候'],
])('%s is a failure, told once', async (_, ask, body, message) => {
  vi.useFakeTimers({ now: Date.now() + (later += 60_000) })
  response = body
  await expect(ask()).rejects.toMatchObject({ _errorNotified: true })
  expect(openLayers.toast?.title).toBe(message)
  vi.useRealTimers()
})
/** Network errors are only shown every few seconds, so each test starts later. */
let later = 0

test("encodes ids so that they can't change the path, and sends other parameters in the query", async () => {
  response = fund
  await call(getFund, { id: '../x?y' })
  await call(save, { from: 'a b', body: { name: 'x' } })
  expect(requests.map(({ url }) => url.replace(/.*\/api\/v1/, ''))).toEqual([
    '/funds/..%2Fx%3Fy',
    '/funds/?from=a%20b',
  ])
  expect(await requests[1]!.json()).toEqual({ name: 'x' })
  for (const id of ['', '.', '..']) await expect(call(getFund, { id })).rejects.toThrow(TypeError)
  expect(requests).toHaveLength(2)
})

test('sends an idempotency key only to a backend that supports it, and then retries writes', async () => {
  vi.useFakeTimers()
  const keys: (string | null)[] = []
  let keeps = false
  let drops = 0
  setTransport(async (request) => {
    keys.push(request.headers.get('Idempotency-Key'))
    if (drops-- > 0) throw new Error('gone')
    return new Response(JSON.stringify(fund), { headers: keeps ? { 'Idempotency-Keys': 'kept' } : {} })
  })
  const write = () =>
    call(save, { body: { name: 'x' } }, { key: 'k1', errorDisplay: 'silent' }).catch(() => 'failed')
  drops = 1
  expect(await write()).toBe('failed')
  keeps = true
  await call(getFund, { id: 'a' })
  drops = 1
  const second = write()
  await vi.runAllTimersAsync()
  expect(await second).toEqual(fund)
  expect(keys).toEqual([null, null, 'k1', 'k1'])
  vi.useRealTimers()
})
