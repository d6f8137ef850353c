import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, expect, test, vi } from 'vitest'
import { h } from 'vue'
import { get, queryParams, record } from '@/api/endpoint'
import { useInfiniteQuery } from '@/composables/useInfiniteQuery'
import { setTransport } from '@/platform/http'
import { afterFrame } from '@/platform/window'
import { useUserStore } from '@/stores/user'
import { openPage } from '../../../../tests/openPage'
import ListEnd from './list-end.vue'

const getRows = get(
  '/transactions/rows',
  record<{ items: { id: number }[]; total: number }>('items'),
  queryParams<{ skip?: number; limit?: number }>(),
)

afterEach(() => {
  vi.restoreAllMocks()
  setTransport()
})

test('loads further pages without scrolling until the screen is full, and at the end after a reload', async () => {
  setActivePinia(createPinia())
  useUserStore().setAuth('token', { id: 'ann' })
  setTransport(async ({ url }) => {
    const query = new URL(url).searchParams
    const items = Array.from({ length: Number(query.get('limit')) }, (_, id) => ({
      id: Number(query.get('skip')) + id,
    }))
    return Response.json({ items, total: 200 })
  })
  let rows = () => 0
  let reload = async () => true
  vi.spyOn(HTMLElement.prototype, 'clientHeight', 'get').mockReturnValue(3000)
  vi.spyOn(HTMLElement.prototype, 'scrollHeight', 'get').mockImplementation(() => Math.max(3000, rows() * 70))
  const app = await openPage('pages/home/home', {
    setup() {
      const list = useInfiniteQuery(getRows, () => ({}))
      rows = () => list.items.value.length
      reload = list.reload
      return () => h(ListEnd, { list })
    },
  })
  await vi.waitFor(() => expect(rows()).toBe(60))
  // By the second frame, the component has checked whether the screen is full.
  for (let frame = 0; frame < 2; frame++) await new Promise<void>((resolve) => void afterFrame(resolve))
  await flushPromises()
  expect(rows()).toBe(60)

  // The user scrolls to the end while the list reloads.
  vi.spyOn(HTMLElement.prototype, 'scrollTop', 'get').mockReturnValue(1200)
  await reload()
  await vi.waitFor(() => expect(rows()).toBe(80))
  app.unmount()
})
