import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createAsset, setSubscriptionFeeRate } from '@/api/assets'
import { createPortfolio } from '@/api/portfolios'
import type { RecurringHistory } from '@/api/simpleTransactions'
import { getTransactions } from '@/api/trades'
import { setTransport } from '@/platform/http'
import { call } from '@/utils/call'
import { openPage, press } from '../../../tests/openPage'
import { closeApp, deliverResponses, network, openApp, respond, settle } from '../../../tests/signedInApp'
import SimpleTransactions from './simple-transactions.vue'

let id: string
let page: VueWrapper
beforeEach(async () => {
  await openApp('2026-03-04')
  const { id: portfolio_id } = await call(createPortfolio, { body: { name: '养老' } })
  const fund = { portfolio_id, system_asset_id: 'a-980101-otc', quantity: 0 }
  id = (await call(createAsset, { body: fund as never })).id
})
afterEach(() => {
  page.unmount()
  closeApp()
})

async function open() {
  const address = `subpages/asset/simple-transactions/simple-transactions?assetId=${id}`
  page = await openPage(address, SimpleTransactions)
}

test("includes the fund's fee in a purchase that is typed before the fund has loaded", async () => {
  await call(setSubscriptionFeeRate, { id, body: { rate: 0.15 } })
  network.fault = (path) => (path === `/assets/${id}` ? 'held' : undefined)
  await open()
  const [price, quantity] = page.findAll('article input')
  await price!.setValue('2')
  await quantity!.setValue('1000')
  await press('全部保存')
  await settle()
  // Generated purchases include the fee, too.
  await press('定投批量生成')
  expect(document.querySelector('[role="dialog"]')).toBeNull()
  await deliverResponses()
  await press('全部保存')
  await settle()
  const [purchase] = await call(getTransactions, { asset_id: id, type: 'buy' })
  expect(purchase).toMatchObject({ quantity: 1000, fee: 3 })
})

test('shows generated purchases although the response omits skipped days, as there are none', async () => {
  await open()
  await settle()
  setTransport(async (request) => {
    const response = await respond(request)
    if (!request.url.endsWith('/recurring-preview')) return response
    const { summary, items } = (await response.json()) as RecurringHistory
    return Response.json({ summary, items })
  })
  await press('定投批量生成')
  const amount = document.querySelector<HTMLInputElement>('[aria-label="每期金额"] input')!
  amount.value = '800'
  amount.dispatchEvent(new Event('input'))
  await press('生成并填入')
  await settle()
  expect(page.text()).toContain('日定投 · 每个交易日')
})

test('lets the user add rows if the service sends no list of duplicates, as there are none', async () => {
  await open()
  await settle()
  setTransport((request) =>
    request.url.endsWith('/check-duplicates') ? Response.json({ items: null }) : respond(request),
  )
  const [price, quantity] = page.findAll('article input')
  await price!.setValue('2')
  await quantity!.setValue('1000')
  await settle(2000)
  await press('加行')
  expect(page.findAll('article')).toHaveLength(2)
})

test('reports saved rows also if the service confirms them with an empty response', async () => {
  await open()
  await settle()
  setTransport((request) => (request.url.endsWith('/batch') ? new Response() : respond(request)))
  const [price, quantity] = page.findAll('article input')
  await price!.setValue('2')
  await quantity!.setValue('1000')
  await press('全部保存')
  await settle()
  expect(page.text()).toContain('添加成功')
})
