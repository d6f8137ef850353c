import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { h } from 'vue'
import { get, queryParams, record } from '@/api/endpoint'
import { useInfiniteQuery } from '@/composables/useInfiniteQuery'
import { setTransport } from '@/platform/http'
import { afterFrame } from '@/platform/window'
import { useUserStore } from '@/stores/user'
import { expectConsole } from '../../../../tests/expectConsole'
import { openPage } from '../../../../tests/openPage'
import ListEnd from './list-end.vue'

const getRows = get(
  '/transactions/rows',
  record<{ items: { id: number }[]; total: number }>('items'),
  queryParams<{ skip?: number; limit?: number }>(),
)

/** How many pages of rows were requested. */
let requests: number
let fails: boolean
let list: ReturnType<typeof useInfiniteQuery<typeof getRows>>
const rows = () => list?.items.value.length ?? 0

beforeEach(() => {
  setActivePinia(createPinia())
  useUserStore().setAuth('token', { id: 'ann' })
  requests = 0
  fails = false
  setTransport(async ({ url }) => {
    if (url.includes(getRows.path)) requests += 1
    if (fails) return Response.json({}, { status: 400 })
    const query = new URL(url).searchParams
    const items = Array.from({ length: Number(query.get('limit')) }, (_, id) => ({
      id: Number(query.get('skip')) + id,
    }))
    return Response.json({ items, total: 200 })
  })
})
afterEach(() => {
  vi.restoreAllMocks()
  setTransport()
})

const openList = () =>
  openPage('pages/home/home', {
    setup() {
      list = useInfiniteQuery(getRows, () => ({}))
      return () => h(ListEnd, { list })
    },
  })
/** By the second frame, the component has checked whether the screen is full. */
async function settle() {
  for (let frame = 0; frame < 2; frame++) await new Promise<void>((resolve) => void afterFrame(resolve))
  await flushPromises()
}

test('loads further pages without scrolling until the screen is full, and at the end after a reload', async () => {
  vi.spyOn(HTMLElement.prototype, 'clientHeight', 'get').mockReturnValue(3000)
  vi.spyOn(HTMLElement.prototype, 'scrollHeight', 'get').mockImplementation(() => Math.max(3000, rows() * 70))
  const app = await openList()
  await vi.waitFor(() => expect(rows()).toBe(60))
  await settle()
  expect(rows()).toBe(60)

  // The user scrolls to the end while the list reloads.
  vi.spyOn(HTMLElement.prototype, 'scrollTop', 'get').mockReturnValue(1200)
  await list.reload()
  await vi.waitFor(() => expect(rows()).toBe(80))
  app.unmount()
})

test('after a failure, loads the next page when the user scrolls to the end again, not before', async () => {
  expectConsole('[/transactions/rows]')
  let scrollTop = 0
  vi.spyOn(HTMLElement.prototype, 'clientHeight', 'get').mockReturnValue(1000)
  vi.spyOn(HTMLElement.prototype, 'scrollTop', 'get').mockImplementation(() => scrollTop)
  // The retry row is higher than the text that it replaces.
  const height = () => rows() * 70 + (list?.moreFailed.value ? 30 : 0)
  vi.spyOn(HTMLElement.prototype, 'scrollHeight', 'get').mockImplementation(height)
  const app = await openList()
  const scrollTo = async (top: number) => {
    scrollTop = top
    await app.get('.page-scroller').trigger('scroll')
    await settle()
  }
  await settle()
  fails = true
  await scrollTo(400)
  expect([requests, list.moreFailed.value]).toEqual([2, true])
  await scrollTo(430)
  expect(requests).toBe(2)

  fails = false
  await scrollTo(0)
  await scrollTo(430)
  expect([requests, rows()]).toEqual([3, 40])
  app.unmount()
})
