import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Asset, PriceRefreshResult } from '@/api/assets'
import type { PriceAnchor } from '@/api/market'
import { openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { useUserStore } from '@/stores/user'
import { expectConsole } from '../../../../tests/expectConsole'
import { onPage } from '../../../../tests/onPage'
import { usePriceAnchors } from './usePriceAnchors'

let editor: ReturnType<typeof usePriceAnchors>
let leave: () => void
/** The stored target prices by holding. */
let stored: Record<string, PriceAnchor[]>
let refusesSell: boolean
let slow: Promise<void>
let slowPrice: Promise<void>
let slowWrite: Promise<void>
let refreshed: Partial<PriceRefreshResult>
/** The received changes to target prices. */
let changes: object[]
let quoted: Partial<Asset>

const item = (id: string): Asset => ({ id, portfolio_id: 'p', name: id, code: id })
const settle = async () => {
  for (let round = 0; round < 10; round++) await flushPromises()
}

beforeEach(() => {
  expectConsole('[Write]')
  setActivePinia(createPinia())
  useUserStore().setAuth('token', { id: 'me' })
  stored = { first: [], second: [] }
  refusesSell = false
  changes = []
  slow = slowPrice = slowWrite = Promise.resolve()
  refreshed = { success: true }
  quoted = { original_price: 9.5 }
  setTransport(async (request) => {
    const [, id = '', tail] = /assets\/(\w+)(\/[\w-]+)?$/.exec(new URL(request.url).pathname) ?? []
    if (tail === '/refresh-price') {
      await slowPrice
      return Response.json(refreshed)
    }
    if (request.method === 'PUT') {
      changes.push({ [request.url.split('/').at(-1)!]: await request.json() })
      return Response.json({})
    }
    if (tail !== '/price-anchors') return Response.json({ ...item(id), ...quoted })
    if (request.method === 'GET') {
      if (id === 'first') await slow
      return Response.json({ data: stored[id] })
    }
    const anchor = await request.json()
    await slowWrite
    if (refusesSell && anchor.direction === 'sell')
      return new Response('{"detail":"暂时不可用"}', { status: 422 })
    stored[id]?.push({ ...anchor, id: `${stored[id].length}` })
    return Response.json({})
  })
  const page = onPage(usePriceAnchors)
  editor = page.result
  leave = page.leave
})
afterEach(() => {
  leave()
  useUserStore().logout()
  setTransport()
})

test("after a save that was interrupted, doesn't create a second target price", async () => {
  editor.open(item('first'))
  await settle()
  editor.type('buy', { price: '10' })
  editor.type('sell', { price: '12', remark: '减仓' })
  refusesSell = true
  await editor.sheet.save()
  await settle()
  expect(openLayers.toast?.title).toBe('暂时不可用')
  expect(editor.cards.value).toMatchObject({
    buy: { anchor: { id: '0' } },
    sell: { price: '12', remark: '减仓' },
  })
  refusesSell = false
  await editor.sheet.save()
  expect(editor.sheet.isOpen).toBe(false)
  expect(stored.first?.map(({ direction }) => direction)).toEqual(['buy', 'sell'])
})

test('asks for the price if only a remark was typed', async () => {
  editor.open(item('first'))
  await settle()
  editor.type('buy', { price: '10' })
  editor.type('sell', { remark: '减仓' })
  await editor.sheet.save()
  expect([editor.sheet.errorOf('sell'), stored.first]).toEqual(['请输入锚点价格', []])
  editor.type('sell', { remark: '' })
  await editor.sheet.save()
  expect([editor.sheet.isOpen, stored.first?.length]).toEqual([false, 1])
})

test("can't be saved before the stored prices are loaded, and never shows those of another holding", async () => {
  let respond = () => {}
  slow = new Promise((resolve) => (respond = resolve))
  stored.first = [{ id: '0', direction: 'buy', anchor_price: 3, status: 'active' }]
  editor.open(item('first'))
  await settle()
  editor.type('buy', { price: '5' })
  await editor.sheet.save()
  expect([editor.anchors.state.value, stored.first.length]).toEqual(['waiting', 1])
  editor.open(item('second'))
  await settle()
  respond()
  await settle()
  const { anchors, cards, quote } = editor
  expect([anchors.state.value, cards.value.buy.price, quote.value.price]).toEqual(['ready', '', 9.5])
})

test("keeps the user's input when the stored prices are refetched, and saves it", async () => {
  stored.first = [{ id: '0', direction: 'buy', anchor_price: 3, remark: '旧', status: 'active' }]
  editor.open(item('first'))
  await settle()
  let respond = () => {}
  slowPrice = new Promise((resolve) => (respond = resolve))
  const refresh = editor.refresh()
  editor.type('sell', { price: '12' })
  let store = () => {}
  slowWrite = new Promise((resolve) => (store = resolve))
  const saved = editor.sheet.save()
  stored.first[0]!.remark = '新'
  respond()
  await settle()
  expect(editor.cards.value).toMatchObject({ buy: { price: '3.0000', remark: '新' }, sell: { price: '12' } })
  store()
  await refresh
  await saved
  expect(stored.first.length).toBe(2)
})

test('shows the latest price in the currency of its symbol, and reports a refused refresh', async () => {
  quoted = { original_currency: 'USD', price: 71 }
  refreshed = { success: false, error: '行情暂不可用' }
  editor.open({ ...item('first'), original_currency: 'USD' })
  await settle()
  expect(editor.quote.value.price).toBeUndefined()
  await editor.refresh()
  expect(openLayers.toast?.title).toBe('刷新失败')
})

test("only sends changed fields, so that a price with more decimals than shown isn't rounded", async () => {
  stored.first = [
    { id: '0', direction: 'buy', anchor_price: 1.23456, remark: '加仓', status: 'triggered' },
    { id: '1', direction: 'sell', anchor_price: 9.87654, status: 'active' },
  ]
  editor.open(item('first'))
  await settle()
  editor.type('buy', { price: '1.2346', remark: '再加仓' })
  editor.type('sell', { price: '10' })
  await editor.sheet.save()
  editor.open(item('first'))
  await settle()
  editor.type('buy', { notify: true })
  // Another device has changed the target price.
  stored.first[1]!.anchor_price = 11
  editor.type('sell', { remark: '减仓' })
  await editor.sheet.save()
  expect(changes).toEqual([
    { 0: { remark: '再加仓' } },
    { 1: { anchor_price: 10 } },
    { 1: { remark: '减仓' } },
  ])
})

test('switches notifications for one direction only, and for new target prices of the next holding', async () => {
  const notify = () => [editor.cards.value.buy.notify, editor.cards.value.sell.notify]
  editor.open(item('first'))
  await settle()
  editor.type('buy', { price: '3' })
  editor.type('sell', { price: '12' })
  editor.setNotify('buy', false)
  expect(notify()).toEqual([false, true])
  await editor.sheet.save()
  expect(stored.first).toMatchObject([{ notify_enabled: false }, { notify_enabled: true }])
  editor.open(item('second'))
  await settle()
  expect(notify()).toEqual([false, false])
})
