import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, expect, test } from 'vitest'
import { effectScope, shallowRef } from 'vue'
import { setTransport } from '@/platform/http'
import type { AssetDrawerItem } from '@/services/assetDrawer'
import { useCashLink } from './useCashLink'

afterEach(() => setTransport())

test('a fund that can’t be linked leaves the former choice in force', async () => {
  setActivePinia(createPinia())
  let stored = 'cash'
  setTransport(async (request) => {
    const isLink = request.url.endsWith('/link')
    if (request.method === 'PUT') {
      if (!isLink) return new Response('{"detail":"不能关联自己"}', { status: 400 })
      stored = ((await request.json()) as { mode: string }).mode
    }
    return new Response(JSON.stringify(isLink ? { mode: stored } : []))
  })

  const item = shallowRef<AssetDrawerItem>()
  const scope = effectScope()
  const link = scope.run(() => useCashLink(item, () => expect.unreachable()))!
  item.value = { id: 'a', original_currency: 'CNY' } as AssetDrawerItem
  await flushPromises()
  expect(link.text.value).toBe('现金账户')

  await link.linkAsset('b')
  await flushPromises()
  expect([stored, link.text.value]).toEqual(['cash', '现金账户'])
  scope.stop()
})
