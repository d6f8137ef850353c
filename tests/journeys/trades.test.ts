import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Locator, Page, Route } from 'playwright-core'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { ask, cents } from './books'
import { startJourney, type Journey } from './support'

let journey: Journey
let page: Page

async function startSignedIn(options: Parameters<typeof startJourney>[0] = {}) {
  journey = await startJourney({ today: '2026-12-22', ...options })
  page = journey.page
  await journey.signIn()
  await journey.open('pages/home/home')
}
beforeEach(() => startSignedIn())
afterEach(() => journey.end())

interface Holding {
  id: string
  name: string
  code: string
  portfolio_id: string
  quantity: number
  amount: number
  original_amount: number
  is_hk_connect: boolean
}

const get = <T>(path: string) => ask<T>(page, path)

async function findHolding(name: string): Promise<string> {
  const holdings = await get<Holding[]>('/assets/simple')
  return holdings.find((holding) => holding.code === name || holding.name === name)?.id ?? ''
}

/** The stored figures of a holding, its portfolio and the user's cash, in cents. */
async function books(id: string) {
  const holding = await get<Holding>(`/assets/${id}`)
  const portfolios = await get<{ id: string; total_amount: number }[]>('/portfolios/')
  const { accounts } = await get<{ accounts: { currency: string; balance: number }[] }>('/cash/summary')
  const balance = (currency: string) =>
    cents(accounts.find((account) => account.currency === currency)?.balance ?? 0)
  return {
    quantity: holding.quantity,
    /** In the currency in which the holding is shown. */
    value: cents(holding.is_hk_connect ? holding.amount : holding.original_amount),
    cny: cents(holding.amount),
    portfolio: cents(portfolios.find((each) => each.id === holding.portfolio_id)?.total_amount ?? 0),
    cash: balance('CNY'),
    dollars: balance('USD'),
  }
}

async function openRecord(name: string, form = 'record'): Promise<{ id: string; form: Locator }> {
  const id = await findHolding(name)
  await journey.open(`subpages/transaction/record/${form}?assetId=${id}`)
  const place = page.locator('.page:not([aria-hidden])')
  await place.getByRole('tab').first().waitFor()
  await expect.poll(() => place.getByText('加载中').count()).toBe(0)
  return { id, form: place }
}

const dialog = () => page.getByRole('dialog').last()
const press = (name: string | RegExp) => page.getByRole('button', { name }).last().click()

/** Chooses the payment account. */
async function choose(source: string) {
  await press(/^选择(资金账户|关联资产)/)
  await dialog().getByText(source).click()
}

async function preview(): Promise<Record<string, string>> {
  await press('预览')
  await dialog().getByText('提交后资产状态').waitFor()
  const rows = await dialog().locator('dl > div').allTextContents()
  const labels = await dialog().locator('dt').allTextContents()
  return Object.fromEntries(
    labels.map((label, index) => [label, (rows[index] ?? '').slice(label.length).trim()]),
  )
}

/** Parses "a → b" as two numbers. */
const change = (text = '') =>
  text.split('→').map((side) => Number(/\d[\d,]*(\.\d+)?/.exec(side)?.[0].replaceAll(',', '')))
const figure = (text?: string) => change(text)[0] ?? Number.NaN

const submitButton = () => dialog().getByRole('button', { name: /^(确认)?提交$/ })

async function submit() {
  const written = page.waitForResponse(
    (response) => response.request().method() === 'POST' && /\/transactions\/$/.test(response.url()),
  )
  await submitButton().click()
  expect((await written).status()).toBeLessThan(300)
  await page.getByText(/^(提交|记录)成功$/).waitFor()
}

/** The portfolio's page shows the value that the preview has announced, and the new total. */
async function expectShown(id: string, worth = '') {
  const { portfolio_id } = await get<Holding>(`/assets/${id}`)
  const total = (await books(id)).portfolio / 100
  await journey.open(`subpages/portfolio/detail/detail?id=${portfolio_id}`)
  const place = page.locator('.page:not([aria-hidden])')
  const money = total.toLocaleString('en-US', { minimumFractionDigits: 2 })
  await place.getByText(`¥${money}`, { exact: true }).first().waitFor()
  await place
    .getByText(worth.split('→ ')[1] ?? '', { exact: true })
    .first()
    .waitFor()
}

test('a purchase, a partial sale and a sale of the rest change holding, portfolio and cash as previewed', async () => {
  const fill = (placeholder: string, text: string) => (form: Locator) =>
    form.getByPlaceholder(placeholder).fill(text)
  const trades: [code: string, tab: string, enter: (form: Locator) => Promise<void>, purse: string][] = [
    ['980101', '买入', fill('请输入买入份额', '1000'), 'cash'],
    ['980101', '卖出', fill('请输入卖出份额', '500.5'), 'cash'],
    ['980101', '卖出', (form) => form.getByRole('button', { name: '清仓' }).click(), 'cash'],
    ['LKSP', '买入', fill('请输入买入份额', '3'), 'dollars'],
  ]
  for (const [code, tab, enter, purse] of trades) {
    const { id, form } = await openRecord(code)
    await form.getByRole('tab', { name: tab }).click()
    await enter(form)
    await form.getByPlaceholder('选填').first().fill('1.5')
    await choose('现金账户')
    const before = await books(id)
    const told = await preview()
    const [quantityBefore, quantity = 0] = change(told['份额'])
    const [valueBefore = 0, value = 0] = change(told['当前市值'])
    const [balanceBefore = 0, balance = 0] = change(told['资金账户'])
    const fromCash = { cash: before.cash, dollars: before.dollars, [purse]: cents(balance) }
    expect([before.quantity, before.value]).toEqual([quantityBefore, cents(valueBefore)])
    expect(before[purse as 'cash']).toBe(cents(balanceBefore))
    const paid = cents(figure(told['金额'])) - (tab === '买入' ? 0 : 150)
    expect(Math.abs(cents(balance) - cents(balanceBefore))).toBe(paid)
    await submit()

    const after = await books(id)
    expect(after).toEqual({
      ...fromCash,
      quantity,
      value: cents(value),
      cny: after.cny,
      portfolio: before.portfolio + after.cny - before.cny,
    })
    if (tab === '买入') await expectShown(id, told['当前市值'])
  }
})

test('a dividend brings cash after tax, or units', async () => {
  const cash = await openRecord('980101')
  await cash.form.getByRole('tab', { name: '分红' }).click()
  await cash.form.getByPlaceholder('请输入分红总额').fill('100')
  await cash.form.getByPlaceholder('卖出补扣税额').fill('10')
  await choose('现金账户')
  const before = await books(cash.id)
  expect(figure((await preview())['金额'])).toBe(90)
  await submit()
  expect(await books(cash.id)).toEqual({ ...before, cash: before.cash + 9000 })

  const shares = await openRecord('980101')
  await shares.form.getByRole('tab', { name: '分红' }).click()
  await shares.form.getByRole('radio', { name: '红利再投' }).click()
  await shares.form.getByPlaceholder('请输入再投份额').fill('50')
  const told = await preview()
  await submit()
  const after = await books(shares.id)
  expect(change(told['份额'])).toEqual([before.quantity, before.quantity + 50])
  expect(after).toMatchObject({
    quantity: before.quantity + 50,
    value: cents(change(told['当前市值'])[1] ?? 0),
    cash: before.cash + 9000,
  })
})

test('a Hong Kong Connect purchase is settled in CNY, with its fee items', async () => {
  const { id, form } = await openRecord('09812')
  await form.getByPlaceholder('请输入买入份额').fill('200')
  await form.getByPlaceholder('0.00').first().fill('8100')
  await press('填写明细')
  const fees = dialog().getByPlaceholder('0.00')
  await fees.nth(0).fill('8.1')
  await fees.nth(1).fill('8.9')
  await dialog().getByText('¥17.00').waitFor()
  await press('确认')
  await choose('现金账户')
  const before = await books(id)
  const told = await preview()
  expect([figure(told['金额']), figure(told['手续费'])]).toEqual([8117, 17])
  await submit()
  const after = await books(id)
  expect(after).toMatchObject({
    quantity: before.quantity + 200,
    value: cents(change(told['当前市值'])[1] ?? 0),
    cash: before.cash - 811_700,
    portfolio: before.portfolio + after.value - before.value,
  })
  await expectShown(id, told['当前市值'])
})

test("moves money from a fund to a custom asset, and corrects that one's value", async () => {
  const fund = await findHolding('980512')
  const transfer = await openRecord('银行稳健理财180天', 'record-custom')
  await transfer.form.getByPlaceholder('请输入金额').fill('1000')
  await transfer.form.getByPlaceholder('选填').first().fill('5')
  await choose('澜石现金添利货币B')
  const before = await books(transfer.id)
  const source = await books(fund)
  const told = await preview()
  await submit()
  const after = await books(transfer.id)
  expect(change(told['总资产']).map(cents)).toEqual([before.value, after.value])
  expect(after.value).toBe(before.value + 99_500)
  expect((await books(fund)).value).toBe(source.value - 100_000)
  // Both holdings are in the same portfolio, so that only the fee is lost.
  expect(after.portfolio).toBe(before.portfolio - 500)

  const correction = await openRecord('银行稳健理财180天', 'record-custom')
  await correction.form.getByRole('tab', { name: '修正' }).click()
  await correction.form.getByPlaceholder('请输入最新总资产').fill('60000')
  expect(change((await preview())['总资产'])).toEqual([50_995, 60_000])
  await submit()
  expect(await books(correction.id)).toMatchObject({
    value: 6_000_000,
    portfolio: after.portfolio + 6_000_000 - after.value,
  })
  await expectShown(correction.id, '→ ¥60,000.00')
})

test('an order waits until its price is known', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'velmora-'))
  const file = join(folder, 'books.db')
  try {
    await journey.end()
    await startSignedIn({ file })
    const { id, form } = await openRecord('980101')
    const before = await books(id)
    await form.getByRole('button', { name: '今日', exact: true }).click()
    await press('提前录入 ›')
    await dialog().getByPlaceholder('0.00').first().fill('500')
    await dialog().getByPlaceholder('0.00').last().fill('0.6')
    await press('保存')
    await page.getByText('已记为待补全交易').waitFor()
    expect(await get<object[]>('/pending-transactions/')).toHaveLength(1)
    expect(await books(id)).toEqual(before)

    await journey.end()
    await startSignedIn({ file, today: '2026-12-23' })
    await expect.poll(() => get('/pending-transactions/')).toEqual([])
    const price = await get<{ original_price: number }>(`/assets/${id}/snapshot-price?date=2026-12-22`)
    const bought = cents(499.4 / price.original_price) / 100
    expect((await books(id)).quantity).toBeCloseTo(before.quantity + bought, 4)
  } finally {
    await rm(folder, { recursive: true })
  }
})

test('refuses invalid input with a reason before anything is saved', async () => {
  const before = await get<object[]>('/assets/simple')
  const fund = await openRecord('980101')
  const refusals: [tab: string, placeholder: string, text: string, word: string, button: string][] = [
    ['买入', '请输入买入份额', '1.2.3', '数字格式有误', '去修改'],
    ['买入', '请输入价格/净值', '1，5000', '数字格式有误', '去修改'],
    ['卖出', '请输入卖出份额', '99999999', '卖出份额超出持有', '知道了'],
  ]
  for (const [tab, placeholder, text, word, button] of refusals) {
    await fund.form.getByRole('tab', { name: tab }).click()
    await fund.form.getByPlaceholder(placeholder).fill(text)
    await press('预览')
    await page.getByText(word).waitFor()
    await press(button)
    await fund.form.getByPlaceholder(placeholder).fill('1.5')
  }

  const note = await openRecord('09812')
  await note.form.getByPlaceholder('请输入买入份额').fill('200')
  for (const [index, text] of ['8100', '17', '9000'].entries())
    await note.form
      .locator('.form-row', { hasText: /成交金额|^费用|实际支出/ })
      .nth(index)
      .locator('input')
      .fill(text)
  await press('预览')
  await page.getByText('三项金额对不上').waitFor()
  await press('去修改')

  const custom = await openRecord('银行稳健理财180天', 'record-custom')
  await custom.form.getByRole('tab', { name: '转出' }).click()
  await custom.form.getByPlaceholder('请输入金额').fill('50000.01')
  await press('预览')
  await page.getByText('「银行稳健理财180天」的余额不足').waitFor()
  expect(await get('/assets/simple')).toEqual(before)
})

/**
 * The backend stores the write, but its response is lost `times` times: replaced by `status`, or by a network error.
 */
async function loseResponses(times: number, status?: number) {
  const lose = async (route: Route) => {
    await route.fetch()
    await (status ? route.fulfill({ status, body: '' }) : route.abort())
  }
  await page.route(/\/(pending-)?transactions\/$/, lose, { times })
}

test('saves a transaction once, whatever happens to its response', async () => {
  const { id, form } = await openRecord('980101')
  const { quantity } = await books(id)
  const typed = form.getByPlaceholder('请输入买入份额')
  await typed.fill('100')
  await preview()
  // The app retries with the same idempotency key.
  await loseResponses(1)
  await loseResponses(1, 504)
  await submitButton().click()
  await page.getByText('提交成功').waitFor()
  expect((await books(id)).quantity).toBe(quantity + 100)

  const later = await openRecord('980101')
  await later.form.getByPlaceholder('请输入买入份额').fill('70')
  await preview()
  await loseResponses(4)
  await submitButton().click()
  await page.getByText('还没有等到结果').waitFor()
  await press('稍后再说')
  expect(await later.form.getByPlaceholder('请输入买入份额').inputValue()).toBe('70')
  await submitButton().click()
  await page.getByText('提交成功').waitFor()
  expect((await books(id)).quantity).toBe(quantity + 170)

  const order = await openRecord('980101')
  await order.form.getByRole('button', { name: '今日', exact: true }).click()
  await press('提前录入 ›')
  await dialog().getByPlaceholder('0.00').first().fill('500')
  await loseResponses(2)
  await press('保存')
  await page.getByText('已记为待补全交易').waitFor()
  expect(await get<object[]>('/pending-transactions/')).toHaveLength(1)
})

test('five quick taps and the back key during a save add one transaction, and close no other page', async () => {
  const { id, form } = await openRecord('980101')
  const { quantity } = await books(id)
  await form.getByPlaceholder('请输入买入份额').fill('100')
  await preview()
  let letGo = () => {}
  const held = new Promise<void>((resolve) => (letGo = resolve))
  await page.route(/\/transactions\/$/, async (route) => {
    await held
    await route.continue()
  })
  const sent = page.waitForRequest(/\/transactions\/$/)
  await submitButton().evaluate((button: HTMLElement) => {
    for (let tap = 0; tap < 5; tap++) button.click()
  })
  await sent
  await journey.open('pages/home/home')
  letGo()
  await expect.poll(async () => (await books(id)).quantity).toBe(quantity + 100)
  await page.waitForLoadState('networkidle')
  await page.locator('[data-page="pages/home/home"]:not([aria-hidden])').waitFor()
  expect((await books(id)).quantity).toBe(quantity + 100)
})

test('saves what the preview shows, whatever is typed afterwards', async () => {
  const { id, form } = await openRecord('980101')
  const { quantity } = await books(id)
  const typed = form.getByPlaceholder('请输入买入份额')
  await typed.fill('100')
  await page.route(/\/transactions\/preview$/, async (route) => {
    await typed.fill('1000')
    await route.continue()
  })
  expect(change((await preview())['份额'])).toEqual([quantity, quantity + 100])
  await submit()
  expect((await books(id)).quantity).toBe(quantity + 100)
})

test("doesn't count a correction whose response was lost twice", async () => {
  const correction = await openRecord('银行稳健理财180天', 'record-custom')
  await correction.form.getByRole('tab', { name: '修正' }).click()
  await correction.form.getByPlaceholder('请输入最新总资产').fill('60000')
  await preview()
  await loseResponses(2)
  await submitButton().click()
  await page.getByText('记录成功').waitFor()
  expect((await books(correction.id)).value).toBe(6_000_000)
})

test("uses the ledger's day on a phone in New York whose clock is days behind", async () => {
  await journey.end()
  await startSignedIn({ zone: 'America/New_York', phoneTime: '2026-12-19T21:00:00-05:00' })
  const { id, form } = await openRecord('银行稳健理财180天', 'record-custom')
  await form.getByPlaceholder('请输入金额').fill('1000')
  await form.getByText('今天').waitFor()
  await preview()
  await submit()
  const { items } = await get<{ items: { date: string }[] }>(
    `/transactions/account-records?asset_id=${id}&limit=1`,
  )
  expect(items[0]?.date.slice(0, 10)).toBe('2026-12-22')
})
