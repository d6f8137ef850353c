import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { startJourney, type Journey } from './support'

let journey: Journey
let folder: string

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'portfolio-'))
})
afterEach(async () => {
  await journey.end()
  rmSync(folder, { recursive: true })
})

const tab = 'pages/portfolio/portfolio'
const user = '13900000001'
const on = (page: Page, path: string) => page.locator(`[data-page="${path}"]`)
const press = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).last().click()
const expectText = (page: Page, text: string) => page.getByText(text, { exact: true }).last().waitFor()

const ask = (page: Page, field: string) =>
  page.getByRole('group', { name: field }).getByRole('button').click()

async function addCustomAsset(page: Page, name: string, fill: () => Promise<void>) {
  await press(page, '添加')
  await page.getByRole('radio', { name: /自定义资产/ }).click()
  await press(page, '确定')
  await page.getByPlaceholder('请输入资产名称').fill(name)
  await ask(page, '资产类型')
  await page.getByRole('option', { name: '存款' }).click()
  await fill()
  await press(page, '保存')
  await page.locator('.holding-list').getByText(name).first().waitFor()
}

test('a new user manages a portfolio of custom assets', async () => {
  const settings = { file: join(folder, 'books.db'), sampleAccount: false }
  journey = await startJourney(settings)
  let { page } = journey
  await journey.signIn(user)
  await journey.open(tab)

  await press(page, '新建组合')
  await page.getByPlaceholder('请输入组合名称').fill('旅行基金')
  await page.getByPlaceholder('留空则不设置目标').fill('20000')
  await page.getByRole('radio', { name: '图标' }).click()
  await press(page, 'rocket')
  await press(page, '保存')
  const detail = on(page, 'subpages/portfolio/detail/detail')
  await detail.getByRole('heading', { name: '旅行基金' }).waitFor()

  await addCustomAsset(page, '美元存款', async () => {
    await ask(page, '币种')
    await page.getByRole('option', { name: '美元 USD' }).click()
    await page.getByPlaceholder('请输入金额').fill('1000')
    await expectText(page, '美元 USD')
  })
  await addCustomAsset(page, '定期存款', async () => {
    await page.getByPlaceholder('请输入金额').fill('3000')
    await press(page, /^期限与计息/)
    await page.getByRole('switch', { name: '按日计息' }).click()
    await page.getByPlaceholder('如: 1.25').fill('2.5')
  })

  // Both pages show the same total.
  const total = await detail.locator('.total').innerText()
  expect(Number(total.replace(/[¥,]/g, ''))).toBeGreaterThan(3000 + 5000)
  const progress = await detail.locator('.goal b').innerText()
  await press(page, '返回')
  await on(page, tab).getByText(total).waitFor()
  expect(await on(page, tab).locator('.share').innerText()).toBe(`占组合合计 100.0% · 目标 ${progress}`)

  await press(page, '打开组合 旅行基金')
  await press(page, /^排序/)
  const stored = page.waitForResponse((response) => response.request().method() === 'PUT')
  await page.getByRole('option', { name: '金额升序' }).click()
  await stored
  const names = async (place: string) =>
    (await on(page, place).locator('.holding-list').innerText()).match(/美元存款|定期存款/g)
  await expect.poll(() => names('subpages/portfolio/detail/detail')).toEqual(['定期存款', '美元存款'])
  await journey.end()

  journey = await startJourney(settings)
  page = journey.page
  // Two days later, the app suggests to show the only portfolio without a list.
  await page.clock.install({ time: Date.now() + 2 * 86_400_000 })
  await journey.signIn(user)
  await journey.open(tab)
  await press(page, /开启单组合模式/)
  await press(page, '开启')
  await expect.poll(() => names(tab)).toEqual(['定期存款', '美元存款'])
  await press(page, '新建组合')
  await page.getByPlaceholder('请输入组合名称').fill('备用金')
  await press(page, '保存')
  await on(page, 'subpages/portfolio/detail/detail').getByRole('heading', { name: '备用金' }).waitFor()
  await press(page, '返回')

  await press(page, '打开组合 旅行基金')
  await expect.poll(() => names('subpages/portfolio/detail/detail')).toEqual(['定期存款', '美元存款'])
  await page.getByRole('button', { name: /更多/ }).first().click()
  await press(page, /^删除资产/)
  await press(page, '删除')
  await expect.poll(() => names('subpages/portfolio/detail/detail')).toEqual(['美元存款'])
})

test('adds tags to a portfolio and its holdings, and a target price to a listed one', async () => {
  journey = await startJourney()
  const { page } = journey
  await journey.signIn()
  await journey.open(tab)
  await press(page, '管理组合 养老定投')
  await press(page, '设置标签')
  await press(page, '卫星')
  await press(page, '确定')
  await on(page, tab).locator('article').first().getByText('卫星').waitFor()

  // The finger touches the avatar, but the whole card is tappable.
  const shares = on(page, tab).locator('article').filter({ hasText: '股票账户' })
  await shares.locator('.portfolio-avatar').click({ force: true })
  const detail = on(page, 'subpages/portfolio/detail/detail')
  const actions = detail.getByRole('button', { name: /更多/ }).first()
  await actions.click()
  await press(page, /^价格锚点/)
  await page.getByPlaceholder('价格跌到该值时提醒').fill('0.5')
  await press(page, '保存')
  await expectText(page, '已保存')
  await actions.click()
  await press(page, /^价格锚点/)
  await expect.poll(() => page.getByPlaceholder('价格跌到该值时提醒').inputValue()).toBe('0.5000')
  await press(page, '关闭')

  await actions.click()
  await press(page, /^设置标签/)
  await press(page, '备用')
  await press(page, '确定')
  await detail.locator('.holding-list').getByText('备用').first().waitFor()
})

test('the sort options stand still on a phone that is 360 pixels wide', async () => {
  journey = await startJourney({ width: 360 })
  const { page } = journey
  await journey.signIn()
  await journey.open(tab)
  const widths = await page.getByRole('tablist', { name: '排序' }).evaluate(async (row) => {
    const found: number[] = []
    while (found.length < 10) {
      await new Promise(requestAnimationFrame)
      found.push(row.scrollWidth)
    }
    return found
  })
  expect(new Set(widths).size).toBe(1)
})
