import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { shallowRef } from 'vue'
import { get, noContent, post, queryParams, record } from '@/api/endpoint'
import { setTransport } from '@/platform/http'
import { useUserStore } from '@/stores/user'
import { call } from '@/utils/call'
import { expectConsole } from '../../tests/expectConsole'
import { onPage } from '../../tests/onPage'
import { useInfiniteQuery } from './useInfiniteQuery'

interface Slice {
  items: { id: number }[]
  total: number
}
const getRows = get(
  '/transactions/rows',
  record<Slice>('items'),
  queryParams<{ type?: string; skip?: number; limit?: number }>(),
)
const getPages = get(
  '/transactions/pages',
  record<{ records: Slice['items'] }>('records'),
  queryParams<{ page: number; size: number }>(),
)
const getCountedPages = get(
  '/transactions/counted',
  record<Slice>('items'),
  queryParams<{ page: number; size: number }>(),
)
const book = post('/transactions/', noContent)

/** Newest first. */
let rows: number[]
let fails: boolean
const type = shallowRef<string>()

beforeEach(() => {
  expectConsole('[/transactions/rows]')
  setActivePinia(createPinia())
  useUserStore().setAuth('token', { id: 'ann' })
  type.value = undefined
  rows = Array.from({ length: 50 }, (_, index) => 50 - index)
  fails = false
  setTransport(async (request) => {
    if (request.method === 'POST') {
      rows.unshift(rows.length + 1)
      return new Response('')
    }
    if (fails) return Response.json({}, { status: 400 })
    const query = new URL(request.url).searchParams
    const page = Number(query.get('page'))
    const size = Number(query.get('size'))
    if (page) {
      const shown = rows.slice((page - 1) * size, page * size).map((id) => ({ id }))
      const isCounted = request.url.includes('/counted')
      return Response.json(isCounted ? { items: shown, total: rows.length } : { records: shown })
    }
    const skip = Number(query.get('skip'))
    const limit = Number(query.get('limit'))
    const found = rows.filter((id) => query.get('type') !== 'even' || id % 2 === 0)
    return Response.json({
      items: found.slice(skip, skip + limit).map((id) => ({ id })),
      total: found.length,
    })
  })
})
afterEach(() => {
  useUserStore().logout()
  setTransport()
})

const open = () => onPage(() => useInfiniteQuery(getRows, () => ({ type: type.value }))).result
const ids = (list: ReturnType<typeof open>) => list.items.value.map(({ id }) => id)

test('loads page after page without duplicates', async () => {
  const list = open()
  await flushPromises()
  expect([ids(list).length, list.total.value, list.hasMore.value]).toEqual([20, 50, true])
  // Another device adds an entry, so that all rows move down by one.
  rows.unshift(51)
  await list.loadMore()
  expect(ids(list)).toEqual(Array.from({ length: 39 }, (_, index) => 50 - index))
})

test('keeps the rows if the next page fails, and reports that until a refresh or another filter succeeds', async () => {
  const list = open()
  await flushPromises()
  fails = true
  await list.loadMore()
  expect([ids(list).length, list.moreFailed.value]).toEqual([20, true])
  await list.reload()
  expect([ids(list).length, list.moreFailed.value]).toEqual([20, true])
  fails = false
  await list.reload()
  expect([ids(list).length, list.moreFailed.value]).toEqual([20, false])

  fails = true
  await list.loadMore()
  fails = false
  type.value = 'even'
  await flushPromises()
  expect([ids(list).length, list.moreFailed.value]).toEqual([20, false])
})

test('refetches as many rows after a write, and starts at the top with another filter', async () => {
  const list = open()
  await flushPromises()
  await list.loadMore()
  await call(book)
  await flushPromises()
  expect(ids(list)).toEqual(Array.from({ length: 40 }, (_, index) => 51 - index))
  type.value = 'even'
  await flushPromises()
  expect([ids(list).length, ids(list)[0], list.total.value]).toEqual([20, 50, 25])
})

test("without a total in the response, loads more until a page isn't full", async () => {
  rows = rows.slice(0, 40)
  const { result: list } = onPage(() => useInfiniteQuery(getPages, () => ({}), { byPage: 'size' }))
  await flushPromises()
  const seen = []
  for (let round = 0; round < 3; round++) {
    seen.push([list.items.value.length, list.hasMore.value])
    await list.loadMore()
  }
  expect(seen).toEqual([
    [20, true],
    [40, true],
    [40, false],
  ])
})

test.each([
  ['came', () => rows.unshift(52, 51)],
  ['left', () => rows.splice(3, 5)],
])('skips no row if others %s on another device', async (_, change) => {
  const options = { byPage: 'size' } as const
  const { result: list } = onPage(() => useInfiniteQuery(getCountedPages, () => ({}), options))
  await flushPromises()
  change()
  while (list.hasMore.value) await list.loadMore()
  const below = rows.filter((id) => id <= 50)
  expect(list.items.value.map(({ id }) => id)).toEqual(below)
})
