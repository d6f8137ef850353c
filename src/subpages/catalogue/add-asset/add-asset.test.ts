import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { getAssets } from '@/api/assets'
import { createCashEntry, getCashAccounts, updateCashSettings } from '@/api/cash'
import { searchInstruments } from '@/api/catalogue'
import { createPortfolio } from '@/api/portfolios'
import DateField from '@/components/controls/date-field/date-field.vue'
import { openLayers } from '@/platform/dialogs'
import { setTransport } from '@/platform/http'
import { call } from '@/utils/call'
import { currentLocation, openPage, press } from '../../../../tests/openPage'
import { closeApp, deliverResponses, network, openApp, respond, settle } from '../../../../tests/signedInApp'
import AddAsset from './add-asset.vue'

let page: VueWrapper
let portfolio: string

beforeEach(async () => {
  await openApp('2026-03-04')
  // Without idempotency keys, the app must search for the holding before a retry.
  network.supportsKeys = false
  await call(createPortfolio, { body: { name: '教育' } })
  portfolio = (await call(createPortfolio, { body: { name: '养老' } })).id
})
afterEach(() => {
  page.unmount()
  closeApp()
})

async function open(code: string) {
  const [found] = await call(searchInstruments, { keyword: code })
  network.requests = []
  const query = new URLSearchParams({
    portfolioId: portfolio,
    systemAssetId: found!.id,
    name: found!.name,
    code,
    type: found!.type,
    market: found!.market,
    currency: found!.currency ?? '',
    isExchangeTraded: String(found!.is_exchange_traded),
    hkConnectTarget: String(found!.is_hk_connect_target),
  })
  page = await openPage(`subpages/portfolio/add-asset/add-asset?${query}`, AddAsset)
  await settle()
}

const row = (name: string) => page.get(`[role=group][aria-label="${name}"]`)
const valueOf = (name: string) => row(name).get('input').element.value
const type = async (name: string, text: string) => {
  await row(name).get('input').setValue(text)
  await settle()
}
const holdings = () => call(getAssets)

test('requests all data for a listed asset at once, without duplicates', async () => {
  const opening = open('09801')
  network.fault = (path) => (path === '/assets/system/list' ? undefined : 'held')
  await opening
  const needed = [
    '/assets/market-prices',
    '/assets/system-asset/recent-net-value-dates',
    '/cash/accounts',
    '/cash/settings',
    '/exchange-rates/latest/HKD/CNY',
  ]
  expect(network.requests).toEqual(expect.arrayContaining(needed))
  const before = network.requests.length
  await deliverResponses()
  expect(network.requests).toHaveLength(before)
  await press('首次买入交易')
  await deliverResponses()
  expect(network.requests.slice(before).sort()).toEqual([
    '/assets/system-asset/snapshot-price',
    '/exchange-rates/latest/HKD/CNY',
  ])
  expect(Number(valueOf('买入单价'))).toBeGreaterThan(0)
})

test('a first purchase waits for the suggested date', async () => {
  network.fault = (path) => (path.endsWith('/recent-net-value-dates') ? 'held' : undefined)
  await open('980101')
  await press('首次买入交易')
  await type('买入单价', '2')
  await type('买入份额', '500')
  await press('确认添加')
  await settle(1000)
  expect([openLayers.toast, await holdings()]).toEqual([undefined, []])
  await deliverResponses()
  await settle(1000)
  expect(await holdings()).toHaveLength(1)
})

test('asks only once whether a day without trading is right', async () => {
  await open('980101')
  await press('首次买入交易')
  // The service may leave out fields that are false.
  setTransport((request) =>
    request.url.includes('/trading-day-check')
      ? Response.json({ next_trading_day: '2026-03-02' })
      : respond(request),
  )
  async function chooseSaturday() {
    page.getComponent(DateField).vm.$emit('confirm', '2026-02-28')
    await settle()
    return openLayers.dialogs.map(({ title }) => title)
  }
  expect(await chooseSaturday()).toEqual(['非交易日提醒'])
  await press('仍要记录')
  expect(await chooseSaturday()).toEqual([])
})

test('shows the balance after the purchase, also once it is saved', async () => {
  await call(getCashAccounts, { ensure: true, currency: 'CNY' })
  await call(createCashEntry, { body: { currency: 'CNY', entry_type: 'deposit', amount: 1000, remark: '' } })
  await call(updateCashSettings, { body: { link_mode: 'auto' } })
  await open('980101')
  await press('首次买入交易')
  await type('买入单价', '2')
  await type('买入份额', '100')
  const hint = () => page.get('.hint.figure').text()
  expect(hint()).toBe('→ ¥800.00')
  await press('确认添加')
  await settle()
  expect([openLayers.toast?.title, hint()]).toEqual(['添加成功', '→ ¥800.00'])
})

test('a late response never replaces what was typed', async () => {
  network.fault = (path) => (path === '/assets/market-prices' ? 'held' : undefined)
  await open('980101')
  expect([valueOf('价格/净值'), row('价格/净值').text()]).toEqual(['', expect.stringContaining('获取中')])
  await type('价格/净值', '2')
  await type('持有份额', '100')
  await deliverResponses()
  expect([valueOf('价格/净值'), valueOf('持有金额')]).toEqual(['2', '200.00'])
  expect(row('价格/净值').text()).toContain('行情价')

  // Refreshing replaces the typed price, unless the user types meanwhile.
  await press('刷新行情')
  await type('价格/净值', '3')
  await deliverResponses()
  expect(valueOf('价格/净值')).toBe('3')
  await press('刷新行情')
  await deliverResponses()
  expect(valueOf('价格/净值')).toMatch(/^1\.\d{4}$/)
  expect(Number(valueOf('持有金额'))).toBeCloseTo(100 * Number(valueOf('价格/净值')), 1)
})

test('five quick taps add one holding to the chosen portfolio, with the values at the first tap', async () => {
  await open('980101')
  await type('价格/净值', '2')
  await type('持有份额', '100')
  network.fault = (path, method) => (path === '/assets/' && method === 'POST' ? 'held' : undefined)
  const button = page.findAll('button').find((one) => one.text() === '确认添加')!
  for (let tap = 0; tap < 5; tap++) button.element.click()
  await settle()
  await type('持有份额', '999')
  button.element.click()
  await deliverResponses()
  expect(openLayers.toast?.title).toBe('添加成功')
  await settle(600)
  expect(await holdings()).toMatchObject([{ portfolio_id: portfolio, quantity: 100, original_price: 2 }])
  expect(currentLocation().path).toBe('pages/home/home')
})

test("finds a holding whose response was lost, and doesn't add it again without asking", async () => {
  await open('AU9999')
  await press('首次买入交易')
  await type('买入克数', '10')
  network.fault = (path, method) => (path === '/assets/' && method === 'POST' ? 'lost' : undefined)
  await press('确认添加')
  await settle()
  expect([openLayers.toast?.title, (await holdings()).length]).toEqual(['添加成功', 1])
  page.unmount()

  // Adds the same asset again while the list of holdings can't be loaded.
  await open('AU9999')
  await press('首次买入交易')
  await type('买入克数', '10')
  let isLooking = false
  network.fault = (path, method) => {
    if (path !== '/assets/') return undefined
    if (method === 'POST') isLooking = true
    return isLooking ? 'lost' : undefined
  }
  await press('确认添加')
  await settle(20_000)
  await press('稍后再说')
  network.fault = () => undefined
  await press('确认添加')
  await settle()
  expect(openLayers.dialogs[0]?.title).toBe('这项资产可能已经添加')
  await press('返回检查')
  expect(await holdings()).toHaveLength(2)
  await press('确认添加')
  await settle()
  await press('仍然添加')
  await settle()
  expect(await holdings()).toHaveLength(3)
})

test('switching Hong Kong Connect keeps quantity and fee items, and a contract note determines the payment', async () => {
  const switchConnect = async (answer: string) => {
    await page.get('[role=switch][aria-label="港股通"]').trigger('click')
    await press(answer)
  }
  await open('09812')
  await press('首次买入交易')
  await press('换成输入金额')
  await type('买入单价', '40')
  await type('买入金额', '20100')
  await type('手续费', '100')
  expect(row('买入份额').text()).toContain('500')
  await switchConnect('开启')
  expect(valueOf('买入份额')).toBe('500.0000')
  await type('成交金额', '18400')
  await press('填写明细')
  const commission = () => document.querySelector<HTMLInputElement>('.fee-detail-input input')!
  commission().value = '20'
  commission().dispatchEvent(new Event('input'))
  await press('确认')
  expect(valueOf('实际支出')).toBe('18,420.00')
  await switchConnect('关闭')
  await switchConnect('开启')
  await press('查看明细')
  expect(commission().value).toBe('20')
  await press('确认添加')
  await settle()
  expect(await holdings()).toMatchObject([{ quantity: 500, is_hk_connect: true }])
})

test('adds no foreign asset without an exchange rate', async () => {
  network.fault = (path) => (/exchange-rates|market-prices/.test(path) ? 'lost' : undefined)
  await open('LKSP')
  await settle(20_000)
  await type('价格/净值', '200')
  await type('持有金额', '3000')
  await press('确认添加')
  await settle(20_000)
  expect(openLayers.dialogs[0]?.title).toBe('汇率获取失败')
  await press('知道了')
  network.fault = () => undefined
  await press('确认添加')
  await settle()
  expect(await holdings()).toMatchObject([{ quantity: 15, original_amount: 3000 }])
})
