import Database from 'better-sqlite3'
import { spawn } from 'node:child_process'
import {
  copyFileSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { expectConsole } from '../tests/expectConsole'
import { operatorPhone } from './accounts/users'
import { createBackend, type Backend } from './app'
import { openStore } from './storage/store'

const phone = '13900000001'
let folder: string
let file: string
let backend: Backend
let lines: string[]

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-02T04:00:00Z') })
  folder = mkdtempSync(join(tmpdir(), 'velmora-app-'))
  file = join(folder, 'app.db')
  lines = []
  backend = createBackend({ file, isTest: true, log: (line) => lines.push(line) })
})
afterEach(() => {
  backend.close()
  rmSync(folder, { recursive: true })
  vi.useRealTimers()
})

interface Answer {
  status: number
  body: Record<string, unknown>
}

async function ask(method: string, path: string, data?: unknown, token?: string): Promise<Answer> {
  const headers = new Headers(token ? { Authorization: `Bearer ${token}` } : {})
  const body = data === undefined ? undefined : typeof data === 'string' ? data : JSON.stringify(data)
  const url = `http://127.0.0.1/api/v1${path}`
  const response = await backend.fetch(new Request(url, { method, headers, body }))
  const text = await response.text()
  return { status: response.status, body: text ? JSON.parse(text) : {} }
}

const lastCode = () => /: (\d{6})/.exec(lines.at(-1) ?? '')![1]!
const otherCode = (code: string) => (code === '000000' ? '000001' : '000000')

async function newCode(receiver: string, purpose = 'login'): Promise<string> {
  expect(await ask('POST', '/otp/send', { receiver, purpose })).toMatchObject({ status: 200 })
  return lastCode()
}

async function signIn(identity: string): Promise<string> {
  const response = await ask('POST', '/auth/login/otp', { identity, code: await newCode(identity) })
  return String(response.body.access_token)
}

test('a code works once, expires after five attempts or five minutes, and can be requested once per minute', async () => {
  const enter = (code: string) => ask('POST', '/auth/login/otp', { identity: phone, code })
  const code = await newCode(phone)
  expect(await ask('POST', '/otp/send', { receiver: phone, purpose: 'login' })).toMatchObject({ status: 429 })
  expect(await enter(otherCode(code))).toEqual({ status: 401, body: { detail: '验证码错误' } })

  const first = await enter(code)
  expect(first).toMatchObject({ status: 200, body: { is_new_user: true, user: { phone } } })
  expect((await enter(code)).status).toBe(401)

  vi.setSystemTime('2026-03-02T04:01:00Z')
  const tried = await newCode(phone)
  for (let attempt = 0; attempt < 5; attempt++) await enter(otherCode(tried))
  expect(await enter(tried)).toMatchObject({
    status: 401,
    body: { detail: '验证码错误次数过多，请重新获取' },
  })

  vi.setSystemTime('2026-03-02T04:02:00Z')
  const late = await newCode(phone)
  vi.setSystemTime('2026-03-02T04:07:00Z')
  expect(await enter(late)).toMatchObject({ status: 401, body: { detail: '验证码已失效，请重新获取' } })

  const again = await enter(await newCode(phone))
  expect(again.body).toMatchObject({ is_new_user: false, user: first.body.user })
})

test('a password is set with a code and signs in; neither it nor a token is readable in the database', async () => {
  const token = await signIn(phone)
  const enter = (identity: string, password: string) =>
    ask('POST', '/auth/login/password', { identity, password })
  expect((await enter(phone, '')).status).toBe(401)

  const body = { identity: phone, password: 'correct horse', code: await newCode(phone, 'bind') }
  expect(
    (await ask('POST', '/auth/password/set', { ...body, code: otherCode(body.code) }, token)).status,
  ).toBe(400)
  expect((await ask('POST', '/auth/password/set', body, token)).status).toBe(200)

  expect((await enter(phone, 'correct horse')).body).toMatchObject({ user: { has_password: true } })
  expect(await enter(phone, 'wrong horse')).toEqual({ status: 401, body: { detail: '账号或密码错误' } })
  expect((await enter('13900000009', 'correct horse')).status).toBe(401)

  const kept = readdirSync(folder).map((name) => readFileSync(join(folder, name), 'latin1'))
  expect(kept.join('')).toContain(phone)
  expect(kept.join('')).not.toContain('correct horse')
  expect(kept.join('')).not.toContain(token)
})

test('only the simulated phone signs in through a provider, whose email address opens no account', async () => {
  const apple = { identity_token: 'simulated-apple-identity-1', email: 'someone@example.com' }
  const fullName = JSON.stringify({ familyName: '林', givenName: '小满' })
  const first = await ask('POST', '/auth/login/apple', { ...apple, full_name: fullName })
  expect(first.body).toMatchObject({ is_new_user: true, user: { nick_name: '林小满', email: '' } })
  const second = await ask('POST', '/auth/login/apple', { ...apple, full_name: null })
  expect(second.body).toMatchObject({ is_new_user: false, user: first.body.user })
  expect((await ask('POST', '/auth/login/wechat', { code: 'simulated-wechat-1' })).status).toBe(200)
  expect((await ask('POST', '/auth/login/wechat', { code: '081abc' })).status).toBe(400)
})

test('each user has their own settings, which keep their type until they are cleared', async () => {
  const ann = await signIn(phone)
  const ben = await signIn('ben@example.com')
  const settings = { hidden: false, goal: 0, order: ['a', 'b'], currency: 'USD' }
  await ask('POST', '/settings/batch', { settings }, ann)
  await ask('POST', '/settings/', { key: 'currency', value: '' }, ann)
  expect((await ask('GET', '/settings/', undefined, ann)).body).toEqual({
    settings: { hidden: false, goal: 0, order: ['a', 'b'] },
  })
  expect((await ask('GET', '/settings/hidden', undefined, ann)).body.value).toBe(false)
  expect((await ask('GET', '/settings/hidden', undefined, ben)).body.value).toBeNull()
})

test('refused requests return a reason in the common format and change nothing', async () => {
  const ann = await signIn(phone)
  const ben = await signIn('ben@example.com')
  const { id } = (await ask('GET', '/auth/me', undefined, ann)).body as { id: string }
  backend.close()
  const store = openStore(file)
  store.put('notifications', id, '7', { id: 7, type: 'urgent', title: 'Hello', content: '' })
  store.close()
  backend = createBackend({ file, isTest: true, log: (line) => lines.push(line) })

  const cases: [string, string, unknown, string | undefined, number][] = [
    ['GET', '/auth/me', undefined, undefined, 401],
    ['GET', '/settings/', undefined, 'made-up', 401],
    ['GET', '/settings', undefined, ann, 404],
    ['GET', '/nowhere/', undefined, ann, 404],
    ['POST', '/notifications/7/read', undefined, ben, 404],
    ['POST', '/settings/', '{"key": "a", "val', ann, 422],
    ['POST', '/settings/batch', { settings: { good: 1, 'not a key': 2 } }, ann, 422],
    ['POST', '/settings/', { key: 'note', value: 'x'.repeat(1_000_001) }, ann, 422],
    ['POST', '/otp/send', { receiver: '12345', purpose: 'login' }, undefined, 422],
    ['POST', '/feedback/', { type: 'bug', content: 'x', images: ['feedback/other.png'] }, ann, 422],
  ]
  for (const [method, path, data, token, status] of cases) {
    const response = await ask(method, path, data, token)
    expect([path, response.status, typeof response.body.detail]).toEqual([path, status, 'string'])
  }
  expect((await ask('GET', '/settings/', undefined, ann)).body).toEqual({ settings: {} })

  const unread = async () => {
    const { body } = await ask('GET', '/notifications/important-unread', undefined, ann)
    return (body.data as { messages: { id: number }[] }).messages.map(({ id }) => id)
  }
  expect(await unread()).toEqual([1, 7])
  expect((await ask('POST', '/notifications/7/dismiss-popup', undefined, ann)).status).toBe(200)
  expect((await ask('POST', '/notifications/1/read', undefined, ann)).status).toBe(200)
  expect(await unread()).toEqual([])
  const count = await ask('GET', '/notifications/unread-count', undefined, ann)
  expect(count.body.data).toEqual({ total_unread: 1, important_unread: 1 })
})

test("a request in flight when the backend stops changes nothing and isn't reported as an error", async () => {
  const token = await signIn(phone)
  const told = { nick_name: '晚到' }
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {})
  let sendRest = () => {}
  const body = new ReadableStream({
    async start(stream) {
      await new Promise<void>((resolve) => (sendRest = resolve))
      stream.enqueue(new TextEncoder().encode(JSON.stringify(told)))
      stream.close()
    },
  })
  const headers = { Authorization: `Bearer ${token}` }
  const url = 'http://127.0.0.1/api/v1/auth/me'
  const late = backend.fetch(
    new Request(url, { method: 'PUT', headers, body, duplex: 'half' } as RequestInit),
  )
  backend.close()
  sendRest()
  expect([(await late).status, errors.mock.calls]).toEqual([503, []])
  vi.restoreAllMocks()
  backend = createBackend({ file, isTest: true, log: (line) => lines.push(line) })
  expect((await ask('GET', '/auth/me', undefined, token)).body).not.toMatchObject(told)
})

test('a picture can be uploaded once to its URL, and then belongs to a feedback', async () => {
  const token = await signIn(phone)
  const ticket = await ask('POST', '/feedback/cos-upload-token?file_ext=png', undefined, token)
  const { key, upload_url, form_data } = ticket.body.data as Record<string, string>
  const upload = () => {
    const body = new FormData()
    for (const [name, value] of Object.entries(form_data!)) body.append(name, value)
    body.append('file', new Blob(['picture']), 'a.png')
    return backend.fetch(new Request(upload_url!, { method: 'POST', body }))
  }
  const send = () => ask('POST', '/feedback/', { type: 'bug', content: 'x', images: [key] }, token)
  expect((await send()).status).toBe(422)
  expect([(await upload()).status, (await upload()).status]).toEqual([204, 403])
  expect((await send()).status).toBe(200)
})

test("browsers don't cache responses, neither data nor pictures", async () => {
  const token = await signIn(phone)
  const { body } = await ask('POST', '/feedback/cos-upload-token?file_ext=png', undefined, token)
  const { key } = body.data as { key: string }
  const form = new FormData()
  form.append('key', key)
  form.append('file', new Blob(['picture']), 'a.png')
  const url = 'http://127.0.0.1/api/v1'
  await backend.fetch(new Request(`${url}/uploads`, { method: 'POST', body: form }))
  const headers = { Authorization: `Bearer ${token}` }
  for (const path of ['/portfolios/', `/uploads/${key}`]) {
    const response = await backend.fetch(new Request(url + path, { headers }))
    expect([path, response.status, response.headers.get('Cache-Control')]).toEqual([path, 200, 'no-store'])
  }
})

test('compresses responses to other machines', async () => {
  const token = await signIn(phone)
  const read = async (more: Record<string, string>) => {
    const headers = { Authorization: `Bearer ${token}`, 'Accept-Encoding': 'gzip', ...more }
    const response = await backend.fetch(new Request('http://127.0.0.1/api/v1/chart-templates/', { headers }))
    return [response.headers.get('Content-Encoding'), (await response.arrayBuffer()).byteLength] as const
  }
  const [here, whole] = await read({})
  const [there, small] = await read({ 'X-Forwarded-For': '192.0.2.7' })
  expect([here, there]).toEqual([null, 'gzip'])
  expect(small).toBeLessThan(whole / 2)
})

test('prints no error for an upload that the client cancels', async () => {
  const print = vi.spyOn(console, 'error').mockImplementation(() => {})
  const abort = new AbortController()
  const body = new ReadableStream({
    pull(controller) {
      abort.abort()
      controller.error(new Error('aborted'))
    },
  })
  const url = 'http://127.0.0.1/api/v1/auth/login/otp'
  const init = { method: 'POST', body, signal: abort.signal, duplex: 'half' }
  const { status } = await backend.fetch(new Request(url, init as RequestInit))
  expect([status, print.mock.calls]).toEqual([400, []])
  print.mockRestore()
})

test('refuses a body that is larger than any accepted file without reading it', async () => {
  const headers = { 'Content-Length': String(300_000_000) }
  const upload = new Request('http://127.0.0.1/api/v1/uploads', { method: 'POST', headers, body: 'begun' })
  expect((await backend.fetch(upload)).status).toBe(413)
  expect(upload.bodyUsed).toBe(false)
})

test('simulates slow, failing and aborted requests for chosen paths until the rules are removed', async () => {
  const setRules = (rules: string) => ask('POST', '/local/bad-days', { rules })
  await setRules('fail 503 /versions/, drop /daily-quote/')
  expect((await ask('GET', '/versions/check?build=1')).status).toBe(503)
  await expect(ask('GET', '/daily-quote/entry')).rejects.toThrow()
  expect((await setRules('explode')).status).toBe(422)
  expect((await ask('GET', '/versions/check?build=1')).status).toBe(503)
  await setRules('')
  expect((await ask('GET', '/versions/check?build=1')).body).toMatchObject({ has_update: true })
  expect((await ask('GET', '/daily-quote/entry')).body).toEqual({ visible: true })
})

test('serves the app for every path without a file, and only lets hashed files be cached for good', async () => {
  mkdirSync(join(folder, 'dist/assets'), { recursive: true })
  writeFileSync(join(folder, 'dist/index.html'), '<p>app</p>')
  writeFileSync(join(folder, 'dist/assets/main-1a2b.js'), 'run()')
  mkdirSync(join(folder, 'dist/legal'))
  writeFileSync(join(folder, 'dist/legal/document.css'), 'body {}')
  const serving = createBackend({ file: ':memory:', appFolder: join(folder, 'dist') })
  const cachingOf = async (path: string) => {
    const response = await serving.fetch(new Request(`http://127.0.0.1${path}`))
    const kept = response.headers.get('Cache-Control')?.includes('immutable') ?? false
    return [response.status, await response.text(), kept]
  }
  expect(await cachingOf('/')).toEqual([200, '<p>app</p>', false])
  expect(await cachingOf('/pages/home')).toEqual([200, '<p>app</p>', false])
  expect(await cachingOf('/assets/main-1a2b.js')).toEqual([200, 'run()', true])
  // The legal documents are shown in a sandboxed frame, which sends `Origin: null`.
  const outOfSandbox = new Request('http://127.0.0.1/legal/document.css', { headers: { Origin: 'null' } })
  expect(await (await serving.fetch(outOfSandbox)).text()).toBe('body {}')
  for (const path of ['/assets/gone-1a2b.js', '/..%2fapp.db', '/%2e%2e/app.db', '/api/nowhere']) {
    expect([path, (await cachingOf(path))[0]]).toEqual([path, 404])
  }
  serving.close()
})

/** Sends a write with an idempotency key. The third part of the result says whether the backend supports keys. */
async function write(method: string, path: string, key: string, body: object, token: string) {
  const headers = { Authorization: `Bearer ${token}`, 'Idempotency-Key': key }
  const url = `http://127.0.0.1/api/v1${path}`
  const response = await backend.fetch(new Request(url, { method, headers, body: JSON.stringify(body) }))
  const kept = response.headers.get('Idempotency-Keys')
  return { status: response.status, body: (await response.json()) as Record<string, unknown>, kept }
}

function restart() {
  backend.close()
  backend = createBackend({ file, isTest: true, log: (line) => lines.push(line) })
}

test('handles a write with an idempotency key once, also after a restart, for a week', async () => {
  const ann = await signIn(phone)
  const ben = await signIn('ben@example.com')
  const create = (token: string, key = 'k-1') => write('POST', '/portfolios/', key, { name: '养老' }, token)
  const names = async (token: string) =>
    ((await ask('GET', '/portfolios/', undefined, token)).body as unknown as { name: string }[]).map(
      ({ name }) => name,
    )
  const first = await create(ann)
  expect(first).toMatchObject({ status: 200, kept: 'kept', body: { name: '养老' } })
  // Editing a record may take two requests with one key.
  const rename = () => write('PUT', `/portfolios/${first.body.id}`, 'k-1', { name: '教育' }, ann)
  const renamed = await rename()
  expect(renamed.body).toMatchObject({ id: first.body.id, name: '教育' })
  await ask('PUT', `/portfolios/${first.body.id}`, { name: '旅行' }, ann)

  restart()
  expect(await create(ann)).toEqual(first)
  expect(await rename()).toEqual(renamed)
  expect(await names(ann)).toEqual(['旅行'])
  expect((await create(ben)).body.id).not.toBe(first.body.id)

  vi.setSystemTime('2026-03-09T03:59:00Z')
  restart()
  expect(await create(ann)).toEqual(first)
  vi.setSystemTime('2026-03-09T04:01:00Z')
  restart()
  expect((await create(ann)).body.id).not.toBe(first.body.id)
  expect(await names(ann)).toEqual(['旅行', '养老'])
})

test("refuses a key with other content, doesn't store refusals, and needs no key to read", async () => {
  const token = await signIn(phone)
  const create = (name: string, key = 'k-1') => write('POST', '/portfolios/', key, { name }, token)
  expect(await create('')).toMatchObject({ status: 422, kept: 'kept' })
  const { body } = await create('养老')
  expect(body).toMatchObject({ name: '养老' })
  expect(await create('教育')).toMatchObject({
    status: 409,
    body: { detail: { message: expect.stringMatching(/重新提交/), key_taken: true } },
  })
  expect((await create('养老')).body).toEqual(body)
  for (const key of ['', 'k'.repeat(101), 'k\u0001']) {
    expect([key, (await create('教育', key)).status]).toEqual([key, 422])
  }
  expect((await ask('GET', '/portfolios/', undefined, token)).body).toHaveLength(1)

  const search = (keyword: string) => write('POST', '/assets/tag-filter/search', 'k-2', { keyword }, token)
  expect([(await search('a')).status, (await search('b')).status]).toEqual([200, 200])
})

test('only accepts requests from pages on its own host, with any port', async () => {
  const statusFrom = async (address: string, headers: Record<string, string> = {}) =>
    (await backend.fetch(new Request(`${address}/api/v1/versions/check?build=1`, { headers }))).status
  const own = ['http://127.0.0.1:8000', 'http://localhost:5173', 'http://[::1]:8000']
  for (const address of own) {
    expect([address, await statusFrom(address), await statusFrom(address, { Origin: address })]).toEqual([
      address,
      200,
      200,
    ])
  }
  for (const Origin of ['https://elsewhere.example', 'http://127.0.0.1:3000', 'null']) {
    expect([Origin, await statusFrom('http://127.0.0.1:8000', { Origin })]).toEqual([Origin, 403])
  }
  expect(await statusFrom('http://rebound.example:8000')).toBe(403)
})

test('delays sign-in after ten wrong passwords, also for an unknown number', async () => {
  const token = await signIn(phone)
  const body = { identity: phone, password: 'correct horse', code: await newCode(phone, 'bind') }
  await ask('POST', '/auth/password/set', body, token)
  const enter = async (identity: string, password: string) =>
    (await ask('POST', '/auth/login/password', { identity, password })).status
  for (const identity of [phone, '13900000009']) {
    for (let attempt = 0; attempt < 10; attempt++) expect(await enter(identity, 'wrong horse')).toBe(401)
    expect([identity, await enter(identity, 'correct horse')]).toEqual([identity, 429])
  }
  const refusedAtOnce = async (identity: string, password: string) => {
    const statuses = await Promise.all(Array.from({ length: 12 }, () => enter(identity, password)))
    return statuses.filter((status) => status === 429).length
  }
  expect(await refusedAtOnce('13900000008', 'wrong horse')).toBe(2)
  vi.setSystemTime('2026-03-02T04:10:01Z')
  expect(await enter(phone, 'wrong horse')).toBe(401)
  expect(await refusedAtOnce(phone, 'correct horse')).toBe(0)
})

test('accepts twenty wrong codes per receiver and day, regardless of the number of codes', async () => {
  const enter = (code: string) => ask('POST', '/auth/login/otp', { identity: phone, code })
  for (let minute = 0; minute < 4; minute++) {
    vi.setSystemTime(`2026-03-02T05:0${minute}:00Z`)
    const code = await newCode(phone)
    for (let attempt = 0; attempt < 5; attempt++) expect((await enter(otherCode(code))).status).toBe(401)
  }
  vi.setSystemTime('2026-03-03T04:59:00Z')
  for (const purpose of ['login', 'bind']) {
    const refused = await ask('POST', '/otp/send', { receiver: phone, purpose })
    expect(refused).toEqual({ status: 429, body: { detail: '验证码错误次数过多，请24小时后再试' } })
  }
  expect((await enter(lastCode())).status).toBe(429)
  expect((await ask('POST', '/auth/login/otp', { identity: 'a@b.cn', code: '000000' })).status).toBe(401)
  vi.setSystemTime('2026-03-03T05:00:00Z')
  expect((await enter(await newCode(phone))).status).toBe(200)
})

test("wrong codes by others don't lock users out on their own phone", async () => {
  const from = async (install: string, path: string, data: object) => {
    const headers = { 'X-Install-Id': install }
    const url = `http://127.0.0.1/api/v1${path}`
    const body = JSON.stringify(data)
    const { status } = await backend.fetch(new Request(url, { method: 'POST', headers, body }))
    return status
  }
  const ask = (install: string) => from(install, '/otp/send', { receiver: phone, purpose: 'login' })
  const enter = (install: string, code: string) => from(install, '/auth/login/otp', { identity: phone, code })
  await ask('own')
  expect(await enter('own', lastCode())).toBe(200)
  for (let minute = 0; minute < 4; minute++) {
    vi.setSystemTime(`2026-03-02T05:0${minute}:00Z`)
    await ask('strange')
    for (let attempt = 0; attempt < 5; attempt++) await enter(`strange ${attempt}`, otherCode(lastCode()))
  }
  vi.setSystemTime('2026-03-02T05:05:00Z')
  expect([await ask('strange'), await ask('own')]).toEqual([429, 200])
  expect([await enter('strange', lastCode()), await enter('own', lastCode())]).toEqual([429, 200])
})

test('setting a password or changing the number signs out all other devices', async () => {
  const here = await signIn(phone)
  vi.setSystemTime('2026-03-02T04:02:00Z')
  let elsewhere = await signIn(phone)
  const other = await signIn('ben@example.com')
  const sessions = () =>
    Promise.all(
      [here, elsewhere, other].map(async (token) => (await ask('GET', '/auth/me', undefined, token)).status),
    )
  const save = async (path: string, password: string) => {
    const body = { identity: phone, new_password: password, code: await newCode(phone, 'bind') }
    expect((await ask('POST', path, body, here)).status).toBe(200)
  }
  await save('/auth/password/set', 'first horse')
  expect(await sessions()).toEqual([200, 401, 200])
  vi.setSystemTime('2026-03-02T04:04:00Z')
  elsewhere = await signIn(phone)
  await save('/auth/password/change', 'second horse')
  expect(await sessions()).toEqual([200, 401, 200])
  vi.setSystemTime('2026-03-02T04:06:00Z')
  elsewhere = await signIn(phone)
  const body = { phone: '13900000002', code: await newCode('13900000002', 'bind') }
  await ask('POST', '/auth/bind/phone', body, here)
  expect(await sessions()).toEqual([200, 401, 200])
})

test("changing the operator's number also removes the operator's rights, also after a restart", async () => {
  const begin = () => {
    backend.close()
    const log = (line: string) => lines.push(line)
    backend = createBackend({ file, log, sampleAccount: true })
  }
  const roleOf = async (token: string) => (await ask('GET', '/auth/me', undefined, token)).body.role
  begin()
  const operator = await signIn(operatorPhone)
  const body = { phone, code: await newCode(phone, 'bind') }
  expect((await ask('POST', '/auth/bind/phone', body, operator)).status).toBe(200)
  begin()
  expect([await roleOf(operator), await roleOf(await signIn(operatorPhone))]).toEqual(['admin', 'user'])
})

test('only one backend can open the database; another one reports its process id', () => {
  expect(() => createBackend({ file })).toThrow(
    `${file} is in use: Velmora already runs as process ${process.pid}.`,
  )
  restart()
  expect(() => createBackend({ file })).toThrow('is in use')
})

// On Windows, no process notices that its parent has ended.
test.skipIf(process.platform === 'win32')(
  'the backend ends with the shell in which npm runs it',
  async () => {
    const PORT = String(20_000 + (process.pid % 20_000))
    const env = { ...process.env, npm_lifecycle_event: 'start', PORT, DATA_FILE: ':memory:' }
    const shell = spawn('node --import tsx backend/main.ts && true', { shell: true, env })
    let printed = ''
    // The loop ends when the backend has ended, too, as that could still print.
    for await (const text of shell.stdout) {
      printed += String(text)
      if (printed.includes(`http://127.0.0.1:${PORT}`)) shell.kill()
    }
    expect(printed).toContain('Velmora')
  },
  30_000,
)

test.each([
  ['feedback', 'ann'],
  ['task_runs', 'service'],
])('reports the file at startup if it contains an unreadable record of %s', (collection, owner) => {
  const damaged = join(folder, 'damaged.db')
  const store = openStore(damaged)
  store.put(collection, owner, 'a', {})
  store.close()
  const data = new Database(damaged)
  data.exec("UPDATE documents SET doc = '{'")
  data.close()
  expect(() => createBackend({ file: damaged })).toThrow(`${damaged} is damaged or no data file of Velmora.`)
})

test('a copy of the data file that is made while the backend runs is complete after a minute', async () => {
  const token = await signIn(phone)
  await ask('POST', '/portfolios/', { name: '养老' }, token)
  backend.runDueTasks()
  const copy = join(folder, 'copy.db')
  copyFileSync(file, copy)
  backend.close()
  backend = createBackend({ file: copy })
  expect(await ask('GET', '/portfolios/', undefined, token)).toMatchObject({ body: [{ name: '养老' }] })
})

test('the ledger can be read on a new day even if the file is read-only', async () => {
  const token = await signIn(phone)
  await ask('POST', '/portfolios/', { name: '养老' }, token)
  const data = new Database(file)
  data.exec("CREATE TRIGGER full BEFORE INSERT ON documents BEGIN SELECT RAISE(ABORT, 'full'); END")
  data.close()
  vi.setSystemTime('2026-03-03T04:00:00Z')
  expectConsole('What is due could not be stored')
  expect(await ask('GET', '/portfolios/', undefined, token)).toMatchObject({
    status: 200,
    body: [{ name: '养老' }],
  })
})

test('failures can only be simulated through HTTP in tests', async () => {
  const real = createBackend({ file: ':memory:' })
  const rules = { method: 'POST', body: '{"rules": "fail 503 /"}' }
  expect((await real.fetch(new Request('http://127.0.0.1/api/v1/local/bad-days', rules))).status).toBe(404)
  expect((await real.fetch(new Request('http://127.0.0.1/api/v1/versions/check?build=1'))).status).toBe(200)
  real.close()
})

test('simulates a response that is lost after the write, always or once', async () => {
  const token = await signIn(phone)
  const setRules = (rules: string) => ask('POST', '/local/bad-days', { rules })
  const create = (key: string) => write('POST', '/portfolios/', key, { name: key }, token)
  const names = async () =>
    ((await ask('GET', '/portfolios/', undefined, token)).body as unknown as { name: string }[]).map(
      ({ name }) => name,
    )
  await setRules('once lose /portfolios/, once fail 503 /versions/')
  await expect(create('one')).rejects.toThrow()
  expect(await create('one')).toMatchObject({ status: 200, body: { name: 'one' } })
  const versions = () => ask('GET', '/versions/check?build=1')
  expect([(await versions()).status, (await versions()).status]).toEqual([503, 200])

  await setRules('lose 504 /portfolios/$')
  expect([(await create('two')).status, (await create('two')).status]).toEqual([504, 504])
  await setRules('')
  expect(await names()).toEqual(['one', 'two'])
  for (const rule of ['lose 200 /', 'once', 'drop 5 /', 'slow /assets/', 'twice drop /']) {
    expect([rule, (await setRules(rule)).status]).toEqual([rule, 422])
  }
})
