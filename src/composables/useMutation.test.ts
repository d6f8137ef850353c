import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { get, jsonBody, list, noContent, post, record, remove } from '@/api/endpoint'
import { hideToast, openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { useUserStore } from '@/stores/user'
import { call } from '@/utils/call'
import { expectConsole } from '../../tests/expectConsole'
import { onPage } from '../../tests/onPage'
import { relationTo } from './duplicateChecks'
import { undoEach, useMutation } from './useMutation'

interface Trade {
  id: string
  amount: number
}
const getTrades = get('/transactions/', list<Trade>())
const createTrade = post('/transactions/', record<Trade>('id'), jsonBody<{ amount: number }>())

const deleteTrade = remove('/transactions/:id', noContent)

/** A simulated backend that stores writes and may lose its responses. */
let books: Trade[]
let keeps: boolean
let answers: Map<string, Trade>
/** The results of the next writes. "dropped" writes aren't stored; all others are. Further writes succeed. */
let ends: ('lost' | 'dropped' | 'E512' | 'internal' | 504 | 422 | 401)[]
let letGo: (() => void) | undefined
let count: number

beforeEach(async () => {
  vi.useFakeTimers({ now: Date.now() })
  expectConsole('[Request]', '[Write]', '[toast:error]')
  hideToast()
  setActivePinia(createPinia())
  useUserStore().setAuth('token', { id: 'ann' })
  books = []
  count = 0
  answers = new Map()
  keeps = true
  ends = []
  letGo = undefined
  setTransport(async (request) => {
    const version = JSON.stringify(books)
    const headers = { 'Idempotency-Keys': keeps ? 'kept' : 'unknown', 'Ledger-State': version }
    if (request.method === 'GET') return new Response(JSON.stringify(books), { headers })
    if (request.method === 'DELETE') {
      const others = books.filter(({ id }) => !request.url.endsWith(`/${id}`))
      const status = others.length < books.length ? 200 : 404
      books = others
      return new Response('{}', { status, headers })
    }
    const key = request.headers.get('Idempotency-Key') ?? ''
    const { amount } = await request.json()
    const end = ends.shift()
    if (end === 422 || end === 401) return new Response('{"detail":"份额不足"}', { status: end, headers })
    if (end === 'E512') {
      const error = { code: end, title: '暂停服务', message: '正在维护' }
      return new Response(JSON.stringify({ error }), { status: 400, headers })
    }
    if (end === 'internal') {
      const error = { code: 'E512', message: 'null pointer', show_to_user: false }
      return new Response(JSON.stringify({ error, detail: '份额不足' }), { status: 400, headers })
    }
    if (end === 'dropped') throw new Error('gone')
    const trade = answers.get(key) ?? { id: String(++count), amount }
    if (trade.amount !== amount)
      return new Response('{"detail":{"message":"已保存","key_taken":true}}', { status: 409, headers })
    const isOutdated = (request.headers.get('If-Ledger-State') ?? version) !== version
    if (!answers.has(key) && isOutdated) return new Response('{}', { status: 412, headers })
    if (!answers.has(key)) books.push(trade)
    if (key) answers.set(key, trade)
    if (letGo) await new Promise<void>((go) => (letGo = go))
    if (end === 'lost') throw new Error('gone')
    return new Response(JSON.stringify(trade), { status: end ?? 200, headers })
  })
  await call(getTrades)
})
afterEach(() => {
  openLayers.dialogs.forEach((dialog) => dialog.close({ confirm: false, content: '' }))
  setTransport()
  vi.useRealTimers()
})

const mutation = (amount: number) => ({
  name: '这笔记录',
  draft: { amount },
  send: (context: object) => call(createTrade, { body: { amount } }, context),
})
const findDuplicate = (amount: number) => async () =>
  (await call(getTrades, {}, { errorDisplay: 'silent' })).find((trade) => trade.amount === amount)
const settle = async () => {
  await vi.advanceTimersByTimeAsync(10_000)
  await flushPromises()
}
const answerDialog = async (confirm: boolean) => {
  const [dialog] = openLayers.dialogs
  expect(dialog).toBeDefined()
  dialog!.close({ confirm, content: '' })
  await settle()
}

test.each([
  ['after nothing unclear', undefined, { content: 'a', opening: 1, adds: true }, 'new'],
  ['tried again', [{ findDuplicate }], { content: 'a', opening: 1, adds: true }, 'the same again'],
  ['filled in alike once more', [{ findDuplicate }], { content: 'a', opening: 2, adds: true }, 'alike'],
  ['changed since', [{ findDuplicate }], { content: 'b', opening: 1, adds: true }, 'something else'],
  ['a change beside an entry', [{ findDuplicate }], { content: 'b', opening: 1, adds: false }, 'new'],
  ['an entry beside a change', [{}], { content: 'b', opening: 1, adds: true }, 'new'],
] as const)('recognises a mutation sent %s', (_, mutations, now, relation) => {
  const former = mutations && { content: 'a', opening: 1, mutations: mutations as never }
  expect(relationTo(former, now)).toBe(relation)
})

test('five quick taps save one entry, and a form for a single entry is then disabled', async () => {
  const { result: form } = onPage(() => useMutation({ single: true }))
  const taps = [1, 2, 3, 4, 5].map(() => form.mutate(mutation(100)))
  await settle()
  expect((await Promise.all(taps)).filter(Boolean)).toEqual([{ response: { id: '1', amount: 100 } }])
  expect([await form.mutate(mutation(100)), form.isSubmitDisabled.value, books.length]).toEqual([
    undefined,
    true,
    1,
  ])
  form.reset()
  await form.mutate(mutation(100))
  expect(books).toHaveLength(2)
})

test('while a record is being saved, ignores a repeated tap, and says that another record was not changed', async () => {
  const { result: list } = onPage(() => useMutation())
  void list.mutate(mutation(100))
  void list.mutate(mutation(100))
  expect(openLayers.dialogs).toEqual([])
  void list.mutate(mutation(200))
  expect(openLayers.dialogs).toHaveLength(1)
  await answerDialog(true)
  expect(books).toHaveLength(1)
})

test('repeated lost responses lead to one entry, due to the idempotency key', async () => {
  const { result: form } = onPage(() => useMutation())
  ends = ['lost', 504, 'lost', 504, 'lost']
  const written = form.mutate(mutation(100))
  await settle()
  await answerDialog(true)
  expect([await written, books.length]).toEqual([{ response: { id: '1', amount: 100 } }, 1])
})

test('a later retry with the same draft sends the same entry; a changed draft is another one', async () => {
  const { result: form } = onPage(() => useMutation())
  ends = ['lost', 'lost', 'lost', 'lost']
  const first = form.mutate(mutation(100))
  await settle()
  await answerDialog(false)
  expect([await first, books.length]).toEqual([undefined, 1])
  await form.mutate(mutation(100))
  expect(books).toHaveLength(1)
  await form.mutate(mutation(250))
  expect(books.map(({ amount }) => amount)).toEqual([100, 250])
})

test('after a lost response, a reopened form asks whether an equal entry is another one, and then saves it', async () => {
  const { result: form } = onPage(() => useMutation({ single: true }))
  const saveWithoutResponse = async (entry: object) => {
    ends = ['lost', 'lost', 'lost', 'lost']
    const lost = form.mutate({ ...mutation(100), ...entry })
    await settle()
    await answerDialog(false)
    await lost
    form.reset()
  }
  const deposit = { ...mutation(100), findDuplicate: findDuplicate(100) }
  for (const [isAnother, count] of [
    [false, 1],
    [true, 2],
  ] as const) {
    if (!books.length) await saveWithoutResponse(deposit)
    const again = form.mutate(deposit)
    await settle()
    await answerDialog(isAnother)
    expect([Boolean(await again), books.length]).toEqual([isAnother, count])
  }
  // Without `findDuplicate`, the mutation is a change that can safely be repeated.
  form.reset()
  await saveWithoutResponse({})
  await form.mutate(mutation(100))
  expect(books).toHaveLength(4)
})

test.each([
  { what: 'takes its place', choice: 0, booked: [250] },
  { what: 'is another one', choice: 1, booked: [100, 250] },
  { what: 'waits', choice: -1, booked: [100] },
])(
  'after a lost response, a changed draft asks about the stored entry, which $what',
  async ({ choice, booked }) => {
    const { result: form } = onPage(() => useMutation({ single: true }))
    const deposit = (amount: number) => ({
      ...mutation(amount),
      undo: ({ id }: Trade, once: object) => call(deleteTrade, { id }, once),
    })
    // Two attempts without a response and with different amounts: finds the one that was stored.
    for (const [amount, end] of [
      [100, 'lost'],
      [175, 'dropped'],
    ] as const) {
      ends = [end, end, end, end]
      const lost = form.mutate(deposit(amount))
      await settle()
      await answerDialog(false)
      expect(await lost).toBeUndefined()
    }
    form.reset()
    const read = vi.fn(() => call(getTrades))
    const changed = form.mutate(async () => {
      await read()
      return deposit(250)
    })
    await settle()
    expect(openLayers.actionSheet?.title).toContain('现在核对到已经保存')
    openLayers.actionSheet!.close(choice)
    await settle()
    expect([Boolean(await changed), books.map(({ amount }) => amount)]).toEqual([choice >= 0, booked])
    // The deletion of the earlier entry isn't a change by another device.
    expect(read).toHaveBeenCalledOnce()
  },
)

test('undoes all entries that were stored together, even if an earlier attempt stored only the first', async () => {
  const made = [
    await call(createTrade, { body: { amount: 1 } }),
    await call(createTrade, { body: { amount: 2 } }),
  ]
  await call(deleteTrade, { id: made[0]!.id })
  await undoEach(made, { key: 'again' }, (id, context) => call(deleteTrade, { id }, context))
  expect(books).toEqual([])
})

test('saves a changed draft without a question if the previous one never arrived, or arrives too late', async () => {
  const { result: form } = onPage(() => useMutation())
  const deposit = (amount: number) => ({ ...mutation(amount), findDuplicate: findDuplicate(amount) })
  ends = ['dropped', 'dropped', 'dropped', 'dropped']
  let key: string | undefined
  const lost = form.mutate({
    ...deposit(100),
    send: (context) => call(createTrade, { body: { amount: 100 } }, { ...context, key: (key = context.key) }),
  })
  await settle()
  await answerDialog(false)
  await lost
  expect(await form.mutate(deposit(250))).toBeDefined()
  await expect(call(createTrade, { body: { amount: 100 } }, { key })).rejects.toBeDefined()
  expect(books.map(({ amount }) => amount)).toEqual([250])
})

test('without idempotency keys, sends a changed draft only after a warning that the previous one may be stored', async () => {
  keeps = false
  await call(getTrades)
  const { result: form } = onPage(() => useMutation())
  const findDuplicate = () => Promise.reject(new Error('offline'))
  ends = ['lost']
  const lost = form.mutate({ ...mutation(100), findDuplicate })
  await settle()
  await answerDialog(false)
  await lost
  for (const goesOn of [false, true]) {
    const changed = form.mutate({ ...mutation(250), findDuplicate })
    await settle()
    expect(openLayers.dialogs[0]?.title).toBe('刚才可能已经保存')
    await answerDialog(goesOn)
    expect([Boolean(await changed), books.length]).toEqual([goesOn, goesOn ? 2 : 1])
  }
})

test('without idempotency keys, the backend refuses a second entry that must be unique', async () => {
  keeps = false
  await call(getTrades)
  const { result: form } = onPage(() => useMutation())
  let isOffline = true
  const uniqueMutation = (amount: number) => ({
    ...mutation(amount),
    isUnique: true,
    findDuplicate: () => (isOffline ? Promise.reject(new Error('offline')) : findDuplicate(amount)()),
  })
  ends = ['lost']
  const lost = form.mutate(uniqueMutation(100))
  await settle()
  await answerDialog(false)
  await lost
  isOffline = false
  ends = [422]
  await form.mutate(uniqueMutation(250))
  expect([openLayers.actionSheet, openLayers.toast?.title]).toEqual([undefined, '份额不足'])
})

test('the answer to the last question may change the draft, which can be retried', async () => {
  const { result: form } = onPage(() => useMutation())
  let amount = 100
  const entry = () => ({
    ...mutation(amount),
    get draft() {
      return { amount }
    },
    check: async () => (amount = 80) > 0,
    send: (context: object) => call(createTrade, { body: { amount } }, context),
  })
  ends = ['lost', 'lost', 'lost', 'lost']
  const first = form.mutate(entry())
  await settle()
  await answerDialog(false)
  await first
  await form.mutate(entry())
  expect(books).toEqual([{ id: '1', amount: 80 }])
})

test('shows the reason of a refusal, and remembers nothing', async () => {
  const { result: form } = onPage(() => useMutation({ single: true }))
  ends = [422]
  expect(await form.mutate(mutation(100))).toBeUndefined()
  expect([openLayers.toast?.title, form.isSubmitDisabled.value]).toEqual(['份额不足', false])
})

test('shows the error code of a refusal, which the user can send to support', async () => {
  const { result: form } = onPage(() => useMutation())
  ends = ['E512']
  await form.mutate(mutation(100))
  expect(openLayers.dialogs).toMatchObject([
    { title: '暂停服务', content: '正在维护\n\n错误代码 E512', cancelText: '复制' },
  ])
})

test('shows only the detail of an internal error', async () => {
  const { result: form } = onPage(() => useMutation())
  ends = ['internal']
  await form.mutate(mutation(100))
  expect([openLayers.toast?.title, openLayers.dialogs]).toEqual(['份额不足', []])
})

test('without idempotency keys, looks for the entry before a retry', async () => {
  keeps = false
  await call(getTrades)
  const { result: form } = onPage(() => useMutation())
  ends = ['lost']
  const allowDuplicate = vi.fn(async () => false)
  const written = await form.mutate({ ...mutation(100), findDuplicate: findDuplicate(100), allowDuplicate })
  expect([written, books.length]).toEqual([{ response: undefined }, 1])
  expect(
    await form.mutate({ ...mutation(100), findDuplicate: findDuplicate(100), allowDuplicate }),
  ).toBeUndefined()
  expect([allowDuplicate.mock.calls.length, books.length]).toEqual([1, 1])
})

test('if that search fails, only refuses a retry whose previous attempt may be stored', async () => {
  keeps = false
  await call(getTrades)
  const { result: form } = onPage(() => useMutation())
  const unread = { ...mutation(100), findDuplicate: () => Promise.reject(new Error('offline')) }
  expect(await form.mutate(unread)).toBeDefined()
  ends = [422]
  await form.mutate(unread)
  expect(await form.mutate(unread)).toBeDefined()

  ends = ['lost']
  const lost = form.mutate(unread)
  await settle()
  await answerDialog(false)
  expect([await lost, books.length]).toEqual([undefined, 3])
  const again = form.mutate(unread)
  await settle()
  await answerDialog(false)
  expect([await again, books.length]).toEqual([undefined, 3])
  await form.mutate(mutation(100))
  expect(books).toHaveLength(4)
})

test('saves nothing in the ledger of another user who signs in during the search for duplicates', async () => {
  const { result: form } = onPage(() => useMutation())
  const written = form.mutate({
    ...mutation(100),
    async findDuplicate() {
      useUserStore().setAuth('other token', { id: 'ben' })
      throw new Error('another session has begun')
    },
    allowDuplicate: async () => false,
  })
  await settle()
  expect([await written, books]).toEqual([undefined, []])
})

test("a reopened form isn't disabled by what it has saved before", async () => {
  const { result: form } = onPage(() => useMutation({ single: true }))
  letGo = () => {}
  const written = form.mutate(mutation(100))
  await flushPromises()
  form.reset()
  letGo()
  await settle()
  expect([await written, form.isSubmitDisabled.value, books.length]).toEqual([undefined, false, 1])
})

test("doesn't call back a page that was left, but updates the others", async () => {
  const { result: form, leave } = onPage(() => useMutation())
  letGo = () => {}
  const onSuccess = vi.fn()
  const written = form.mutate({ ...mutation(100), onSuccess })
  await flushPromises()
  leave()
  letGo()
  await settle()
  expect([await written, onSuccess.mock.calls]).toEqual([undefined, [[{ id: '1', amount: 100 }]]])
})
