import Database from 'better-sqlite3'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { VersionCheckResult } from '../../src/api/messages'
import type {
  AppVersionRecord,
  DashboardStats,
  ExecutionHistoryPage,
  TaskExecutionStatus,
  VersionDraft,
} from '../../src/api/operator'
import type { RecurringRecordPage } from '../../src/api/plans'
import { expectConsole } from '../../tests/expectConsole'
import { openAccounts } from '../accounts/openAccounts'
import { operatorPhone } from '../accounts/users'
import type { Context } from '../context'
import { createClock } from '../market/clock'
import { served } from '../routes/index'
import { openStore } from '../storage/store'
import { ask, closeBackend, openBackend, send, setDay, signIn } from '../testBackend'
import { runsOf, saveRun } from './runLog'
import { isDue, type Schedule } from './schedule'
import { createTaskRunner } from './taskRunner'

beforeEach(() => setDay('2026-12-22'))
afterEach(closeBackend)

const data = async <Data>(method: string, path: string, body?: unknown) =>
  (await ask<{ data: Data }>(method, path, body)).data

test("refuses operators' requests from other users", async () => {
  openBackend()
  await signIn()
  const calls = served.filter(({ endpoint }) => /^\/(feedback\/)?admin\b/.test(endpoint.path))
  expect(calls.length).toBeGreaterThan(10)
  for (const { endpoint } of calls) {
    const { status, response } = await send(endpoint.method, endpoint.path.replace(/:\w+/g, 'x'))
    expect({ path: endpoint.path, status, response }).toMatchObject({
      status: 403,
      response: { detail: '权限不足' },
    })
  }
})

/** Waits until no task is running or queued, and returns the history. */
async function tasksEnd(): Promise<ExecutionHistoryPage> {
  for (;;) {
    const { pending = [], running = [] } = await data<TaskExecutionStatus>(
      'GET',
      '/admin/tasks/execution-status',
    )
    if (!pending.length && !running.length) break
    await new Promise(setImmediate)
  }
  return data('GET', '/admin/tasks/execution-history?page=1&page_size=10')
}

test('a task is queued, never runs twice at a time, and reports its result', async () => {
  openBackend({ sampleAccount: true, today: '2026-12-23' })
  await signIn(operatorPhone)
  // A plan of the sample account is due on the 25th.
  for (const day of ['2026-12-24', '2026-12-25']) {
    await ask('POST', '/admin/tasks/next_day/trigger')
    const again = await send('POST', '/admin/tasks/next_day/trigger')
    expect(again).toMatchObject({ status: 409, response: { detail: '该任务正在执行中' } })
    const { pending } = await data<TaskExecutionStatus>('GET', '/admin/tasks/execution-status')
    expect(pending).toMatchObject([{ job_id: 'next_day', trigger_source_display: '手动触发' }])
    const { records } = await tasksEnd()
    expect(records[0]).toMatchObject({
      status: 'success',
      result_summary: expect.stringContaining(`今天是 ${day}`),
    })
    // The task moves the clock by a day, which mustn't count as its duration.
    expect(records[0]!.duration_ms).toBeLessThan(3_600_000)
  }
  const { records, total } = await tasksEnd()
  expect(total).toBe(2)
  expect(records[0]!.result_summary).toMatch(/检查 2 位用户，入账 [1-9]\d* 笔/)
  const on24 = '/admin/tasks/execution-history?page=1&page_size=10&start_date=2026-12-24&end_date=2026-12-24'
  expect(await data('GET', on24)).toMatchObject({ total: 1 })
})

test('a sale that waited for its price pays for a plan of the same day, also if a task books both', async () => {
  openBackend({ sampleAccount: true, today: '2026-12-22' })
  await signIn()
  const { id: portfolio_id } = await ask<{ id: string }>('POST', '/portfolios/', { name: '家' })
  const add = async (asset: object) =>
    (await ask<{ id: string }>('POST', '/assets/', { portfolio_id, ...asset })).id
  const linked_asset_id = await add({ is_custom: true, name: '活期', original_amount: 0 })
  const asset_id = await add({ system_asset_id: 'a-980101-otc', quantity: 1000 })
  const sale = { asset_id, direction: 'sell', nav_date: '2026-12-22', quantity: 900, fee: 0, linked_asset_id }
  await ask('POST', '/pending-transactions/', sale)
  const plan = { type: 'buy', amount: 500, frequency: 'daily', start_date: '2026-12-22', linked_asset_id }
  await ask('POST', `/recurring-plans/?asset_id=${asset_id}`, plan)
  await ask('GET', '/assets/')
  await signIn(operatorPhone)
  await ask('POST', '/admin/tasks/next_day/trigger')
  await tasksEnd()
  await signIn()
  const { items } = await ask<RecurringRecordPage>('GET', '/recurring-plans/account-records')
  expect(items.map(({ status }) => status)).toEqual(['pending', 'executed'])
})

test("a task goes on with the other users if one user's data can't be read", async () => {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-operator-'))
  const options = { file: join(folder, 'books.db'), sampleAccount: true }
  openBackend(options)
  closeBackend()
  setDay('2026-12-22')
  const data = new Database(options.file)
  const first = "SELECT owner FROM documents WHERE collection = 'users' ORDER BY position LIMIT 1"
  data.exec(`UPDATE documents SET doc = '{' WHERE collection = 'transactions' AND owner = (${first})`)
  data.close()

  openBackend(options)
  await signIn(operatorPhone)
  expectConsole('Task for user', 'What is due')
  await ask('POST', '/admin/tasks/settle_due/trigger')
  expect((await tasksEnd()).records).toMatchObject([
    { status: 'failed', result_summary: '1 位用户处理失败，原因见日志；其余 1 位已处理' },
  ])
  closeBackend()
  rmSync(folder, { recursive: true })
})

test("a task isn't blocked by a former run whose end couldn't be stored, e.g. on a full disk", () => {
  const store = openStore(':memory:')
  const clock = createClock('2026-12-22')
  const context = { store, clock, accountOf: openAccounts(store, clock) } as Context
  const tasks = createTaskRunner(context)
  tasks.trigger('clean_up')
  const [run] = runsOf(context)
  saveRun(context, { ...run!, status: 'running' })
  expect(() => tasks.trigger('clean_up')).toThrow('该任务正在执行中')
  tasks.runDue()
  tasks.trigger('clean_up')
  expect(runsOf(context).at(-1)).toMatchObject({ status: 'failed', result_summary: '执行结果没能保存' })
  tasks.close()
})

test('the nightly clean-up deletes exported files that can no longer be downloaded', async () => {
  openBackend({ sampleAccount: true })
  await signIn(operatorPhone)
  const cleanUp = async () => {
    await ask('POST', '/admin/tasks/clean_up/trigger')
    return (await tasksEnd()).records[0]!.result_summary
  }
  const parts = { include_holdings: true, include_transactions: false, include_net_worth: false }
  await ask('POST', '/export/data', { email: 'owner@example.com', ...parts })
  expect(await cleanUp()).toContain('删除 0 个图片和导出文件')
  setDay('2026-12-23')
  expect(await cleanUp()).toContain('删除 1 个图片和导出文件')
})

test.each<[string, Schedule, string | undefined, string, boolean]>([
  ['never run', { dailyAt: '03:30' }, undefined, '2026-12-22T01:00+08:00', true],
  [
    'run since its last turn',
    { dailyAt: '03:30' },
    '2026-12-21T03:30+08:00',
    '2026-12-22T03:29+08:00',
    false,
  ],
  ['at its turn', { dailyAt: '03:30' }, '2026-12-21T03:30+08:00', '2026-12-22T03:30+08:00', true],
  ['missed for days', { dailyAt: '03:30' }, '2026-12-18T03:30+08:00', '2026-12-22T01:00+08:00', true],
  ['run on a later date', { dailyAt: '03:30' }, '2027-03-01T03:30+08:00', '2026-12-22T01:00+08:00', true],
  ['within the hour', { everyMinutes: 60 }, '2026-12-22T03:30+08:00', '2026-12-22T04:29+08:00', false],
  ['after the hour', { everyMinutes: 60 }, '2026-12-22T03:30+08:00', '2026-12-22T04:30+08:00', true],
])('a task that was %s', (_, schedule, startedAt, now, expected) => {
  expect(isDue(schedule, startedAt, new Date(now))).toBe(expected)
})

test('counts users by the days on which they opened the app', async () => {
  openBackend({ sampleAccount: true })
  for (const [day, ...phones] of [
    ['2026-12-22', '13900000001', '13900000002'],
    ['2026-12-23', '13900000001'],
    ['2026-12-30', '13900000003', '13900000003'],
  ] as const) {
    setDay(day)
    for (const phone of phones) {
      await signIn(phone)
      await ask('GET', '/auth/me')
    }
  }
  await signIn(operatorPhone)
  const { today, trends } = await data<DashboardStats>('GET', '/admin/dashboard/stats?days=14')
  const before = trends.dates.indexOf('12-22')
  expect(today).toMatchObject({ totalUsers: 5, newUsers: 1, dau: 2, wau: 2 })
  expect(trends.dates).toHaveLength(14)
  expect(trends.dau.slice(before)).toEqual([2, 1, 0, 0, 0, 0, 0, 0, 2])
  expect(trends.newUsers[before]).toBe(2)
})

const draft: VersionDraft = {
  platform: 'android',
  version_name: '1.1.0',
  build: 110,
  update_level: 'normal',
  title: null,
  changelog: '修复',
  detail_url: null,
  channels: null,
  enabled: true,
}

test('offers phones the latest version for their platform and channel', async () => {
  openBackend({ sampleAccount: true })
  await signIn(operatorPhone)
  const publish = (more: Partial<VersionDraft>) => ask('POST', '/admin/versions', { ...draft, ...more })
  await publish({ update_level: 'important' })
  await publish({ build: 120, channels: ['huawei'] })
  await publish({ build: 130, enabled: false })
  await publish({ build: 140, platform: 'ios' })
  await publish({ build: 105, platform: 'harmony' })
  const offered = async (phone: string) => {
    const response = await ask<VersionCheckResult>('GET', `/versions/check?${phone}`)
    return [response.version_info?.build, response.update_level]
  }
  expect(await offered('platform=android&build=100')).toEqual([110, 'important'])
  expect(await offered('platform=android&build=100&channel=huawei')).toEqual([120, 'important'])
  expect(await offered('platform=android&build=110&channel=huawei')).toEqual([120, 'normal'])
  expect(await offered('platform=android&build=110&channel=xiaomi')).toEqual([undefined, 'normal'])
  expect(await offered('platform=ios&build=100')).toEqual([140, 'normal'])
  expect(await offered('platform=harmony&build=100')).toEqual([105, 'normal'])
})

test('a build number is unique per platform, and compared with the versions for the same phones', async () => {
  openBackend({ sampleAccount: true })
  await signIn(operatorPhone)
  await ask('POST', '/admin/versions', draft)
  const taken = await send('POST', '/admin/versions', { ...draft, version_name: '1.1.1' })
  expect(taken).toMatchObject({ status: 400, response: { detail: '这个平台已有相同构建号的版本' } })
  const [version] = (await data<{ items: AppVersionRecord[] }>('GET', '/admin/versions?platform=android'))
    .items
  await ask('PUT', `/admin/versions/${version!.id}`, { ...draft, changelog: '修复了更多' })

  const maxBuildOf = async (query: string) =>
    (await data<{ max_build: number }>('GET', `/admin/versions/max-build?platform=${query}`)).max_build
  expect(await maxBuildOf('android')).toBe(110)
  expect(await maxBuildOf(`android&except=${version!.id}`)).toBe(100)
  expect(await maxBuildOf('ios')).toBe(100)
  expect(await maxBuildOf('all')).toBe(110)

  const areAllEnabled = async () =>
    (await data<{ items: unknown[] }>('GET', '/admin/versions?enabled=false')).items.length === 0
  await ask('PATCH', `/admin/versions/${version!.id}/toggle`, { enabled: false })
  expect(await areAllEnabled()).toBe(false)
  await ask('DELETE', `/admin/versions/${version!.id}`)
  expect(await areAllEnabled()).toBe(true)
})
