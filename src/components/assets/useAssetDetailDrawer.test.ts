import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, expect, test } from 'vitest'
import { effectScope } from 'vue'
import type { AssetDrawerItem } from '@/services/assets/assetDrawer'
import { openLayers } from '@/platform/dialogs'
import { emitEvent } from '@/platform/events'
import { setTransport } from '@/platform/http'
import { useAssetDetailDrawer } from './useAssetDetailDrawer'

afterEach(() => setTransport())

test('the last tap wins, and the mask goes also when nobody waits any more', async () => {
  setActivePinia(createPinia())
  const answers = new Map<string, () => void>()
  setTransport(async ({ url }) => {
    const id = url.split('/').at(-1) ?? ''
    if (id === 'price-anchors') return new Response('[]')
    await new Promise<void>((resolve) => answers.set(id, resolve))
    return new Response(JSON.stringify({ id }))
  })
  const scope = effectScope()
  const { assetDetailDrawer, openAssetDetail } = scope.run(useAssetDetailDrawer)!
  const opened: string[] = []
  assetDetailDrawer.value = {
    open: (item: AssetDrawerItem) => void opened.push(item.id),
    close() {},
    isOpen: false,
  }

  const taps = ['a', 'b'].map(openAssetDetail)
  await flushPromises()
  answers.get('b')?.()
  await flushPromises()
  expect([opened, openLayers.loading]).toEqual([['b'], undefined])
  answers.get('a')?.()
  await Promise.all(taps)
  expect([opened, openLayers.loading]).toEqual([['b'], undefined])

  const last = openAssetDetail('c')
  await flushPromises()
  emitEvent('auth:logout')
  answers.get('c')?.()
  await last
  expect([opened, openLayers.loading]).toEqual([['b'], undefined])
  scope.stop()
})
