import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { effectScope, type EffectScope } from 'vue'
import { setTransport } from '@/platform/http'
import type { AssetDrawerItem } from '@/services/assets/assetDrawer'
import { useCashLink } from './useCashLink'
import { useShownHolding } from './useShownHolding'

let scope: EffectScope
beforeEach(() => {
  setActivePinia(createPinia())
  scope = effectScope()
})
afterEach(() => {
  scope.stop()
  setTransport()
})

const record = (id: string, more: Partial<AssetDrawerItem> = {}) =>
  ({ id, original_currency: 'CNY', ...more }) as AssetDrawerItem

function startLink() {
  const holding = scope.run(() => useShownHolding(() => {}))!
  return { item: holding.item, link: scope.run(() => useCashLink(holding))! }
}

test('a fund that can’t be linked leaves the former choice in force', async () => {
  let stored = 'cash'
  setTransport(async (request) => {
    const isLink = request.url.endsWith('/link')
    if (request.method === 'PUT') {
      if (!isLink) return new Response('{"detail":"不能关联自己"}', { status: 400 })
      stored = ((await request.json()) as { mode: string }).mode
    }
    return new Response(JSON.stringify(isLink ? { mode: stored } : []))
  })

  const { item, link } = startLink()
  item.value = record('a')
  await flushPromises()
  expect(link.text.value).toBe('现金账户')

  await link.linkAsset('b')
  await flushPromises()
  expect([stored, link.text.value]).toEqual(['cash', '现金账户'])
})

test('the link of one holding never shows with another, nor an old answer after a new choice', async () => {
  const reads = new Map<string, (answer: object) => void>()
  setTransport(async ({ url, method }) => {
    const id = /assets\/(\w+)\/link/.exec(url)?.[1]
    if (!id) return new Response('[]')
    if (method === 'PUT') return new Response('{"mode":"none"}')
    return new Response(JSON.stringify(await new Promise((resolve) => reads.set(id, resolve))))
  })

  const { item, link } = startLink()
  item.value = record('a')
  await flushPromises()
  reads.get('a')?.({ mode: 'cash' })
  await flushPromises()
  expect(link.text.value).toBe('现金账户')

  item.value = record('b', { linked_asset_id: 'c', linked_asset_name: '活期备用' })
  await flushPromises()
  expect(link.text.value).toBe('活期备用')

  await link.setMode('none')
  reads.get('b')?.({ mode: 'asset', linked_asset_name: '活期备用' })
  await flushPromises()
  expect(link.text.value).toBe('未关联')
})
