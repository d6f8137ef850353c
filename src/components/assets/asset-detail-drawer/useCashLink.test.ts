import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Asset } from '@/api/assets'
import { setTransport } from '@/platform/http'
import { useUserStore } from '@/stores/user'
import { expectConsole } from '../../../../tests/expectConsole'
import { onPage } from '../../../../tests/onPage'
import { useCashLink } from './useCashLink'
import { useShownHolding } from './useShownHolding'

beforeEach(() => {
  expectConsole('[Write]')
  setActivePinia(createPinia())
  useUserStore().setAuth('token', { id: 'me' })
})
afterEach(() => {
  useUserStore().logout()
  setTransport()
})

const record = (id: string, more: Partial<Asset> = {}): Asset => ({
  id,
  portfolio_id: 'p',
  name: id,
  system_asset_id: 's',
  original_currency: 'CNY',
  ...more,
})
const idOf = (url: string) => /assets\/(\w+)/.exec(url)?.[1] ?? ''

const startLink = () =>
  onPage(() => {
    const holding = useShownHolding()
    return { opened: holding.opened, link: useCashLink(holding) }
  }).result

test("keeps the previous choice if a fund can't be linked", async () => {
  let stored = 'cash'
  setTransport(async (request) => {
    const isLink = request.url.endsWith('/link')
    if (request.method === 'PUT') {
      if (!isLink) return new Response('{"detail":"不能关联自己"}', { status: 400 })
      stored = ((await request.json()) as { mode: string }).mode
    }
    if (isLink) return Response.json({ mode: stored })
    return Response.json(request.url.includes('/cash/') ? [] : record(idOf(request.url)))
  })

  const { opened, link } = startLink()
  opened.value = record('a')
  await flushPromises()
  expect(link.text.value).toBe('现金账户')

  const linked = link.choose({ kind: 'asset', id: 'b' }, record('b'))
  expect(link.text.value).toBe('b')
  await linked
  await flushPromises()
  expect([stored, link.text.value]).toEqual(['cash', '现金账户'])
})

test("never shows another holding's link, nor an old response after a new choice", async () => {
  const modes: Record<string, string> = { a: 'cash', b: 'asset' }
  /** Pending responses, each with the links at the time of its request. */
  const reads: (() => void)[] = []
  const respondToReads = async () => {
    reads.splice(0).forEach((resolve) => resolve())
    await flushPromises()
  }
  setTransport(async (request) => {
    const id = idOf(request.url)
    if (!request.url.endsWith('/link'))
      return Response.json(request.url.includes('/cash/') ? [] : (known[id] ?? null))
    if (request.method === 'PUT') modes[id] = ((await request.json()) as { mode: string }).mode
    const response = Response.json({ mode: modes[id], linked_asset_name: id === 'b' ? '活期备用' : '' })
    if (request.method === 'GET') await new Promise<void>((resolve) => reads.push(resolve))
    return response
  })
  const known: Record<string, Asset> = {
    a: record('a'),
    b: record('b', { linked_asset_id: 'c', linked_asset_name: '活期备用' }),
  }

  const { opened, link } = startLink()
  opened.value = known.a
  await flushPromises()
  expect(link.text.value).toBe('--')
  await respondToReads()
  expect(link.text.value).toBe('现金账户')

  opened.value = known.b
  await flushPromises()
  expect(link.text.value).toBe('活期备用')

  const chosen = link.choose({ kind: 'none' })
  await respondToReads()
  await chosen
  expect(link.text.value).toBe('未关联')
  await respondToReads()
  expect(link.text.value).toBe('未关联')
})

test("says that a link couldn't be loaded, and retries on a tap", async () => {
  let isDown = true
  setTransport(async ({ url }) => {
    if (url.endsWith('/link')) return Response.json({ mode: 'none' }, { status: isDown ? 400 : 200 })
    return Response.json(url.includes('/cash/') ? [] : record(idOf(url)))
  })
  const { opened, link } = startLink()
  opened.value = record('a')
  await flushPromises()
  expect(link.text.value).toBe('未能读取，点击重试')
  isDown = false
  await link.reload()
  expect(link.text.value).toBe('未关联')
})

test('follows the global setting if the response names no mode', async () => {
  setTransport(async ({ url }) => {
    if (url.endsWith('/link')) return Response.json({ global_active: true, global_link_mode: 'auto' })
    return Response.json(url.includes('/cash/') ? [] : record(idOf(url)))
  })
  const { opened, link } = startLink()
  opened.value = record('a')
  await flushPromises()
  expect(link.text.value).toBe('现金账户（自动）')
})

test('offers the cash account of a currency before it exists', async () => {
  setTransport(async ({ url }) => {
    if (url.endsWith('/link')) return Response.json({ mode: 'inherit' })
    return Response.json(
      url.includes('/cash/') ? [] : record(idOf(url), { original_currency: 'HKD', linked_asset_id: 'b' }),
    )
  })
  const { opened, link } = startLink()
  opened.value = record('a')
  await flushPromises()
  expect(link.cashAccount.value).toMatchObject({ id: '', currency: 'HKD' })
})
