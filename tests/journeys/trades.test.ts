import type { Locator, Page } from 'playwright-core'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { ask, cents } from './books'
import { startWalk, type Walk } from './support'

let walk: Walk
let page: Page
beforeEach(async () => {
  walk = await startWalk({ today: '2026-12-22' })
  page = walk.page
  await walk.signIn()
  await walk.open('pages/home/home')
})
afterEach(() => walk.end())

interface Holding {
  id: string
  portfolio_id: string
  quantity: number
  amount: number
}

const get = <T>(path: string) => ask<T>(page, path)

/** What the books say of one holding, its portfolio and the user's cash, in cents of CNY. */
async function books(id: string) {
  const holding = await get<Holding>(`/assets/${id}`)
  const portfolios = await get<{ id: string; total_amount: number }[]>('/portfolios/')
  const { accounts } = await get<{ accounts: { currency: string; balance: number }[] }>('/cash/summary')
  return {
    quantity: holding.quantity,
    value: cents(holding.amount),
    portfolio: cents(portfolios.find((each) => each.id === holding.portfolio_id)?.total_amount ?? 0),
    cash: cents(accounts.find((account) => account.currency === 'CNY')?.balance ?? 0),
  }
}

async function openRecord(name: string, form = 'record'): Promise<{ id: string; form: Locator }> {
  const holdings = await get<{ id: string; name: string; code: string }[]>('/assets/simple')
  const id = holdings.find((holding) => holding.code === name || holding.name === name)?.id ?? ''
  await walk.open(`subpages/transaction/record/${form}?assetId=${id}`)
  const place = page.locator('.page:not([inert])')
  await place.getByRole('tab').first().waitFor()
  await expect.poll(() => place.getByRole('tab').count()).toBeGreaterThan(1)
  return { id, form: place }
}

const dialog = () => page.getByRole('dialog').last()
const press = (name: string | RegExp) => page.getByRole('button', { name }).last().click()

async function preview(): Promise<Record<string, string>> {
  await press('预览')
  await dialog().getByText('提交后资产状态').waitFor()
  const rows = await dialog().locator('dl > div').allTextContents()
  const labels = await dialog().locator('dt').allTextContents()
  return Object.fromEntries(
    labels.map((label, index) => [label, (rows[index] ?? '').slice(label.length).trim()]),
  )
}

/** "a → b" as two numbers. */
const change = (text = '') =>
  text.split('→').map((side) => Number(/\d[\d,]*(\.\d+)?/.exec(side)?.[0].replaceAll(',', '')))

async function submit() {
  const written = page.waitForResponse(
    (answer) => answer.request().method() === 'POST' && /\/transactions\/$/.test(answer.url()),
  )
  await dialog()
    .getByRole('button', { name: /^(确认)?提交$/ })
    .click()
  expect((await written).status()).toBeLessThan(300)
  await page.getByText(/^(提交|记录)成功$/).waitFor()
}

async function payFromCash() {
  await press('选择资金账户（可选）')
  await dialog().getByText('现金账户').click()
}

test('buying, selling a part and selling out move holding, portfolio and cash as previewed', async () => {
  const trades: [tab: string, enter: (form: Locator) => Promise<void>][] = [
    ['买入', (form) => form.getByPlaceholder('请输入买入份额').fill('1000')],
    ['卖出', (form) => form.getByPlaceholder('请输入卖出份额').fill('500.5')],
    ['卖出', (form) => form.getByRole('button', { name: '清仓' }).click()],
  ]
  for (const [tab, enter] of trades) {
    const { id, form } = await openRecord('980101')
    await form.getByRole('tab', { name: tab }).click()
    await enter(form)
    await payFromCash()
    const before = await books(id)
    const told = await preview()
    const [, quantity = 0] = change(told['份额'])
    const [valueBefore = 0, value = 0] = change(told['当前市值'])
    const paid = cents(change(told['金额'])[0] ?? 0)
    expect([before.value, told['资金账户']]).toEqual([cents(valueBefore), expect.any(String)])
    await submit()

    const after = await books(id)
    expect(after).toEqual({
      quantity,
      value: cents(value),
      portfolio: before.portfolio + cents(value) - before.value,
      cash: before.cash + (tab === '买入' ? -paid : paid),
    })
  }
})

test('a dividend brings cash after tax, or shares', async () => {
  const cash = await openRecord('980101')
  await cash.form.getByRole('tab', { name: '分红' }).click()
  await cash.form.getByPlaceholder('请输入分红总额').fill('100')
  await cash.form.getByPlaceholder('卖出补扣税额').fill('10')
  await press('选择资金账户（可选）')
  await dialog().getByText('现金账户').click()
  const before = await books(cash.id)
  await preview()
  await submit()
  expect(await books(cash.id)).toEqual({ ...before, cash: before.cash + 9000 })

  const shares = await openRecord('980101')
  await shares.form.getByRole('tab', { name: '分红' }).click()
  await shares.form.getByRole('radio', { name: '红利再投' }).click()
  await shares.form.getByPlaceholder('请输入再投份额').fill('50')
  const told = await preview()
  await submit()
  const after = await books(shares.id)
  expect(after.quantity).toBe(before.quantity + 50)
  expect(after.value).toBe(cents(change(told['当前市值'])[1] ?? 0))
  expect(after.cash).toBe(before.cash + 9000)
})

test('a buy through Hong Kong Connect is settled in yuan, with its fee items', async () => {
  const { id, form } = await openRecord('09812')
  await form.getByPlaceholder('请输入买入份额').fill('200')
  await form.getByPlaceholder('0.00').first().fill('8100')
  await press('填写明细')
  const fees = dialog().getByPlaceholder('0.00')
  await fees.nth(0).fill('8.1')
  await fees.nth(1).fill('8.9')
  await dialog().getByText('¥17.00').waitFor()
  await press('确认')
  await payFromCash()
  const before = await books(id)
  const told = await preview()
  expect(change(told['金额'])[0]).toBe(8117)
  await submit()
  const after = await books(id)
  expect(after.quantity).toBe(before.quantity + 200)
  expect(after.cash).toBe(before.cash - 811_700)
  expect(after.portfolio - before.portfolio).toBe(after.value - before.value)
})

test('money goes into a custom asset, and its value is corrected', async () => {
  const transfer = await openRecord('银行稳健理财180天', 'record-custom')
  const before = await books(transfer.id)
  await transfer.form.getByPlaceholder('请输入金额').fill('1000')
  await preview()
  await submit()
  expect((await books(transfer.id)).value).toBe(before.value + 100_000)

  const correction = await openRecord('银行稳健理财180天', 'record-custom')
  await correction.form.getByRole('tab', { name: '修正' }).click()
  await correction.form.getByPlaceholder('请输入最新总资产').fill('60000')
  await preview()
  await submit()
  expect(await books(correction.id)).toMatchObject({
    value: 6_000_000,
    portfolio: before.portfolio - before.value + 6_000_000,
  })
})

test('an order whose price is not out yet waits until it is', async () => {
  const { id, form } = await openRecord('980101')
  const before = await books(id)
  await form.getByRole('button', { name: '今日', exact: true }).click()
  await press('提前录入 ›')
  await dialog().getByPlaceholder('0.00').first().fill('500')
  await press('保存')
  await expect.poll(async () => (await get<object[]>('/pending-transactions/')).length).toBe(1)
  expect(await books(id)).toEqual(before)
})

test('what is wrong is refused with a word, and a dead network loses nothing', async () => {
  const { id, form } = await openRecord('980101')
  const quantity = form.getByPlaceholder('请输入买入份额')
  await quantity.fill('1.2.3')
  await press('预览')
  await page.getByText('数字格式有误').waitFor()
  await press('去修改')
  await quantity.fill('100')

  const before = await books(id)
  await preview()
  await page.route('**/transactions/', (route) => route.abort())
  await dialog().getByRole('button', { name: '提交', exact: true }).click()
  await page.getByText('提交失败，请重试').waitFor()
  expect(await quantity.inputValue()).toBe('100')
  await page.unroute('**/transactions/')
  await submit()
  expect((await books(id)).quantity).toBe(before.quantity + 100)

  const again = await openRecord('980101')
  await again.form.getByPlaceholder('请输入买入份额').fill('100')
  await again.form.getByText('账本已有相同记录').waitFor()
  await preview()
  await dialog().getByRole('button', { name: '提交', exact: true }).click()
  await page.getByText('这笔可能已经记过').waitFor()
  await press('返回检查')
  expect((await books(id)).quantity).toBe(before.quantity + 100)

  await dialog().getByRole('button', { name: '返回', exact: true }).click()
  await again.form.getByRole('tab', { name: '卖出' }).click()
  await again.form.getByPlaceholder('请输入卖出份额').fill('99999999')
  await press('预览')
  await page.getByText('卖出份额超出持有').waitFor()
})
