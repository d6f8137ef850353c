// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { setTransport } from '@/platform/http'
import { useUserStore } from '@/stores/user'
import { expectConsole } from '../../../tests/expectConsole'
import { markNewTools, openHomeTool } from './homeTools'
import { featureCatalogue } from './toolCatalogue'

const user = { id: 'first' }
const day = 86_400_000

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 11, 1) })
  expectConsole('[Pages]')
  setActivePinia(createPinia())
  setTransport(() => new Response('{}'))
})
afterEach(() => {
  setTransport()
  vi.useRealTimers()
})

test('a tool is new for thirty days, or until the user opens it', () => {
  const isNew = (at: number, who = user) => {
    vi.setSystemTime(at)
    return markNewTools(featureCatalogue, who)[0]!.isNew
  }
  const last = Date.UTC(2026, 10, 8) + 30 * day
  expect([isNew(Date.UTC(2026, 9, 1)), isNew(last), isNew(last + 1)]).toEqual([true, true, false])

  const quote = featureCatalogue[0]!
  openHomeTool(quote)
  expect(isNew(last)).toBe(true)
  useUserStore().setAuth('token', user)
  openHomeTool(quote)
  expect([isNew(last), isNew(last, { id: 'second' })]).toEqual([false, true])
})
