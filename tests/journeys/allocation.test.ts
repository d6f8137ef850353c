import type { Page } from 'playwright-core'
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
const amountsIn = (texts: string[]) =>
  texts.map((text) => Number(/¥([\d,]+\.\d\d)/.exec(text)?.[1]?.replaceAll(',', '')))

test('from the home tab to a single stock, whose amount is the sum of its holdings', async () => {
  await journey.open('pages/home/home')
  await press(/您的持仓集中度/)
  await topPage().getByText('个股集中 Top5').waitFor()
  await press(/^澜川银行/)
  await topPage().getByText('来源资产列表').waitFor()
  const [whole] = amountsIn([await topPage().locator('.hero-figure').innerText()])
  const parts = amountsIn(await topPage().locator('.entry-row .money').allInnerTexts())
  expect(parts.length).toBeGreaterThan(3)
  expect(parts.reduce((sum, part) => sum + part, 0)).toBeCloseTo(whole!, 2)

  await press(/^澜石大盘300ETF/)
  const sheet = page.getByRole('dialog', { name: '澜石大盘300ETF' })
  const weight = /权重\s*([\d.]+%)/.exec(await sheet.innerText())![1]!
  await sheet.getByRole('button', { name: '看指数详情' }).click()
  await topPage().getByPlaceholder('搜索代码 / 名称').fill('澜川')
  await expect.poll(() => topPage().locator('ol li').allTextContents()).toHaveLength(1)
  expect(await topPage().locator('ol li').textContent()).toContain(weight)
})

test('switches the classification of industries, and keeps the list if that fails', async () => {
  await journey.open('subpages/analysis/configuration/equity?anchor=industry')
  const title = topPage().getByRole('heading', { name: /^行业分布/ })
  await expect.poll(() => title.innerText()).toContain('申万一级')
  await page.route('**/equity?industry_standard=gics', (route) =>
    route.fulfill({ status: 500, json: { detail: '行业数据正在更新' } }),
  )
  const choose = (name: string) => topPage().getByRole('radio', { name }).click()
  await choose('GICS一级')
  await page.getByText('行业数据正在更新').waitFor()
  await expect.poll(() => title.innerText()).toContain('申万一级')
  await topPage().getByRole('button', { name: /^传媒/ }).waitFor()
  await page.unroute('**/equity?industry_standard=gics')
  await choose('GICS一级')
  await press(/^信息技术/)
  await topPage().getByRole('tab', { name: '底层资产' }).click()
  await topPage().getByText('空心树软件').waitFor()
})
