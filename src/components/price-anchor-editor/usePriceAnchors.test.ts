import { flushPromises, type VueWrapper } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { defineComponent } from 'vue'
import { setTransport } from '@/platform/http'
import type { PriceAnchor } from '@/records/asset'
import { toAssetCardItem } from '@/services/assetCard'
import { openPage } from '../../../tests/openPage'
import { usePriceAnchors } from './usePriceAnchors'

let page: VueWrapper
let editor: ReturnType<typeof usePriceAnchors>
/** What is stored for each holding. */
let stored: Record<string, PriceAnchor[]>
let refusesSell: boolean
let slow: Promise<void>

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
  slow = Promise.resolve()
  setTransport(async (request) => {
    const [, id = '', tail] = /assets\/(\w+)(\/[\w-]+)?$/.exec(new URL(request.url).pathname) ?? []
    if (tail !== '/price-anchors') return new Response(JSON.stringify({ original_price: 9.5 }))
    if (request.method === 'GET') {
      if (id === 'first') await slow
      return new Response(JSON.stringify({ data: stored[id] }))
    }
    const anchor = await request.json()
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
