import type { Page } from 'playwright-core'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { ask, cents } from './books'
import { startWalk, type Walk } from './support'

let walk: Walk
let page: Page
let portfolio: string
beforeEach(async () => {
  walk = await startWalk({ today: '2026-12-22' })
  page = walk.page
  await walk.signIn('13900000005')
  await walk.open('pages/home/home')
  portfolio = (await ask<{ id: string }>(page, '/portfolios/', { name: '新账本' })).id
})
afterEach(() => walk.end())

const front = () => page.locator('.page:not([inert])')
const press = (name: string | RegExp) => page.getByRole('button', { name }).last().click()

async function total(): Promise<number> {
  const portfolios = await ask<{ total_amount?: number }[]>(page, '/portfolios/')
  return cents(portfolios[0]?.total_amount ?? 0)
}

async function find(keyword: string, code: string) {
  await walk.open(`subpages/portfolio/system-assets/system-assets?portfolioId=${portfolio}`)
  await front().getByRole('searchbox').fill(keyword)
  const row = front()
    .getByRole('listitem')
    .filter({ has: page.getByText(code, { exact: true }) })
  await row.getByRole('button', { name: /添加$/ }).click()
  await front().getByRole('tab', { name: '首次买入交易' }).waitFor()
}

const value = async (place: number) =>
  Number(await front().getByPlaceholder('0.0000').nth(place).inputValue())

async function add() {
  await press('确认添加')
  await page.getByText('添加成功').waitFor()
}

test('a new user finds listed holdings and adds them as they stand, or by their first buy', async () => {
  const rates = { CNY: 1, HKD: 0, USD: 0 }
  for (const currency of ['HKD', 'USD'] as const) {
    const { rate } = await ask<{ rate: number }>(page, `/exchange-rates/latest/${currency}/CNY`)
    rates[currency] = rate
  }

  // By the first letters of its name, as it stands today.
  await find('lsdp300', '980101')
  await front().getByPlaceholder('0.00', { exact: true }).first().fill('1000')
  let expected = cents(1000 * (await value(0)))
  await add()
  expect(await total()).toBe(expected)

  const buys = [
    { keyword: '稳健', code: '980214', shares: 200, currency: 'CNY' },
    { keyword: '09801', code: '09801', shares: 100, currency: 'HKD' },
    { keyword: 'LKSP', code: 'LKSP', shares: 3, currency: 'USD' },
  ] as const
  for (const { keyword, code, shares, currency } of buys) {
    await find(keyword, code)
    await front().getByRole('tab', { name: '首次买入交易' }).click()
    await expect.poll(() => value(0)).toBeGreaterThan(0)
    await front().getByPlaceholder('0.00', { exact: true }).first().fill(String(shares))
    await add()
    const [newest] = (
      await ask<{ code: string; original_price: number; quantity: number }[]>(page, '/assets/')
    ).filter((asset) => asset.code === code)
    expect(newest?.quantity).toBe(shares)
    expected += cents(shares * (newest?.original_price ?? 0) * rates[currency])
    expect(await total()).toBe(expected)
  }

  await find('09812', '09812')
  await front().getByRole('switch', { name: '港股通' }).click()
  await press('开启')
  await front().getByRole('tab', { name: '首次买入交易' }).click()
  await front().getByPlaceholder('0.00', { exact: true }).first().fill('500')
  await front().getByPlaceholder('0.00', { exact: true }).nth(1).fill('20000')
  await front().getByPlaceholder('选填').first().fill('25')
  await add()
  const bought = (await total()) - expected
  expect(bought).toBeGreaterThan(0)

  await walk.open(`subpages/portfolio/detail/detail?id=${portfolio}`)
  await front().getByText('共 5 项资产').waitFor()
  await front()
    .locator('.hero-figure')
    .getByText(`¥${((expected + bought) / 100).toLocaleString('en-US', { minimumFractionDigits: 2 })}`)
    .waitFor()
})

test('what is missing, malformed or far off is told before anything is stored', async () => {
  await find('980101', '980101')
  await press('确认添加')
  await page.getByText('请输入有效的持有份额').waitFor()
  await front().getByPlaceholder('0.00', { exact: true }).first().fill('1,2x')
  await press('确认添加')
  await page
    .getByText(/格式|数字/)
    .first()
    .waitFor()
  expect(await total()).toBe(0)
})
