import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { getAsset, getAssets, getInterestDetail, updateAsset } from '../../src/api/assets'
import { get, list, record, type Endpoint } from '../../src/api/endpoint'
import { getHomeTrend } from '../../src/api/home'
import { expectConsole } from '../../tests/expectConsole'
import { createPasswordLimiter } from '../accounts/attemptLimiter'
import { openAccounts } from '../accounts/openAccounts'
import { createSignInCodes } from '../accounts/signInCodes'
import { openNewAccount, signIn } from '../accounts/users'
import { newHolding } from '../books/holding'
import { createClock } from '../market/clock'
import { createTaskRunner } from '../operator/taskRunner'
import { createPictureReader } from '../pictures/pictureReader'
import { served } from '../routes/index'
import { openStore } from '../storage/store'
import { createScenes } from '../webSignIn/scenes'
import { createApiRoutes, serve, serveAfter, type AppContext, type ServedEndpoint } from './serve'

let folder: string
let context: AppContext
let token: string

function open(file: string): AppContext {
  const store = openStore(file)
  const clock = createClock('2026-03-02')
  const codes = createSignInCodes({ clock, log: () => {} })
  const services = {
    store,
    clock,
    codes,
    passwordLimiter: createPasswordLimiter(clock),
    scenes: createScenes(clock),
    accountOf: openAccounts(store, clock),
    pictures: createPictureReader(),
  }
  return { ...services, tasks: createTaskRunner(services) }
}

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'velmora-serve-'))
  context = open(join(folder, 'serve.db'))
  const beginnings = { nick_name: 'Ann', since: '2026-03-02' }
  token = signIn(openNewAccount(context, 'phone', '13900000001', beginnings), true).access_token
})
afterEach(() => {
  context.store.close()
  rmSync(folder, { recursive: true })
})

async function ask(routes: ServedEndpoint[], method: string, path: string, body?: object) {
  const headers = { Authorization: `Bearer ${token}` }
  const api = createApiRoutes(routes, context)
  const response = await api.request(path, { method, headers, body: JSON.stringify(body) })
  return response.json()
}

test('fixed paths take precedence over those with an id, regardless of the order of files', async () => {
  const routes = [
    serve(getAsset, ({ id }) => ({ id, portfolio_id: '', name: 'by id' })),
    serve(getInterestDetail, ({ id }) => ({ total: id.length, paid: 0, unpaid: 0, months: [] })),
    serve(get('/assets/:id/:part', record<{ part: string }>('part')), ({ part }) => ({ part })),
    serve(getAssets, ({ portfolio_id = '' }) => [{ id: '', portfolio_id, name: 'all' }]),
    serve(getHomeTrend, ({ time_range }) => ({ empty: time_range === '1m' })),
  ]
  for (const order of [routes, routes.toReversed()]) {
    expect(await ask(order, 'GET', '/assets/trend?time_range=1m')).toEqual({ empty: true })
    expect(await ask(order, 'GET', '/assets/t%2Fx?id=other')).toMatchObject({ id: 't/x', name: 'by id' })
    expect(await ask(order, 'GET', '/assets/abc/interest-detail')).toMatchObject({ total: 3 })
    expect(await ask(order, 'GET', '/assets/abc/other')).toEqual({ part: 'other' })
    expect(await ask(order, 'GET', '/assets/?portfolio_id=p')).toMatchObject([{ portfolio_id: 'p' }])
  }
  const twin = serve(get('/assets/:key', list<string>()), () => [])
  expect(() => createApiRoutes([...routes, twin], context)).toThrow('/assets/:key is served twice')
})

test('every documented endpoint exists, and only public ones can be used signed out', async () => {
  const modules = import.meta.glob<object>(['../../src/api/*.ts', '!**/*.test.ts'], { eager: true })
  const isEndpoint = (value: unknown): value is Endpoint =>
    typeof value === 'object' && value !== null && 'method' in value && 'path' in value
  const named = Object.values(modules).flatMap((module) => Object.values(module).filter(isEndpoint))
  const answered = new Set(served.map(({ endpoint }) => endpoint))
  expect(named.length).toBeGreaterThan(80)
  expect(named.filter((endpoint) => !answered.has(endpoint)).map(({ path }) => path)).toEqual(['/health'])
  const open = served.filter(({ forAnyone }) => forAnyone).map(({ endpoint }) => endpoint.path)
  expect(open.filter((path) => !/^\/(otp|auth\/login|analytics)\//.test(path)).sort()).toEqual([
    '/config/batch',
    '/daily-quote/entry',
    '/versions/check',
  ])
})

test('the slow work for a response, e.g. an export, includes what fell due before', async () => {
  const countVisits = get('/visits', record<{ count: number }>('count'))
  const counting = serveAfter(
    countVisits,
    ({ account }) => Promise.resolve(account.count('visits')),
    ({ prepared: count }) => ({ count }),
  )
  // The day's first visit is recorded together with due entries.
  expect(await ask([counting], 'GET', '/visits')).toEqual({ count: 1 })
})

test('an error in a handler undoes its changes, in the database and in memory', async () => {
  expectConsole('Error')
  const account = context.accountOf(context.store.ownerOf('identities', 'phone:13900000001')!)
  const holding = { ...newHolding, id: 'a', portfolio_id: 'p', name: 'before', create_time: '' }
  account.book.saveHolding(holding)
  const failing = serve(updateAsset, ({ account, id }) => {
    account.book.saveHolding({ ...holding, name: 'after' })
    account.book.saveHolding({ ...holding, id: 'b' })
    account.put('settings', 'goal', { key: 'goal', value: account.book.holdings().length })
    throw new Error(id)
  })
  const api = createApiRoutes([failing], context)
  const headers = { Authorization: `Bearer ${token}` }
  expect((await api.request('/assets/a', { method: 'PUT', headers })).status).toBe(500)
  expect(account.book.holdings()).toEqual([holding])
  expect(account.list('assets')).toEqual([holding])
  expect(account.setting('goal')).toBeUndefined()
})

test('a crash between a change and its response undoes both, and the repeated request succeeds', async () => {
  // Kills the process after the handler has changed the data, while the response is being stored.
  const crashing = `
    import { openAccounts } from './backend/accounts/openAccounts.ts'
    import { createClock } from './backend/market/clock.ts'
    import { createApiRoutes, serve } from './backend/http/serve.ts'
    import { openStore } from './backend/storage/store.ts'
    import { saveSetting } from './src/api/account.ts'
    const store = openStore(${JSON.stringify(join(folder, 'serve.db'))})
    const clock = createClock('2026-03-02')
    const crash = { toJSON: () => process.kill(process.pid, 'SIGKILL') }
    const handler = ({ account, body }) => (account.put('settings', body.key, body), crash)
    const api = createApiRoutes([serve(saveSetting, handler)], { store, clock, accountOf: openAccounts(store, clock) })
    const headers = { Authorization: ${JSON.stringify(`Bearer ${token}`)}, 'Idempotency-Key': 'k' }
    await api.request('/settings/', { method: 'POST', headers, body: '{"key":"goal","value":1}' })`
  const script = ['--import', 'tsx', '--input-type=module', '-e', crashing]
  const { signal, status } = spawnSync(process.execPath, script, { stdio: 'inherit' })
  // Windows reports a killed process by its exit code.
  expect(process.platform === 'win32' ? status : signal).toBe(process.platform === 'win32' ? 1 : 'SIGKILL')

  const account = context.accountOf(context.store.ownerOf('identities', 'phone:13900000001')!)
  expect([account.count('settings'), account.count('answers')]).toEqual([0, 0])
  const headers = { Authorization: `Bearer ${token}`, 'Idempotency-Key': 'k' }
  const again = { method: 'POST', headers, body: '{"key":"goal","value":1}' }
  expect((await createApiRoutes(served, context).request('/settings/', again)).status).toBe(200)
  expect(account.setting('goal')).toBe(1)
}, 30_000)
