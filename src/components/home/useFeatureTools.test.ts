import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { setTransport } from '@/platform/http'
import { openHomeTool } from '@/services/home/homeTools'
import { useUserStore } from '@/stores/user'
import { clearQueryCache } from '@/utils/queryCache'
import { expectConsole } from '../../../tests/expectConsole'
import { onPage } from '../../../tests/onPage'
import { useFeatureTools } from './useFeatureTools'

let response: Response

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 11, 1), toFake: ['Date'] })
  expectConsole('[Pages]')
  setActivePinia(createPinia())
  useUserStore().setAuth('token', { id: 'ann' })
  response = Response.json({ visible: false })
  setTransport(({ url }) =>
    url.endsWith('/daily-quote/entry') ? response.clone() : Response.json({ settings: {} }),
  )
})
afterEach(() => {
  useUserStore().logout()
  setTransport()
  vi.useRealTimers()
})

async function open() {
  const page = onPage(() => useFeatureTools())
  const keys = () => page.result.tools.value.map(({ key }) => key)
  const first = keys()
  await flushPromises()
  return { ...page, first, keys }
}

test('omits a tool that the backend hides, also at the next start and offline', async () => {
  const { first, keys } = await open()
  expect([first.length, keys().length]).toEqual([11, 10])
  expect(keys()).not.toContain('daily_quote')

  clearQueryCache()
  response = new Response('{}', { status: 400 })
  const restarted = await open()
  expect([restarted.first, restarted.keys()]).toEqual([keys(), keys()])
  useUserStore().setAuth('token', { id: 'ben' })
  expect(restarted.keys()).toContain('daily_quote')
})

test("a tool that was opened isn't marked as new when its page is shown again", async () => {
  const { result, hide, show } = await open()
  const goals = () => result.tools.value.find(({ key }) => key === 'goal_account')
  expect(goals()?.isNew).toBe(true)
  hide()
  openHomeTool(goals())
  show()
  expect(goals()?.isNew).toBe(false)
})
