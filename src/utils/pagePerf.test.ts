import { afterEach, beforeEach, expect, test, vi } from 'vitest'

type Sampler = typeof import('./pagePerf')

let sampler: Sampler
let uploads: Record<string, unknown>[][]

beforeEach(async () => {
  vi.useFakeTimers()
  vi.resetModules()
  const received: typeof uploads = (uploads = [])
  const { setTransport } = await import('@/platform/http')
  setTransport(async (request) => {
    received.push((await request.json()).events)
    return new Response('{}')
  })
  sampler = await import('./pagePerf')
  sampler.initPagePerf({ getContext: () => ({ session_id: 's' }) })
})
afterEach(() => {
  vi.clearAllTimers()
  vi.useRealTimers()
})

const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms)
/** All measurements so far. */
async function records() {
  sampler.reportPagePerf()
  sampler.flushPagePerf()
  await wait(1)
  return uploads.flat()
}

test('requests within three seconds belong to the page', async () => {
  sampler.startPagePerf('/a')
  const shown = Date.now()
  const call = (from: number, to: number, url = '/assets', isPrefetch = false) =>
    sampler.recordPagePerfApi(shown + from, shown + to, { url, isPrefetch })
  call(-5, 10)
  call(100, 600)
  call(400, 1900)
  call(3001, 3010)
  call(500, 2900, '/assets', true)
  call(5, 2900, 'http://host/api/v1/analytics/session/start?x')
  await wait(3000)
  call(2900, 3100)
  expect(await records()).toMatchObject([
    { page_path: '/a', api_ms: 1800, api_count: 2, api_slow_count: 1, nav_ms: null, timestamp: shown },
  ])
})

test('measures a page that is opened repeatedly once a minute', async () => {
  sampler.startPagePerf('/a')
  await wait(20_000)
  sampler.startPagePerf('/a')
  await wait(59_000)
  sampler.startPagePerf('/a')
  await wait(70_000)
  sampler.startPagePerf('/a')
  expect(await records()).toMatchObject([
    { page_path: '/a', api_ms: null, api_count: 0 },
    { page_path: '/a' },
  ])
})

test('sends the measurements after five pages, and at most 300 per start', async () => {
  for (let page = 0; page < 6; page++) sampler.startPagePerf(`/${page}`)
  await wait(1)
  expect(uploads.map((upload) => upload.length)).toEqual([5])
  for (let page = 6; page < 320; page++) sampler.startPagePerf(`/${page}`)
  expect(await records()).toHaveLength(300)
})

test('includes the navigation to a page, unless it was long ago', async () => {
  const { navigateBack } = await import('@/platform/pages')
  void navigateBack()
  await wait(200)
  sampler.startPagePerf('/soon')
  void navigateBack()
  await wait(10_001)
  sampler.startPagePerf('/late')
  sampler.startPagePerf('/by-itself')
  expect((await records()).map((record) => record.nav_ms)).toEqual([200, null, null])
})

test('requests before the page is named belong to it', async () => {
  const { installPages, navigateTo, openFirstPage } = await import('@/platform/pages')
  const { memoryHistory } = await import('@/platform/pageHistory')
  const routes = ['first', 'second'].map((path) => ({ path, title: path, load: async () => ({}) }))
  installPages({ routes, history: memoryHistory('') })
  const call = () => sampler.recordPagePerfApi(Date.now(), Date.now() + 100, { url: '/assets' })
  await openFirstPage('first')
  call()
  await wait(50)
  sampler.startPagePerf('/first')
  call()
  await navigateTo('second')
  call()
  // The page's name is only known when its data has arrived.
  await wait(4000)
  sampler.startPagePerf('/second')
  expect(await records()).toMatchObject([
    { page_path: '/first', api_count: 2 },
    { page_path: '/second', api_count: 1 },
  ])
})
