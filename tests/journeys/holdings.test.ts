import type { Page } from 'playwright-core'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { ask, cents } from './books'
import { startJourney, type Journey } from './support'

let journey: Journey
let page: Page
let portfolio: string
beforeEach(async () => {
  journey = await startJourney({ today: '2026-12-22' })
  page = journey.page
  await journey.signIn('13900000005')
  portfolio = (await ask<{ id: string }>(page, '/portfolios/', { name: '新账本' })).id
  await journey.open(`subpages/portfolio/system-assets/system-assets?portfolioId=${portfolio}`)
})
afterEach(() => journey.end())

interface Holding {
  code: string
  quantity: number
  amount: number
  original_price: number
  position_pnl_cny?: number
}

const topPage = () => page.locator('.page:not([aria-hidden])')
const press = (name: string | RegExp) => page.getByRole('button', { name }).last().click()
const tab = (name: string) => topPage().getByRole('tab', { name }).click()
const line = (name: string) => topPage().getByRole('group', { name, exact: true })
const field = (name: string) => line(name).getByRole('textbox')
const toggleSwitch = (name: string) => topPage().getByRole('switch', { name }).click()

const entry = (code: string) =>
  topPage()
    .getByRole('listitem')
    .filter({ has: page.getByText(code, { exact: true }) })

async function choose(code: string) {
  await topPage().getByRole('searchbox').fill(code)
  await page.keyboard.press('Enter')
  await entry(code).getByRole('button', { name: '添加', exact: true }).click()
  await topPage().getByRole('tab', { name: '首次买入交易' }).waitFor()
}

async function total(): Promise<number> {
  const [only] = await ask<{ total_amount?: number }[]>(page, '/portfolios/')
  return cents(only?.total_amount ?? 0)
}

async function rateOf(currency: string): Promise<number> {
  return currency === 'CNY'
    ? 1
    : (await ask<{ rate: number }>(page, `/exchange-rates/latest/${currency}/CNY`)).rate
}

/**
 * Submits the form with a double tap, which mustn't add two holdings. Returns the holding and the growth of the
 * total.
 */
async function add(code: string): Promise<{ holding: Holding; growth: number }> {
  const before = await total()
  await page.getByRole('button', { name: '确认添加' }).dblclick()
  await entry(code).getByText('已添加1 次').waitFor()
  const holdings = await ask<Holding[]>(page, '/assets/')
  const holding = holdings.find((each) => each.code === code)!
  const growth = (await total()) - before
  expect(growth).toBe(cents(holding.amount))
  return { holding, growth }
}

async function expectOnPage(count: number) {
  await journey.open(`subpages/portfolio/detail/detail?id=${portfolio}`)
  await topPage().getByText(`共 ${count} 项资产`).waitFor()
  const shown = ((await total()) / 100).toLocaleString('en-US', { minimumFractionDigits: 2 })
  await topPage().locator('.hero-figure').getByText(`¥${shown}`).waitFor()
}

test('finds a fund by its code, name and initials', async () => {
  const searches: string[] = []
  page.on('request', (request) => {
    if (request.url().includes('/assets/system/list')) searches.push(request.url())
  })
  const search = topPage().getByRole('searchbox')
  await search.fill('98')
  await topPage().getByText('继续输入以查找资产').waitFor()
  for (const keyword of ['980101', '大盘300指数', 'LSDP300Z']) {
    await search.fill(keyword)
    await entry('980101').getByText('澜石大盘300指数联接A').waitFor()
  }
  await search.fill('没有这只')
  await topPage().getByText('未找到「没有这只」').waitFor()
  expect(searches).toHaveLength(4)
})

test('adds a current position with its price and exchange rate', async () => {
  await choose('980101')
  await expect.poll(() => field('价格/净值').inputValue()).not.toBe('')
  const price = Number(await field('价格/净值').inputValue())
  await field('持有份额').fill('1234.56')
  expect(await add('980101')).toMatchObject({ growth: cents(1234.56 * price) })

  const usd = await rateOf('USD')
  await choose('LKSP')
  await field('价格/净值').fill('200')
  await field('持有金额').fill('3000')
  await toggleSwitch('计算持仓收益')
  await field('持仓单位成本价').fill('160')
  const { holding, growth } = await add('LKSP')
  expect(growth).toBe(cents(3000 * usd))
  expect(holding).toMatchObject({ quantity: 15, position_pnl_cny: cents(600 * usd) / 100 })
  await expectOnPage(2)
})

test('adds a first purchase with its quantity, and the paid amount as cost', async () => {
  const buys = [
    { code: '980214', currency: 'CNY', shares: 200 },
    { code: '09801', currency: 'HKD', shares: 100 },
    { code: 'LKSP', currency: 'USD', shares: 3 },
  ]
  for (const { code, currency, shares } of buys) {
    await choose(code)
    await tab('首次买入交易')
    await expect.poll(() => field('买入单价').inputValue()).not.toBe('')
    const price = Number(await field('买入单价').inputValue())
    await field('买入份额').fill(String(shares))
    expect(await add(code)).toMatchObject({ growth: cents(shares * price * (await rateOf(currency))) })
  }

  await choose('09812')
  await toggleSwitch('港股通')
  await press('开启')
  await tab('首次买入交易')
  await toggleSwitch('计算持仓收益')
  await expect.poll(() => field('买入单价').inputValue()).not.toBe('')
  await field('买入份额').fill('500')
  await field('成交金额').fill('20000')
  await field('费用').fill('25')
  expect(await field('实际支出').inputValue()).toBe('20,025.00')
  const { holding, growth } = await add('09812')
  expect(growth).toBe(cents(500 * holding.original_price * (await rateOf('HKD'))))
  expect(cents(holding.position_pnl_cny ?? 0)).toBe(growth - 2_002_500)
  await expectOnPage(4)
})

test('reports missing, invalid and implausible figures at their field, and saves nothing', async () => {
  const expectRefusal = async (name: string, word: string) => {
    await press('确认添加')
    await line(name).getByText(word).waitFor()
  }
  await choose('980101')
  await expectRefusal('持有份额', '请输入有效的持有份额')
  await field('持有份额').fill('1,0000')
  await press('确认添加')
  await page.getByText('「持有份额」里含有无法识别的字符').waitFor()
  await press('去修改')
  await line('持有份额').getByText('数字格式有误').waitFor()
  await field('持有份额').fill('9'.repeat(15))
  await expectRefusal('持有份额', '持有份额超出合理范围')

  await tab('首次买入交易')
  await field('买入份额').fill('100')
  await field('买入单价').fill('148')
  await line('买入单价')
    .getByText(/当日价格 ¥1\.\d+，请核对/)
    .waitFor()
  await field('买入单价').fill('')
  await expectRefusal('买入单价', '请输入有效的买入单价')
  expect(await ask(page, '/assets/')).toEqual([])
})
