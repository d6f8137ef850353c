import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { shallowRef } from 'vue'
import { openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { featureCatalogue, type HomeToolsConfig } from '@/services/home/toolCatalogue'
import { useHomeOrder } from './useHomeOrder'

let sent: HomeToolsConfig[]
let answer: (status: number) => Promise<void>

beforeEach(() => {
  setActivePinia(createPinia())
  vi.spyOn(console, 'error').mockImplementation(() => {})
  sent = []
  setTransport(async (request) => {
    sent.push(((await request.json()) as { value: HomeToolsConfig }).value)
    return new Promise((resolve) => {
      answer = async (status) => {
        resolve(new Response('{}', { status }))
        await flushPromises()
      }
    })
  })
})
afterEach(() => {
  setTransport()
  vi.restoreAllMocks()
})

test('while an order is being saved only the latest of the next ones waits', async () => {
  const { homeTools, reorder } = useHomeOrder(shallowRef(null), shallowRef(featureCatalogue))
  const leadWith = (place: number) => {
    const [lead] = homeTools.value.slice(place)
    void reorder([lead!, ...homeTools.value.filter((tool) => tool !== lead)])
    return lead!.key
  }
  const orders = [leadWith(3), leadWith(5), leadWith(7)]
  await flushPromises()
  expect(homeTools.value[0]?.key).toBe(orders[2])
  expect(sent).toHaveLength(1)

  await answer(200)
  expect(sent.map(({ visible }) => visible?.[0])).toEqual([orders[0], orders[2]])
  await answer(500)
  expect(openLayers.toast?.title).toBe('保存失败，可能不会保留')
  expect(homeTools.value[0]?.key).toBe(orders[2])
})

test('a second row halves the pages, and goes with the order in one setting', async () => {
  const config = shallowRef<HomeToolsConfig | null>({ visible: ['recurring'] })
  const { homeTools, pageCount, rows, setRows } = useHomeOrder(config, shallowRef(featureCatalogue))
  expect([homeTools.value.length, pageCount.value]).toEqual([11, 3])
  void setRows(2)
  void setRows(2)
  await flushPromises()
  expect([rows.value, pageCount.value]).toEqual([2, 2])
  expect(sent).toEqual([{ visible: ['recurring'], rowsPerPage: 2 }])
  await answer(200)
})
