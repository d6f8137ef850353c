import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { shallowRef } from 'vue'
import { useHomeChoices } from '@/components/home/useHomeChoices'
import { openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { featureCatalogue, type HomeToolsConfig } from '@/services/home/toolCatalogue'
import { useUserStore } from '@/stores/user'
import { expectConsole } from '../../../../tests/expectConsole'
import { onPage } from '../../../../tests/onPage'
import { useHomeOrder } from './useHomeOrder'

let stored: HomeToolsConfig | undefined
let sent: HomeToolsConfig[]
let respond: (status: number) => Promise<void>

beforeEach(() => {
  setActivePinia(createPinia())
  useUserStore().setAuth('token', { id: 'ann' })
  expectConsole('[Home]')
  stored = undefined
  sent = []
  setTransport(async (request) => {
    if (request.method === 'GET') return Response.json({ settings: { home_tools_config: stored } })
    const { settings } = (await request.json()) as { settings: { home_tools_config: HomeToolsConfig } }
    sent.push(settings.home_tools_config)
    return new Promise((resolve) => {
      respond = async (status) => {
        if (status === 200) stored = settings.home_tools_config
        resolve(new Response('{}', { status }))
        await flushPromises()
      }
    })
  })
})
afterEach(() => {
  useUserStore().logout()
  setTransport()
})

async function open() {
  const { result } = onPage(() => useHomeOrder(useHomeChoices(), shallowRef(featureCatalogue)))
  await flushPromises()
  return result
}

test('during a save only the latest of several changes is queued', async () => {
  const { homeTools, reorder } = await open()
  const moveToFront = (place: number) => {
    const [lead] = homeTools.value.slice(place)
    void reorder([lead!, ...homeTools.value.filter((tool) => tool !== lead)])
    return lead!.key
  }
  const orders = [moveToFront(3), moveToFront(5), moveToFront(7)]
  await flushPromises()
  expect(homeTools.value[0]?.key).toBe(orders[2])
  expect(sent).toHaveLength(1)

  await respond(200)
  expect(sent.map(({ visible }) => visible?.[0])).toEqual([orders[0], orders[2]])
  await respond(400)
  expect(openLayers.toast?.title).toBe('保存失败，可能不会保留')
  expect(homeTools.value[0]?.key).toBe(orders[2])
})

test('a second row halves the number of pages, and is stored with the order', async () => {
  stored = { visible: ['recurring'] }
  const { homeTools, pageCount, rows, setRows } = await open()
  expect([homeTools.value.length, pageCount.value]).toEqual([11, 3])
  void setRows(2)
  void setRows(2)
  await flushPromises()
  expect([rows.value, pageCount.value]).toEqual([2, 2])
  expect(sent).toEqual([{ visible: ['recurring'], rowsPerPage: 2 }])
  await respond(200)
})
