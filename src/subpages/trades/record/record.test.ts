import type { VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createAsset, getAsset, setDividendPreference, type Asset } from '@/api/assets'
import { getCashAccounts, updateCashSettings } from '@/api/cash'
import { searchInstruments } from '@/api/catalogue'
import { getDividendBrief } from '@/api/dividends'
import { createPortfolio } from '@/api/portfolios'
import { createTransaction, getPendingTransactions } from '@/api/trades'
import { openLayers } from '@/platform/dialogs'
import { closePage, navigateTo, topPage } from '@/platform/pages'
import { buildTransactionPayload } from '@/services/trades/transactionPayload'
import { useUserStore } from '@/stores/user'
import { call } from '@/utils/call'
import { currentLocation, openPage, press } from '../../../../tests/openPage'
import { closeApp, deliverResponses, network, openApp, settle } from '../../../../tests/signedInApp'
import Record from './record.vue'

let page: VueWrapper
let fund: Asset
const isWrite = (path: string, method: string) => method === 'POST' && /transactions\/$/.test(path)

beforeEach(async () => {
  await openApp('2026-03-04')
  const { id } = await call(createPortfolio, { body: { name: '养老' } })
  const [instrument] = await call(searchInstruments, { keyword: '980101' })
  fund = await call(createAsset, {
    body: {
      portfolio_id: id,
      system_asset_id: instrument!.id,
      name: instrument!.name,
      code: '980101',
      type: 'fund',
      is_custom: false,
      add_mode: 'transaction',
      first_tx_date: '2026-02-02',
      first_tx_price: 1.5,
      first_tx_quantity: 1000,
      first_tx_fee: 0,
    } as never,
  })
})
afterEach(() => {
  page.unmount()
  closeApp()
})

async function open(query = '') {
  page = await openPage(`subpages/transaction/record/record?assetId=${fund.id}${query}`, Record)
  await settle()
}
const inputOf = (name: string) => page.get(`[role=group][aria-label="${name}"] input`)
const valueOf = (name: string) => (inputOf(name).element as HTMLInputElement).value
const type = async (name: string, text: string) => {
  await inputOf(name).setValue(text)
  await settle()
}
const sheet = () => document.querySelector('.preview')?.textContent ?? ''
const submitButton = () =>
  [...document.querySelectorAll('button')].findLast((one) => /^提交$/.test(one.textContent?.trim() ?? ''))
const quantityHeld = async () => (await call(getAsset, { id: fund.id })).quantity
const answerDialog = async (confirm: boolean) => {
  openLayers.dialogs.at(-1)!.close({ confirm, content: '' })
  await settle(10_000)
}

test('saves what the preview shows once, whatever is typed and tapped meanwhile', async () => {
  await open()
  expect(Number(valueOf('价格/净值'))).toBeGreaterThan(1)
  await type('价格/净值', '2')
  await type('买入份额', '100')
  network.fault = (path) => (path.endsWith('/preview') ? 'held' : undefined)
  await press('预览')
  await type('买入份额', '1000')
  await deliverResponses()
  expect(sheet()).toMatch(/金额¥200\.00.*份额1,000\.00 → 1,100\.00/)

  network.fault = (path, method) => (isWrite(path, method) ? 'held' : undefined)
  for (let tap = 0; tap < 5; tap++) submitButton()!.click()
  await settle()
  await type('买入份额', '3000')
  await deliverResponses()
  expect([await quantityHeld(), openLayers.toast?.title]).toEqual([1100, '提交成功'])
  await settle(2000)
  expect(await quantityHeld()).toBe(1100)
})

test.each([
  ['with idempotency keys, when the user retries', true],
  ['without them, by searching the ledger', false],
])('saves a transaction only once although its response was lost: %s', async (_, supportsKeys) => {
  network.supportsKeys = supportsKeys
  await open()
  await type('买入份额', '100')
  await press('预览')
  await settle()
  let losses = 4
  network.fault = (path, method) => (isWrite(path, method) && losses-- > 0 ? 'lost' : undefined)
  submitButton()!.click()
  await settle(30_000)
  if (supportsKeys) {
    expect(openLayers.dialogs.at(-1)?.title).toBe('还没有等到结果')
    await answerDialog(true)
  }
  expect(openLayers.dialogs).toEqual([])
  expect([await quantityHeld(), currentLocation().path]).toEqual([1100, 'pages/home/home'])
})

test('asks about a second identical transaction, and shows a hint while it is typed', async () => {
  const body = buildTransactionPayload({
    asset: fund,
    type: 'buy',
    date: '2026-03-03',
    originalAmount: '200',
    quantity: '100',
    price: '2',
    fee: '0',
  })
  await call(createTransaction, { body })
  await open()
  await press('03-03')
  await type('价格/净值', '2')
  await type('买入份额', '100')
  await settle(1000)
  expect(page.text()).toContain('账本已有相同记录（2026-03-03）')
  await press('今日')
  await settle(1000)
  expect([page.text().includes('账本已有'), openLayers.dialogs]).toEqual([false, []])
  // With this date the transaction is a duplicate again: the app asks at once and keeps the form.
  await press('03-03')
  await settle()
  expect(openLayers.dialogs.map(({ title }) => title)).toEqual(['这笔可能已经记过'])
  await answerDialog(false)
  expect([valueOf('买入份额'), openLayers.dialogs]).toEqual(['100', []])
  await press('预览')
  await settle()
  submitButton()!.click()
  await settle()
  expect(openLayers.dialogs.at(-1)?.title).toBe('这笔可能已经记过')
  await answerDialog(false)
  expect([await quantityHeld(), submitButton()?.disabled]).toEqual([1100, false])
  submitButton()!.click()
  await settle()
  await answerDialog(true)
  expect(await quantityHeld()).toBe(1200)
})

test("leaving during a save doesn't close the next page", async () => {
  page = await openPage(
    'pages/home/home',
    { render: () => null },
    { others: { 'subpages/transaction/record/record': Record } },
  )
  await navigateTo('/subpages/transaction/record/record', { assetId: fund.id })
  await settle(100)
  await type('买入份额', '100')
  await press('预览')
  await settle()
  network.fault = (path, method) => (isWrite(path, method) ? 'held' : undefined)
  submitButton()!.click()
  await settle()
  await closePage()
  await navigateTo('/subpages/transaction/list/list')
  await settle()
  await deliverResponses()
  await settle(5000)
  expect([currentLocation().path, openLayers.toast]).toEqual(['subpages/transaction/list/list', undefined])
  expect(await quantityHeld()).toBe(1100)
})

test('updates holding and balance after changes elsewhere, and keeps typed texts', async () => {
  await call(updateCashSettings, { body: { link_mode: 'auto' } })
  await open()
  await press('卖出')
  await type('卖出份额', '600')
  await settle(1000)
  expect(page.text()).toMatch(/持有 1,000\.00 份/)
  expect(page.text()).toContain('余额 ¥0.00')
  // Opening the list creates no account; choosing it does.
  expect(await call(getCashAccounts, {})).toEqual([])
  await press('现金账户')
  await press('默认')
  await settle(1000)
  expect(await call(getCashAccounts, {})).toHaveLength(1)

  topPage.value!.lifecycle.hide()
  const sold = { asset: fund, type: 'sell' as const, date: '2026-03-03', quantity: '500', price: '2' }
  const [account] = await call(getCashAccounts, { currency: 'CNY' })
  const source = { kind: 'cash' as const, id: account!.id }
  await call(createTransaction, {
    body: buildTransactionPayload({ ...sold, originalAmount: '1000', source }),
  })
  topPage.value!.lifecycle.show()
  await settle()
  expect(page.text()).toMatch(/持有 500\.00 份/)
  expect([valueOf('卖出份额'), page.text()]).toEqual(['600', expect.stringContaining('余额 ¥1,000.00')])
  await press('预览')
  expect(openLayers.dialogs.at(-1)?.title).toBe('卖出份额超出持有')

  // After the session has expired and the user has signed in again, the form is unchanged.
  const { userInfo, token } = useUserStore()
  useUserStore().expire()
  await settle()
  expect([valueOf('卖出份额'), page.text()]).toEqual(['600', expect.stringContaining('持有 500.00 份')])
  useUserStore().setAuth(token, userInfo!)
  await settle()
  expect([valueOf('卖出份额'), page.text()]).toEqual(['600', expect.stringContaining('持有 500.00 份')])
})

test('with automatic cash entries, the first transaction creates the cash account', async () => {
  await call(updateCashSettings, { body: { link_mode: 'auto' } })
  await open()
  await press('卖出')
  await type('卖出份额', '600')
  await settle(1000)
  await press('预览')
  await settle()
  expect(await call(getCashAccounts, {})).toEqual([])
  submitButton()!.click()
  await settle(2000)
  expect(await call(getCashAccounts, {})).toMatchObject([{ currency: 'CNY', balance: expect.any(Number) }])
  expect((await call(getCashAccounts, {}))[0]!.balance).toBeGreaterThan(500)
})

test('with automatic cash entries, an order is paid from the cash account that it creates', async () => {
  await call(updateCashSettings, { body: { link_mode: 'auto' } })
  network.fault = (path) => (path === '/cash/settings' ? 'held' : undefined)
  await open()
  await press('2026-03-03')
  await press('明天')
  await settle()
  await press('提前录入')
  await page.get('[role=dialog] [role=group][aria-label="申购金额"] input').setValue('500')
  // The settings only arrive after the form was sent.
  await press('保存')
  network.fault = () => undefined
  await deliverResponses()
  const [account] = await call(getCashAccounts, {})
  expect(await call(getPendingTransactions)).toMatchObject([{ cash_account_id: account!.id }])
})

test("clearing the holding's default account keeps it for the transaction that is being recorded", async () => {
  const { portfolio_id } = fund
  const deposit = await call(createAsset, {
    body: { portfolio_id, name: '存款', is_custom: true, original_amount: 5000, amount: 5000 },
  })
  await call(setDividendPreference, { id: fund.id, body: { linked_asset_id: deposit.id } })
  await open()
  const account = () => document.querySelector('.money-source-field')?.textContent
  expect(account()).toMatch(/清除默认.*存款/)
  await press('清除默认')
  await answerDialog(true)
  expect((await call(getAsset, { id: fund.id })).linked_asset_id).toBeFalsy()
  expect(account()).toMatch(/设置默认.*存款/)
})

test('for a sale of everything with an earlier date offers what was held then', async () => {
  const bought = { asset: fund, type: 'buy' as const, date: '2026-03-03', quantity: '500', price: '2' }
  await call(createTransaction, { body: buildTransactionPayload({ ...bought, originalAmount: '1000' }) })
  await open()
  await press('卖出')
  await press('03-03')
  await settle()
  await press('清仓')
  expect(valueOf('卖出份额')).toBe('1,500.0000')
  await press('03-02')
  await settle()
  await press('清仓')
  expect([valueOf('卖出份额'), page.text()]).toEqual([
    '1,000.0000',
    expect.stringContaining('持有 1,000.00 份'),
  ])
})

test('an order for tomorrow waits for its price, is saved once, and asks about a duplicate', async () => {
  await open()
  await press('2026-03-03')
  await press('明天')
  await settle()
  await press('换成输入金额')
  const enter = async () => {
    await type('金额', '500')
    await press('提前录入')
  }
  await enter()
  network.fault = (path, method) => (isWrite(path, method) ? 'held' : undefined)
  for (let tap = 0; tap < 5; tap++) await press('保存')
  await deliverResponses()
  expect(openLayers.toast?.title).toBe('已记为待补全交易')
  const waiting = [{ amount: 500, nav_date: '2026-03-05' }]
  expect(await call(getPendingTransactions)).toMatchObject(waiting)
  expect([page.text(), valueOf('金额')]).toEqual([expect.stringContaining('该日净值尚未公布'), ''])

  await enter()
  await press('保存')
  await settle()
  expect(openLayers.dialogs.at(-1)?.title).toBe('这笔可能已经记过')
  await answerDialog(false)
  expect(await call(getPendingTransactions)).toMatchObject(waiting)
})

test('keeps the itemised fees of a Hong Kong Connect trade while another type is shown', async () => {
  const first = { first_tx_date: '2026-02-02', first_tx_price: 10, first_tx_quantity: 1000, first_tx_fee: 0 }
  const { portfolio_id } = fund
  const body = { portfolio_id, system_asset_id: 'hk-09801', is_hk_connect: true, add_mode: 'transaction' }
  const { id } = await call(createAsset, { body: { ...body, ...first, first_tx_rate: 0.92 } as never })
  page = await openPage(`subpages/transaction/record/record?assetId=${id}`, Record)
  await settle()
  const commission = () => document.querySelector<HTMLInputElement>('.fee-detail-input input')!
  await press('填写明细')
  commission().value = '12'
  commission().dispatchEvent(new Event('input'))
  await press('确认')
  await press('分红')
  await press('买入')
  await press('查看明细')
  expect(commission().value).toBe('12')
})

test('a dividend from another page only needs to be confirmed', async () => {
  await open('&type=dividend&amount=120.5&date=2026-03-03')
  expect(valueOf('分红总额')).toBe('120.5')
  await press('红利再投')
  await settle()
  const price = Number(valueOf('净值'))
  expect(Number(valueOf('再投份额'))).toBeCloseTo(120.5 / price, 3)
  await press('现金分红')
  await type('红利税', '20.5')
  await press('预览')
  await settle()
  expect(sheet()).toMatch(/类型分红 日期2026-03-03 金额¥100\.00/)
})

test('accepts a calculated dividend with more than two decimals', async () => {
  await open('&type=dividend')
  await type('分红总额', '120.506')
  await press('预览')
  await settle()
  expect([openLayers.toast?.title, sheet()]).toEqual([undefined, expect.stringContaining('金额¥120.51')])
})

test('a reinvested dividend keeps its total when it is changed to cash', async () => {
  await open('&type=dividend')
  await press('红利再投')
  await type('净值', '2')
  await type('再投份额', '60.25')
  await press('现金分红')
  await settle()
  expect(valueOf('分红总额')).toBe('120.50')
})

test('records a dividend of a closed position in cash, and refuses a much later one', async () => {
  const sold = { asset: fund, type: 'sell' as const, date: '2026-03-03', quantity: '1000', price: '2' }
  await call(createTransaction, { body: buildTransactionPayload({ ...sold, originalAmount: '2000' }) })
  await call(setDividendPreference, { id: fund.id, body: { dividend_mode: 'reinvest' } })
  const submit = async () => {
    await press('预览')
    await settle()
    submitButton()!.click()
    await settle()
  }
  await open('&type=dividend&amount=120.5&date=2026-03-02')
  await submit()
  expect([openLayers.toast?.title, await quantityHeld()]).toEqual(['提交成功', 0])
  page.unmount()
  vi.setSystemTime(new Date('2026-08-04T12:00:00+08:00'))
  await open('&type=dividend&amount=60&date=2026-08-03')
  await submit()
  expect(openLayers.toast?.title).toBe('该资产尚无持仓，无法卖出或分红')
})

test.each([
  ['is the same', 0, 1],
  ['is another one', 1, 2],
])(
  'a typed dividend is the unrecorded one from the market data; asks if it is typed again: %s',
  async (_, selection, count) => {
    const first = {
      first_tx_date: '2026-02-02',
      first_tx_price: 1,
      first_tx_quantity: 10_000,
      first_tx_fee: 0,
    }
    const body = {
      portfolio_id: fund.portfolio_id,
      system_asset_id: 'a-519835',
      add_mode: 'transaction',
      ...first,
    }
    const { id } = await call(createAsset, { body: body as never })
    vi.setSystemTime(new Date('2026-03-12T12:00:00+08:00'))
    const typeDividend = async (amount: string) => {
      page = await openPage(`subpages/transaction/record/record?assetId=${id}`, Record)
      await settle()
      await press('分红')
      await type('分红总额', amount)
      await press('预览')
      await settle()
      submitButton()!.click()
      await settle()
    }
    const known = async () => {
      const { upcoming, recent } = await call(getDividendBrief)
      return [...upcoming, ...recent].map(({ sub_holdings }) => sub_holdings[0]!.has_recorded)
    }
    await typeDividend('100')
    expect(openLayers.actionSheet).toBeUndefined()
    expect(await known()).toEqual([true])
    page.unmount()
    await typeDividend('90')
    expect(openLayers.actionSheet?.title).toBe('2026-03-10 有一笔 ¥100.00 的分红已经记过账')
    openLayers.actionSheet!.close(selection)
    await settle()
    expect(await known()).toEqual(Array.from({ length: count }, () => true))
  },
)

test("shows the reason if the holding can't be loaded, and a retry", async () => {
  network.fault = (path) => (path === `/assets/${fund.id}` ? 'lost' : undefined)
  await open()
  await settle(60_000)
  expect(page.text()).toContain('加载失败')
  expect(page.text()).not.toContain('预览')
  network.fault = () => undefined
  await press('重新加载')
  await settle()
  expect(page.text()).toContain(fund.name)
})

test("hides a missed dividend's amounts if the user hides amounts", async () => {
  useUserStore().toggleHideAssets()
  await open('&type=dividend&amount=120.5&date=2026-03-03')
  expect(valueOf('分红总额')).toBe('****')
  await press('红利再投')
  await settle()
  expect(page.get('[role=group][aria-label="分红总额"]').text()).toContain('****')
  expect(valueOf('再投份额')).toBe('****')
})

test('shows what follows from a typed dividend, even if the user hides amounts', async () => {
  useUserStore().toggleHideAssets()
  await open()
  await press('分红')
  await type('分红总额', '500')
  await type('红利税', '50')
  expect(page.get('[role=group][aria-label="实际到账"]').text()).toContain('¥450.00')
})

test('hides the figures of an identical transaction if the user hides amounts', async () => {
  const figures = { originalAmount: '201', quantity: '67', price: '3', fee: '0' }
  await call(createTransaction, {
    body: buildTransactionPayload({ asset: fund, type: 'buy', date: '2026-03-03', ...figures }),
  })
  useUserStore().toggleHideAssets()
  await open()
  await press('03-03')
  await type('价格/净值', '3')
  await type('买入份额', '67')
  await settle(1000)
  await press('查看 ›')
  await settle()
  const dialog = [...document.querySelectorAll('[role=dialog]')].find((one) =>
    one.textContent?.includes('账本里的记录'),
  )
  expect(dialog?.textContent).toContain('2026-03-03')
  expect(dialog?.textContent).toMatch(/金额¥\*{4}.*份额\*{4}/)
})
