import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { shallowRef } from 'vue'
import { get, jsonBody, noContent, patch, post, queryParams, record, remove } from '@/api/endpoint'
import { updatePortfolioDisplay } from '@/api/portfolios'
import { hideToast, openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { useUserStore } from '@/stores/user'
import { call } from '@/utils/call'
import { clearQueryCache, queryEntry, queryKey } from '@/utils/queryCache'
import { checkForNewDay, syncServerClock } from '@/utils/serviceDay'
import { expectConsole } from '../../tests/expectConsole'
import { onPage } from '../../tests/onPage'
import { useQuery, type QueryOptions } from './useQuery'

interface Line {
  range: string
  total: number
}
const getLine = get('/assets/line', record<Line>('total'), queryParams<{ range: string }>())
const book = post('/transactions/', noContent)
const saveSetting = post('/settings/', noContent, jsonBody<{ key: string; value: unknown }>())

/** The stored value. Each response contains the value at the time of its request. */
let total: number
/** Pending responses, to be sent by the test. */
let held: (() => void)[]
let holds: boolean
let fails: boolean | 404
/** The status of responses to changes. */
let refusal = 404
let requests: string[]

const range = shallowRef('1m')
const open = (options?: QueryOptions<{ range: string }, Line>) =>
  onPage(() => useQuery(getLine, () => ({ range: range.value }), options))
const respondToHeld = async () => {
  held.splice(0).forEach((resolve) => resolve())
  await flushPromises()
}

beforeEach(async () => {
  expectConsole('[useQuery]')
  hideToast()
  setActivePinia(createPinia())
  useUserStore().setAuth('token', { id: 'ann' })
  range.value = '1m'
  total = 100
  held = []
  requests = []
  holds = fails = false
  setTransport(async (request) => {
    const { pathname, searchParams } = new URL(request.url)
    if (request.method === 'PATCH') return Response.json({ detail: '记录不存在' }, { status: refusal })
    if (request.method !== 'GET') {
      if (pathname.endsWith('/transactions/')) total += 1
      return new Response('')
    }
    requests.push(searchParams.get('range')!)
    const body = { range: searchParams.get('range'), total, ...(fails === 404 && { detail: '记录不存在' }) }
    const status = fails === true ? 400 : fails || 200
    if (holds) await new Promise<void>((resolve) => held.push(resolve))
    return Response.json(body, { status })
  })
})
afterEach(() => {
  useUserStore().logout()
  setTransport()
  vi.useRealTimers()
})

test('shows a response only for its own parameters, and at once when they are used again', async () => {
  const { result: line } = open()
  expect(line.state.value).toBe('waiting')
  await flushPromises()
  expect(line.data.value).toEqual({ range: '1m', total: 100 })
  holds = true
  range.value = '1y'
  expect([line.state.value, line.data.value]).toEqual(['waiting', undefined])
  range.value = '1m'
  expect(line.data.value?.range).toBe('1m')
  await flushPromises()
  await respondToHeld()
  expect([line.data.value?.range, line.shown.value]).toEqual(['1m', { range: '1m' }])
})

test("doesn't show data that a write has made stale when the user returns", async () => {
  const { result: line } = open()
  await flushPromises()
  range.value = '1y'
  await call(book)
  await flushPromises()
  holds = true
  range.value = '1m'
  expect([line.state.value, line.data.value]).toEqual(['waiting', undefined])
  await flushPromises()
  await respondToHeld()
  expect(line.data.value).toEqual({ range: '1m', total: 101 })
})

test('a page that opens after a write waits for fresh data, while the page below keeps its figures', async () => {
  const getChoices = get('/settings/', record<Line>('total'))
  const openAll = () =>
    onPage(() => [
      useQuery(getLine, () => ({ range: '1m' })),
      useQuery(getLine, () => ({ range: '1m' })),
      useQuery(getChoices),
    ])
  const below = openAll()
  const totals = ({ result }: typeof below) => result.map(({ data }) => data.value?.total)
  await flushPromises()
  below.hide()
  await call(book)
  await call(saveSetting, { body: { key: 'home_module_order', value: [] } })
  holds = true
  const opened = openAll()
  expect(totals(opened)).toEqual([undefined, undefined, 100])
  expect(totals(below)).toEqual([100, 100, 100])
  await flushPromises()
  await respondToHeld()
  expect(totals(opened)).toEqual([101, 101, 101])
  // A write that only concerns another record causes no refetch here.
  await call(book)
  expect(totals(openAll())).toEqual([101, 101, 101])
})

test('ignores responses to requests from before a write, and sends one request after several writes', async () => {
  holds = true
  const { result: line } = open()
  await flushPromises()
  holds = false
  await Promise.all([call(book), call(book)])
  await flushPromises()
  expect(line.data.value?.total).toBe(102)
  await respondToHeld()
  expect([line.data.value?.total, requests.length]).toEqual([102, 2])
})

test('refetches everything if a write finds its record deleted', async () => {
  const { result: line } = open()
  await flushPromises()
  total = 0
  const change = patch('/transactions/:id', noContent)
  const changeWithStatus = (status: number) => {
    refusal = status
    return call(change, { id: '7' }, { errorDisplay: 'silent' }).catch(() => flushPromises())
  }
  await changeWithStatus(422)
  expect(line.data.value?.total).toBe(100)
  await changeWithStatus(404)
  expect(line.data.value?.total).toBe(0)
  // The page's own record may be deleted.
  fails = 404
  await changeWithStatus(404)
  expect([line.data.value, line.state.value, line.problem.value]).toEqual([undefined, 'failed', '记录不存在'])
})

test('keeps a deleted record on its page until that closes, and updates lists at once', async () => {
  const drop = remove('/transactions/:id', noContent)
  const { result: line } = open()
  const { result: other } = onPage(() => useQuery(getLine, () => ({ range: '1y' })))
  await flushPromises()
  await call(drop, { id: '1m' })
  await flushPromises()
  expect([line.state.value, requests]).toEqual(['ready', ['1m', '1y', '1y']])
  expect(other.state.value).toBe('ready')
  // After unlinking, the record and its former counterpart are refetched.
  await call(remove('/transactions/:id/linked-counterpart', noContent), { id: '1m' })
  await flushPromises()
  expect(requests).toEqual(['1m', '1y', '1y', '1m', '1y'])
})

test('if a refetch after a write fails, keeps the data with an error, and retries when the page is next shown', async () => {
  const { result: line, hide, show } = open({ staleTime: 60_000 })
  await flushPromises()
  fails = true
  await call(book)
  await flushPromises()
  expect([line.state.value, line.data.value?.total, line.problem.value]).toEqual([
    'ready',
    100,
    '请检查网络后重试',
  ])
  expect(openLayers.toast).toBeUndefined()
  expect(await line.reload()).toBe(false)
  expect(openLayers.toast?.title).toBe('刷新失败，显示的是上次结果')
  fails = false
  hide()
  show()
  await flushPromises()
  expect([line.data.value?.total, line.problem.value]).toEqual([101, ''])
})

test('a successful retry also retries the other failed parts of the page, and only those', async () => {
  fails = true
  const { result: parts } = onPage(() =>
    ['1m', '1y'].map((options) => useQuery(getLine, () => ({ range: options }))),
  )
  await flushPromises()
  const states = () => parts.map(({ state }) => state.value)
  expect(states()).toEqual(['failed', 'failed'])
  expect(await parts[0]!.reload()).toBe(false)
  expect(requests).toEqual(['1m', '1y', '1m'])
  fails = false
  await parts[0]!.reload()
  await flushPromises()
  expect(states()).toEqual(['ready', 'ready'])
  await parts[0]!.reload()
  expect(requests.slice(3)).toEqual(['1m', '1y', '1m'])
})

test("doesn't refetch for hidden pages, nor fresh data", async () => {
  const { hide, show } = open({ staleTime: 60_000 })
  await flushPromises()
  hide()
  show()
  await flushPromises()
  expect(requests).toHaveLength(1)
  hide()
  await call(book)
  await flushPromises()
  expect(requests).toHaveLength(1)
  show()
  await flushPromises()
  expect(requests).toHaveLength(2)
})

test('the age and day of a response are those of its request', async () => {
  const times = ['23:59 22', '00:10 23', '00:28 23', '00:30 23', '23:50 23', '00:01 24', '23:00 23']
  const timeOf = (text: string) => new Date(`2026-12-${text.slice(6)}T${text.slice(0, 5)}:00+08:00`)
  vi.useFakeTimers({ toFake: ['Date'], now: timeOf(times[0]!) })
  holds = true
  const { hide, show } = open({ staleTime: 30 * 60_000 })
  const counts = []
  for (const time of times.slice(1)) {
    vi.setSystemTime(timeOf(time))
    await respondToHeld()
    hide()
    show()
    await respondToHeld()
    counts.push(`${time} ${requests.length}`)
  }
  // Requests around midnight: responses are refetched after half an hour, on a new day, and if the clock was set
  // back.
  expect(counts).toEqual(['00:10 23 1', '00:28 23 1', '00:30 23 2', '23:50 23 3', '00:01 24 4', '23:00 23 5'])
  vi.useRealTimers()
})

test.each([
  ['midnight passes', '2026-12-23T00:01:00+08:00'],
  ['the service moves on its clock', '2026-12-22T23:59:30+08:00'],
])('if %s while the page is visible, refetches everything once a response shows it', async (_, phoneTime) => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-22T23:59:00+08:00') })
  checkForNewDay()
  open({ staleTime: 30 * 60_000 })
  await flushPromises()
  vi.setSystemTime(new Date(phoneTime))
  expect(requests).toHaveLength(1)
  syncServerClock('Wed, 23 Dec 2026 15:59:00 GMT')
  await flushPromises()
  expect(requests).toHaveLength(2)
  syncServerClock(new Date().toUTCString())
})

test('reordering cards makes no figures stale; changing the currency does', async () => {
  open({ staleTime: 60_000 })
  await flushPromises()
  await call(updatePortfolioDisplay, { id: 'p', body: { asset_sort: 'name_asc' } })
  await flushPromises()
  expect(requests).toHaveLength(1)
  await call(updatePortfolioDisplay, { id: 'p', body: { display_currency: 'USD' } })
  await flushPromises()
  expect(requests).toHaveLength(2)
})

test('a setting only makes figures stale that depend on it', async () => {
  open({ staleTime: 60_000 })
  await flushPromises()
  await call(saveSetting, { body: { key: 'home_module_order', value: [] } })
  await flushPromises()
  expect(requests).toHaveLength(1)
  await call(saveSetting, { body: { key: 'display_main_currency', value: 'USD' } })
  await flushPromises()
  expect(requests).toHaveLength(2)
})

test("never shows another user's data, and keeps that of an expired session for its owner", async () => {
  const user = useUserStore()
  const { result: line, hide, show } = open()
  await flushPromises()
  user.expire()
  expect(line.data.value?.total).toBe(100)
  hide()
  user.setAuth('new token', { id: 'ann' })
  holds = true
  show()
  expect(line.data.value?.total).toBe(100)
  user.setAuth('his token', { id: 'ben' })
  expect([line.state.value, line.data.value]).toEqual(['waiting', undefined])
  await respondToHeld()
  user.logout()
  expect(line.state.value).toBe('idle')
})

test.each([
  [
    'the app looks up the figures',
    () => queryEntry(queryKey('ann', getLine.path, { range: '1m' }), getLine.path),
  ],
  ['another page shows them', () => open()],
])('a page below an expired session refetches after a write, even if %s first', async (_, useFirst) => {
  const user = useUserStore()
  const { result: line, hide, show } = open({ staleTime: 60_000 })
  await flushPromises()
  hide()
  user.expire()
  user.setAuth('new token', { id: 'ann' })
  useFirst()
  await flushPromises()
  show()
  await flushPromises()
  await call(book)
  await flushPromises()
  expect(line.data.value?.total).toBe(101)
})

test('keeps a change by the user when an earlier response arrives', async () => {
  const { result: line } = open()
  await flushPromises()
  holds = true
  void line.reload()
  await flushPromises()
  line.change((response) => ({ ...response, total: 7 }))
  expect(line.data.value?.total).toBe(7)
  await respondToHeld()
  expect(line.data.value?.total).toBe(7)
})

test('shows the stored copy and refetches it, regardless of `staleTime`', async () => {
  const kept: [string, number][] = []
  const persister = {
    read: ({ range }: { range: string }) => (range === '1m' ? { range, total: 55 } : undefined),
    keep: (params: { range: string }, data: Line) => void kept.push([params.range, data.total]),
  }
  const { result: line } = open({ persister, staleTime: 60_000 })
  expect(line.data.value?.total).toBe(55)
  await flushPromises()
  expect(line.data.value?.total).toBe(100)
  range.value = '1y'
  expect(line.data.value).toBeUndefined()
  await flushPromises()
  expect(kept).toEqual([
    ['1m', 100],
    ['1y', 100],
  ])
})

test('polls while the backend is working, for at most three minutes, and only while the page is visible', async () => {
  vi.useFakeTimers()
  const onPollingTimeout = vi.fn()
  const { result: line, hide, show } = open({ pollWhile: ({ total }) => total < 103, onPollingTimeout })
  await vi.advanceTimersByTimeAsync(6000)
  expect(requests).toHaveLength(4)
  hide()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(requests).toHaveLength(4)
  show()
  await vi.advanceTimersByTimeAsync(200_000)
  expect([requests.length, onPollingTimeout.mock.calls.length]).toEqual([94, 1])
  total = 103
  await line.reload()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(requests).toHaveLength(95)
})

test("works without a stored copy if that is unreadable, invalid or doesn't fit into the storage", async () => {
  const copies: (() => Line)[] = [
    () => 'what an older version kept' as unknown as Line,
    () => [] as unknown as Line,
    () => {
      throw new TypeError('no such member')
    },
  ]
  const failToSave = () => {
    throw new Error('QuotaExceededError')
  }
  for (const read of copies) {
    clearQueryCache()
    holds = true
    const { result: line } = open({ persister: { read, keep: failToSave }, staleTime: 60_000 })
    expect(line.state.value).toBe('waiting')
    holds = false
    await respondToHeld()
    expect(line.data.value?.total).toBe(100)
    expect(await line.reload()).toBe(true)
  }
})
