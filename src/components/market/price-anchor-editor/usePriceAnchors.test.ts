import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { defineComponent } from 'vue'
import { openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import type { Asset, PriceRefreshResult } from '@/records/assets'
import type { PriceAnchor } from '@/records/market'
import { toAssetCardItem } from '@/services/assets/assetCard'
import { openPage } from '../../../../tests/openPage'
import { usePriceAnchors } from './usePriceAnchors'

let page: VueWrapper
let editor: ReturnType<typeof usePriceAnchors>
/** What is stored for each holding. */
let stored: Record<string, PriceAnchor[]>
let refusesSell: boolean
let slow: Promise<void>
let slowPrice: Promise<void>
let slowWrite: Promise<void>
let refreshed: Partial<PriceRefreshResult>
let quoted: Partial<Asset>

const host = defineComponent({
  setup() {
    editor = usePriceAnchors()
    return () => null
  },
})
const item = (id: string) => toAssetCardItem({ id, portfolio_id: 'p', name: id, code: id })

beforeEach(async () => {
  setActivePinia(createPinia())
  stored = { first: [], second: [] }
  refusesSell = false
  slow = slowPrice = slowWrite = Promise.resolve()
  refreshed = { success: true }
  quoted = { original_price: 9.5 }
  setTransport(async (request) => {
    const [, id = '', tail] = /assets\/(\w+)(\/[\w-]+)?$/.exec(new URL(request.url).pathname) ?? []
    if (tail === '/refresh-price') {
      await slowPrice
      return new Response(JSON.stringify(refreshed))
    }
    if (tail !== '/price-anchors') return new Response(JSON.stringify(quoted))
    if (request.method === 'GET') {
      if (id === 'first') await slow
      return new Response(JSON.stringify({ data: stored[id] }))
    }
    const anchor = await request.json()
    await slowWrite
    if (refusesSell && anchor.direction === 'sell')
      return new Response('{"detail":"暂时不可用"}', { status: 500 })
    stored[id]?.push({ ...anchor, id: `${stored[id].length}` })
    return new Response('{}')
  })
  page = await openPage('subpages/portfolio/detail/detail', host)
})
afterEach(() => {
  page.unmount()
  setTransport()
})

test('a save that broke off half-way makes no second anchor beside the stored one', async () => {
  editor.open(item('first'))
  await flushPromises()
  Object.assign(editor.cards.buy, { price: '10' })
  Object.assign(editor.cards.sell, { price: '12', remark: '减仓' })
  refusesSell = true
  expect(await editor.save()).toBe(false)
  expect([editor.cards.buy.anchor?.id, editor.cards.sell.price, editor.cards.sell.remark]).toEqual([
    '0',
    '12',
    '减仓',
  ])
  refusesSell = false
  expect(await editor.save()).toBe(true)
  expect(stored.first?.map(({ direction }) => direction)).toEqual(['buy', 'sell'])
})

test('nothing can be saved before the stored anchors are there, and those of another holding never come', async () => {
  let answer = () => {}
  slow = new Promise((resolve) => (answer = resolve))
  stored.first = [{ id: '0', direction: 'buy', anchor_price: 3, status: 'active' }]
  editor.open(item('first'))
  await flushPromises()
  expect([editor.state.value, await editor.save()]).toEqual(['loading', false])
  editor.open(item('second'))
  await flushPromises()
  answer()
  await flushPromises()
  expect([editor.state.value, editor.cards.buy.price, editor.latestPrice.value]).toEqual(['ready', '', 9.5])
})

test('a refresh that ends during a save takes nothing from what is being saved', async () => {
  editor.open(item('first'))
  await flushPromises()
  let answer = () => {}
  slowPrice = new Promise((resolve) => (answer = resolve))
  const refresh = editor.refresh()
  Object.assign(editor.cards.buy, { price: '10' })
  Object.assign(editor.cards.sell, { price: '12' })
  let store = () => {}
  slowWrite = new Promise((resolve) => (store = resolve))
  const saved = editor.save()
  answer()
  await flushPromises()
  store()
  await refresh
  expect([await saved, stored.first?.length]).toEqual([true, 2])
})

test('the latest price is the one in the currency of its symbol, and a refused refresh is told as such', async () => {
  quoted = { original_currency: 'USD', price: 71 }
  refreshed = { success: false, error: '行情暂不可用' }
  editor.open({ ...item('first'), originalCurrency: 'USD' })
  await flushPromises()
  expect(editor.latestPrice.value).toBeNull()
  await editor.refresh()
  expect(openLayers.toast?.title).toBe('刷新失败')
})
