import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { hideToast, openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { useUserStore } from '@/stores/user'
import { analytics } from '@/utils/analytics'
import { expectConsole } from '../../../tests/expectConsole'
import { onPage } from '../../../tests/onPage'
import { useCatalogueSearch } from './useCatalogueSearch'

/** The requested keywords, each with a function that sends the response. */
let asked: { keyword: string; answer: (count: number | 'refused') => Promise<void> }[]
const typingPause = 500

beforeEach(() => {
  vi.useFakeTimers()
  expectConsole('[toast:error]')
  hideToast()
  setActivePinia(createPinia())
  useUserStore().setAuth('token', { id: 'ann' })
  asked = []
  setTransport(async (request) => {
    const keyword = new URL(request.url).searchParams.get('keyword') ?? ''
    const count = await new Promise<number | 'refused'>((resolve) =>
      asked.push({
        keyword,
        async answer(found) {
          resolve(found)
          await vi.advanceTimersByTimeAsync(0)
          await flushPromises()
        },
      }),
    )
    if (count === 'refused') return Response.json({}, { status: 400 })
    return Response.json(Array.from({ length: count }, (_, index) => ({ id: `${keyword}${index}` })))
  })
})
afterEach(() => {
  useUserStore().logout()
  setTransport()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

function open() {
  const { result } = onPage(() => useCatalogueSearch())
  return {
    ...result,
    async type(text: string, pause = typingPause) {
      result.keyword.value = text
      await vi.advanceTimersByTimeAsync(pause)
    },
    stands: () => [result.results.state.value, result.found.value.map(({ id }) => id)],
  }
}

test('searches for at least one letter or three digits, when the user pauses', async () => {
  const { type, stands } = open()
  for (const text of ['6', '60', ' ', '60 ']) {
    await type(text)
    expect(stands()).toEqual(['idle', []])
  }
  await type('600', typingPause - 1)
  expect([stands(), asked]).toEqual([['waiting', []], []])
  await type('600 ', 1)
  expect(asked.map(({ keyword }) => keyword)).toEqual(['600'])
  await type('a')
  expect(asked.at(-1)?.keyword).toBe('a')
})

test('ignores a late response for an earlier keyword', async () => {
  const { type, stands } = open()
  await type('600')
  await type('6005')
  await asked[1]!.answer(1)
  expect(stands()).toEqual(['ready', ['60050']])
  await asked[0]!.answer(2)
  expect(stands()).toEqual(['ready', ['60050']])
  // While the user types the next keyword, there are no results.
  await type('60', 0)
  expect(stands()).toEqual(['idle', []])
  await type('600', 0)
  expect(stands()).toEqual(['waiting', []])
  await vi.advanceTimersByTimeAsync(typingPause)
  expect([stands(), asked.length]).toEqual([['ready', ['6000', '6001']], 2])
})

test('reports a failed search and retries it, unless the keyword has changed', async () => {
  const track = vi.spyOn(analytics, 'track')
  const { type, search, stands } = open()
  await type('600')
  await type('700')
  await asked[0]!.answer('refused')
  expect([stands(), openLayers.toast]).toEqual([['waiting', []], undefined])
  await asked[1]!.answer('refused')
  expect([stands(), openLayers.toast?.title]).toEqual([['failed', []], '获取系统资产失败'])
  search()
  expect(stands()).toEqual(['waiting', []])
  await vi.advanceTimersByTimeAsync(0)
  await asked[2]!.answer(100)
  expect(stands()[0]).toBe('ready')
  expect(track.mock.calls.map(([event, facts]) => [event, facts])).toMatchObject([
    ['system_asset_search', { keyword: '700', status: 'error', search_seq: 1 }],
    ['system_asset_search', { keyword: '700', status: 'ok', search_seq: 2, result_overflow: true }],
  ])
})
