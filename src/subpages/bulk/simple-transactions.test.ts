import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import { createAsset, setSubscriptionFeeRate } from '@/api/assets'
import { createPortfolio } from '@/api/portfolios'
import { createSimpleTransactions, type RecurringHistory } from '@/api/simpleTransactions'
import { getTransactions } from '@/api/trades'
import { openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { setBuyEntryMode } from '@/services/trades/buyEntryMode'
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

test("removes a dividend's error when the user corrects the amount", async () => {
  await open()
  await settle()
  await press('买入')
  await press('现金分红')
  const amount = page.find('article input')
  await amount.setValue('0')
  await press('全部保存')
  await settle()
  expect(page.get('article [role=alert]').text()).toBe('请填写分红金额')
  await amount.setValue('12')
  expect(page.find('article [role=alert]').exists()).toBe(false)
})

describe('with a recorded purchase', () => {
  beforeEach(async () => {
    const trade = { direction: 'buy' as const, tx_date: '2026-03-04', amount: 2000, price: 2, quantity: 1000 }
    await call(createSimpleTransactions, { body: { asset_id: id, mode: 'full', items: [trade] } })
    await open()
    await settle()
  })

  async function typeLastRow(price: string, quantity: string) {
    const fields = page.findAll('article:last-of-type input')
    await fields[0]!.setValue(price)
    await fields[1]!.setValue(quantity)
    await settle(2000)
  }

  test.each([
    ['', false],
    [', also if the service omits its index of 0', true],
  ])('keeps the hint about a duplicate while the next row is checked%s', async (_, omitsEmptyValues) => {
    network.omitsEmptyValues = omitsEmptyValues
    await typeLastRow('2', '1000')
    const hint = '账本已有相同记录（2026-03-04）'
    expect(page.text()).toContain(hint)
    network.fault = (path) => (path.endsWith('/check-duplicates') ? 'refused' : undefined)
    await press('加行')
    await typeLastRow('3', '500')
    expect(page.text()).toContain(hint)
  })

  test('saves nothing if a row repeats it, and says which, counting incomplete rows', async () => {
    await typeLastRow('3', '')
    await press('加行')
    await typeLastRow('2', '1000')
    await press('加行')
    await typeLastRow('3', '500')
    await press('全部保存')
    await settle()
    expect(openLayers.dialogs.at(-1)?.content).toMatch(/重新提交：\n第 2 行 · 买入 · 2026-03-04$/)
    expect(page.findAll('article')).toHaveLength(3)
    expect(await call(getTransactions, { asset_id: id, type: 'buy' })).toHaveLength(1)
  })
})

test("doesn't guess whether a recorded dividend was reinvested", async () => {
  await open()
  await settle()
  const dividend = { direction: 'dividend', matched_date: '2026-03-04', existing_amount: 12 }
  setTransport((request) =>
    request.url.endsWith('/check-duplicates')
      ? Response.json({ items: [{ index: 0, ...dividend }] })
      : respond(request),
  )
  await press('买入')
  await press('现金分红')
  await page.find('article input').setValue('12')
  await settle(2000)
  await press('查看 ›')
  expect(document.querySelector('[role=dialog] dl')?.textContent).toBe('日期2026-03-04方向分红金额¥12.00')
})

test('a new fee rate of the fund reduces the quantity of purchases by amount', async () => {
  setBuyEntryMode('shares')
  await open()
  await settle()
  const [price, quantity] = page.findAll('article input')
  await price!.setValue('2')
  await quantity!.setValue('1000')
  await press('换成输入金额 ›')
  await call(setSubscriptionFeeRate, { id, body: { rate: 1.5 } })
  await settle()
  await press('全部保存')
  await settle()
  const [purchase] = await call(getTransactions, { asset_id: id, type: 'buy' })
  expect(purchase).toMatchObject({ original_amount: 2000, fee: 29.56, quantity: 985.22 })
})

test('suggests the fee rate of a purchase whose price is still unknown', async () => {
  setBuyEntryMode('amount')
  await open()
  await settle()
  const [, amount, fee] = page.findAll('article input')
  await amount!.setValue('1015')
  await fee!.setValue('15')
  expect(page.text()).toContain('设为默认费率 1.5% ›')
})
