import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterEach, expect, test } from 'vitest'
import { ask } from './books'
import { startJourney, type Journey } from './support'

let journey: Journey
let page: Page
afterEach(() => journey.end())

async function begin(options: Parameters<typeof startJourney>[0] = {}) {
  journey = await startJourney({ today: '2026-12-22', ...options })
  page = journey.page
  await journey.signIn()
}

interface Holding {
  id: string
  code: string
  name: string
  portfolio_id: string
  quantity: number
  original_amount: number
  cumulative_pnl: number
}
const find = async (name: string) => {
  const holdings = await ask<Holding[]>(page, '/assets/')
  return holdings.find((holding) => holding.code === name || holding.name === name)!
}
const tradesOf = (id: string) =>
  ask<{ id: string; type: string; date: string }[]>(page, `/transactions/?asset_id=${id}&limit=2000`)

const top = () => page.locator('.page:not([aria-hidden])').last()
const press = (name: string | RegExp) => page.getByRole('button', { name }).last().click()
const field = (label: string) => top().getByRole('group', { name: label }).locator('input')

test('finds an old purchase by its month and corrects it, and deletes a transfer with its counterpart', async () => {
  await begin()
  const before = await find('980101')
  const pocket = await find('980501')
  await journey.open(`subpages/transaction/list/list?assetId=${before.id}`)
  await top().locator('.tools .month').click()
  await page.getByRole('tab', { name: '2023年' }).click()
  await page.getByRole('dialog').getByRole('button', { name: /^11月/ }).click()
  const month = top().locator('[data-month="2023-11"]')
  await expect.poll(() => month.boundingBox().then((box) => box && box.y > 0 && box.y < 500)).toBe(true)
  await month.getByRole('button', { name: /^买入/ }).first().click()
  await press('编辑')
  const units = Number((await field('买入份额').inputValue()).replace(',', ''))
  await field('买入份额').fill(String(units + 100))
  await press('保存')
  await page.getByText('保存成功').waitFor()
  await expect.poll(async () => (await find('980101')).quantity).toBeCloseTo(before.quantity + 100, 2)
  expect((await find('980101')).cumulative_pnl).not.toBe(before.cumulative_pnl)

  // Back in the list, finds the latest purchase that was paid from another holding.
  await page.getByRole('button', { name: '返回' }).last().click()
  await top().locator('.tools .month').click()
  await page.getByRole('tab', { name: '2026年' }).click()
  await page.getByRole('dialog').getByRole('button', { name: /^11月/ }).click()
  const linked = top().locator('.transaction-row', { hasText: '主交易' }).first()
  await linked.locator('.cover').click()
  await top().getByRole('button', { name: '删除', exact: true }).click()
  await page.getByText('将同时移除关联交易').waitFor()
  await press('确定删除')
  await page.getByText('删除成功').waitFor()
  // The money is returned to the payment account, with a little interest since.
  const returned = async () => (await find('980501')).original_amount - pocket.original_amount
  await expect.poll(returned).toBeGreaterThanOrEqual(1500)
  expect(await returned()).toBeLessThan(1510)
})

test('deletes 250 transactions at once, and keeps the opening position', async () => {
  await begin()
  const { id, portfolio_id } = await find('980101')
  const known = await tradesOf(id)
  const items = Array.from({ length: 250 - known.length }, (_, day) => ({
    direction: 'buy',
    price: 1.5,
    quantity: 10,
    amount: 15,
    allow_duplicate: true,
    tx_date: new Date(Date.UTC(2025, 0, 1 + day)).toISOString().slice(0, 10),
  }))
  await ask(page, '/simple-transactions/batch', { asset_id: id, portfolio_id, mode: 'full', items })
  expect(await tradesOf(id)).toHaveLength(250)

  await journey.open(`subpages/transaction/list/list?assetId=${id}`)
  await press('批量删除')
  await press('全选')
  await press('删除 (250)')
  await page.getByText('确认删除 250 笔交易？').waitFor()
  await press(/^删除$/)
  await page.getByText('已删除 250 笔').waitFor()
  await top().getByText('暂无交易记录').waitFor()
  expect(await tradesOf(id)).toEqual([])
})

test('completes an order when its price is known, and keeps it in the history', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'velmora-orders-'))
  try {
    await begin({ file: join(folder, 'books.db') })
    const { id, portfolio_id, quantity } = await find('980101')
    const order = { asset_id: id, portfolio_id, direction: 'buy', nav_date: '2026-12-22', amount: '10000' }
    await ask(page, '/pending-transactions/', order)
    await journey.open('subpages/transaction/pending-transactions/pending-transactions')
    await top().getByText('等净值').waitFor()
    await journey.end()

    await begin({ file: join(folder, 'books.db'), today: '2026-12-24' })
    await journey.open('subpages/transaction/pending-transactions/pending-transactions')
    await top().locator('.ledger-row', { hasText: '可补全' }).click()
    const sheet = page.getByRole('dialog', { name: '补全交易' })
    await sheet.getByRole('group', { name: '手续费' }).locator('input').fill('12')
    const shown = (name: string) => sheet.getByRole('group', { name }).locator('input').inputValue()
    const units = Number((await shown('买入份额')).replace(',', ''))
    expect(await shown('金额')).toBe('10,000.00')
    await press('预览')
    await press('完成这笔')
    await page.getByText('已补全并计入持仓').waitFor()
    expect((await find('980101')).quantity).toBeCloseTo(quantity + units, 2)

    await page.getByRole('tab', { name: '已完成' }).click()
    await top().locator('.ledger-row', { hasText: '¥10,000.00' }).click()
    await top().getByText('交易详情').waitFor()
    await top().getByText('¥9,988.00').waitFor()
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
})
