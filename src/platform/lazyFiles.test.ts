import { afterEach, expect, test, vi } from 'vitest'
import { fetchFiles } from './lazyFiles'

afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

test('fetches a file again only if that failed', async () => {
  const asked: string[] = []
  let isOnline = false
  vi.stubGlobal('fetch', async (address: string) => {
    asked.push(address)
    return new Response('', { status: isOnline || address === '/page.css' ? 200 : 503 })
  })
  const files = ['/page.js', '/page.css']
  await expect(fetchFiles(files)).rejects.toThrow('/page.js: 503')
  isOnline = true
  await fetchFiles(files)
  await fetchFiles(files)
  expect(asked).toEqual(['/page.js', '/page.css', '/page.js'])
})

test('gives up a file that never arrives', async () => {
  vi.spyOn(AbortSignal, 'timeout').mockReturnValue(AbortSignal.abort())
  const deadConnection = (_address: string, options?: RequestInit) =>
    new Promise((_, reject) => options?.signal?.aborted && reject(new Error('aborted')))
  vi.stubGlobal('fetch', deadConnection)
  await expect(fetchFiles(['/other-page.js'])).rejects.toThrow('aborted')
})
