import type { Page, Route } from 'playwright-core'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { startJourney, type Journey } from './support'

let journey: Journey
let page: Page
beforeEach(async () => {
  journey = await startJourney({ today: '2026-12-22' })
  page = journey.page
  await journey.signIn()
})
afterEach(() => journey.end())

const topPage = () => page.locator('.page:not([aria-hidden])')
const press = (name: string | RegExp) => topPage().getByRole('button', { name }).last().click()

test('an asset without a cost gets one, and then appears in the ranking', async () => {
  await journey.open('pages/analysis/profit/pages/holding-rank?tab=asset')
  const ranked = topPage().getByText('南丫茶饮')
  await press(/展开更多/)
  expect(await ranked.count()).toBe(0)

  await journey.open('pages/analysis/profit/pages/unmaintained-assets?metric_type=cost_price')
  await press(/南丫茶饮/)
  await press('去「数据校准」→')
  const cost = topPage().locator('section').filter({ hasText: '单位成本校准' })
  await cost.getByRole('button', { name: '手动校准' }).click()
  await page.getByRole('button', { name: '继续校准' }).click()
  await page.getByRole('group', { name: '单位成本' }).getByRole('textbox').fill('1')
  await page.getByRole('button', { name: '保存' }).last().click()
  await cost.getByText('上次校准').waitFor()
  await press('返回')
  await press('返回')
  await topPage().getByText('未维护资产').waitFor()
  await expect.poll(() => topPage().getByText('南丫茶饮').count()).toBe(0)

  await journey.open('pages/analysis/profit/pages/holding-rank?tab=asset')
  await press(/展开更多/)
  await ranked.waitFor()
})

test('shows the last of several quick choices, and the home tab links to the parts of its figure', async () => {
  await journey.open('pages/home/home')
  const text = await topPage().locator('.day .profit').innerText()
  const [shown, rate] = text.match(/[\d,]+\.\d\d%?/g)!
  await press('查看每日收益详情')
  await topPage().getByText('收益日历').waitFor()
  await topPage().locator('.hero-figure', { hasText: shown }).waitFor()
  await topPage().getByText(rate!).first().waitFor()

  const held: Route[] = []
  await page.route('**/xirr/assets?**', (route) => void held.push(route))
  await journey.open('pages/analysis/profit/pages/xirr-rank?tab=asset')
  for (const name of ['养老定投', '股票账户', '养老定投', '股票账户']) {
    await topPage().locator('.choices .portfolio').click()
    await page.getByRole('option', { name }).click()
    await page.getByRole('listbox').waitFor({ state: 'detached' })
  }
  // Answer the newest request first. The last choice equals the second one, whose response it uses.
  await expect.poll(() => held.length).toBe(3)
  for (const route of held.reverse()) {
    await route.fulfill({ response: await route.fetch() })
    await (await route.request().response())?.finished()
  }
  await topPage().locator('[aria-busy=false]').waitFor()
  const rows = await topPage().locator('.rank-list li').allInnerTexts()
  expect(rows.length).toBeGreaterThan(0)
  expect(rows.filter((row) => !row.includes('股票账户'))).toEqual([])
})
