import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createAsset } from '@/api/assets'
import {
  createPriceAnchor,
  getPriceAnchorMonitor,
  updatePriceAnchor,
  type PriceAnchorBatch,
} from '@/api/market'
import { createPortfolio } from '@/api/portfolios'
import { openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { useUserStore } from '@/stores/user'
import { call } from '@/utils/call'
import { openPage, press } from '../../../../tests/openPage'
import { closeApp, deliverResponses, network, openApp, respond, settle } from '../../../../tests/signedInApp'
import AnchorsBatch from './anchors-batch.vue'

let page: VueWrapper
const stored = () => call(getPriceAnchorMonitor, { direction: 'all', status: 'all' })
const type = (place: number, text: string) => page.findAll('li input')[place]!.setValue(text)
const save = async () => {
  await press('保存')
  await settle(500)
  return openLayers.toast?.title
}

/** Creates a portfolio with one stock and a target price to buy at, with notification. */
async function createPortfolioWithAnchor(name: string, system_asset_id: string) {
  const portfolio_id = (await call(createPortfolio, { body: { name } })).id
  const share = { system_asset_id, name, code: '', type: 'stock', is_custom: false as const, quantity: 100 }
  const { id } = await call(createAsset, { body: { ...share, portfolio_id } })
  await call(createPriceAnchor, { id, body: { direction: 'buy', anchor_price: 2.5, remark: '加仓' } })
}

beforeEach(async () => {
  await openApp('2026-12-22')
  await createPortfolioWithAnchor('银行', 'a-609101')
  await createPortfolioWithAnchor('芯片', 'a-309011')
  page = await openPage('subpages/monitor/price-anchor/anchors-batch', AnchorsBatch)
  await settle(2000)
})
afterEach(() => {
  page.unmount()
  closeApp()
})

test('saves changed target prices, and keeps the notifications of the others', async () => {
  expect(await save()).toBe('没有需要保存的变更')
  for (const wrong of ['1,2000', '1.2.3', '0', '5万']) {
    await type(1, wrong)
    expect(await save()).toBe('「澜川银行」卖出锚点价格无效')
  }
  await type(1, '88')
  expect(page.text()).toMatch(/卖出锚点需涨 \d/)
  expect(await save()).toBe('已保存')
  const untouched = { direction: 'buy', anchor_price: 2.5, remark: '加仓', notify_enabled: true }
  const bankAnchors = async () => (await stored()).filter(({ code }) => code === '609101')
  expect(await bankAnchors()).toMatchObject([
    untouched,
    { direction: 'sell', anchor_price: 88, notify_enabled: true },
  ])
  await type(0, '')
  expect(await save()).toBe('已保存')
  expect(await bankAnchors()).toMatchObject([{ direction: 'sell' }])
})

test("one save stores the input for all portfolios, and the next one doesn't restore old prices", async () => {
  const prices = async () =>
    (await stored()).map(({ code, anchor_price }) => [code, anchor_price]).sort() as [string, number][]
  const change = async (expected: string, anchor_price: number) => {
    const { id } = (await stored()).find(({ code }) => code === expected)!
    await call(updatePriceAnchor, { id, body: { anchor_price } })
    await settle(2000)
  }
  await type(0, '3')
  await press('银行')
  await press('芯片')
  await settle(2000)
  await type(0, '4')
  expect(await save()).toBe('已保存')
  expect(await prices()).toEqual([
    ['309011', 4],
    ['609101', 3],
  ])
  // Another device changes both target prices.
  await change('309011', 5)
  await change('609101', 6)
  expect(page.find('li input').element).toMatchObject({ value: '5' })
  await type(1, '99')
  await save()
  await press('芯片')
  await press('银行')
  await settle(2000)
  await type(1, '88')
  await save()
  expect(await prices()).toEqual([
    ['309011', 5],
    ['309011', 99],
    ['609101', 6],
    ['609101', 88],
  ])
})

test('while responses are slow, keeps the saved prices and what is typed afterwards', async () => {
  const shown = () => page.findAll('li input').map(({ element }) => (element as HTMLInputElement).value)
  await type(0, '3')
  network.fault = (path) =>
    path.endsWith('/editable') && network.requests.includes('/price-anchors/batch') ? 'held' : undefined
  expect(await save()).toBe('已保存')
  await type(1, '88')
  expect(shown()).toEqual(['3', '88'])
  network.fault = () => undefined
  await deliverResponses()
  expect(shown()).toEqual(['3', '88'])
  expect(await save()).toBe('已保存')
  expect((await stored()).map(({ anchor_price }) => anchor_price).sort()).toEqual([2.5, 3, 88])
})

test('a notification switch changes all target prices of its direction, and a new one notifies', async () => {
  const remindersOn = async () =>
    (await stored()).map(({ direction, notify_enabled }) => [direction, notify_enabled]).sort()
  await type(1, '88')
  await save()
  const sent: PriceAnchorBatch[] = []
  setTransport(async (request) => {
    if (request.url.endsWith('/batch')) sent.push(await request.clone().json())
    return respond(request)
  })
  await press('买入提醒')
  // Another device changes the target price.
  const { id } = (await stored()).find(({ code, direction }) => code === '609101' && direction === 'buy')!
  await call(updatePriceAnchor, { id, body: { anchor_price: 2.6 } })
  expect(await save()).toBe('已保存')
  expect(await save()).toBe('没有需要保存的变更')
  // With price and remark, as the service could delete what is missing.
  expect(sent.map(({ items }) => items)).toMatchObject([
    [{ direction: 'buy', anchor_price: 2.6, remark: '加仓' }],
  ])
  expect(await remindersOn()).toEqual([
    ['buy', false],
    ['buy', true],
    ['sell', true],
  ])
})

test("says that nothing was saved if the current prices can't be loaded", async () => {
  await type(1, '88')
  network.fault = (path) => (path.endsWith('/editable') ? 'lost' : undefined)
  await press('保存')
  await settle(4000)
  expect(openLayers.toast?.title).toBe('网络不稳，还没有保存，请重试')
})

test("doesn't show a portfolio that couldn't be loaded as empty", async () => {
  network.fault = () => 'refused'
  page.unmount()
  page = await openPage('subpages/monitor/price-anchor/anchors-batch', AnchorsBatch)
  await settle(10_000)
  expect(page.text()).not.toContain('该组合无系统资产')
})

test('shows the user their own target prices also when amounts are hidden', async () => {
  useUserStore().toggleHideAssets()
  await settle()
  const shown = () => page.findAll<HTMLInputElement>('li input').map(({ element }) => element.value)
  expect(shown()).toEqual(['2.5', ''])
})
