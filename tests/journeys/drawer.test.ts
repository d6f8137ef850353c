import type { Page } from 'playwright-core'
import { afterEach, expect, test } from 'vitest'
import { ask } from './books'
import { startJourney, type Journey } from './support'

let journey: Journey
let page: Page
afterEach(() => journey.end())

async function openPortfolio(name: string, options: Parameters<typeof startJourney>[0] = {}) {
  journey = await startJourney({ today: '2026-12-22', ...options })
  page = journey.page
  await journey.signIn()
  await goToPortfolio(name)
}

async function goToPortfolio(name: string) {
  await journey.open('pages/home/home')
  const portfolios = await ask<{ id: string; name: string }[]>(page, '/portfolios/')
  await journey.open(
    `subpages/portfolio/detail/detail?id=${portfolios.find((portfolio) => portfolio.name === name)?.id}`,
  )
}

const card = (name: string) => page.locator('.page:not([aria-hidden]) .asset-card').filter({ hasText: name })
const drawer = () => page.locator('.asset-detail-drawer')
const row = (label: string) => drawer().locator('.drawer-row').filter({ hasText: label })
const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).last().click()

/** Taps the holding's name, because the whole card is tappable. */
async function openDrawer(name: string) {
  await card(name).getByRole('button', { name }).click()
  await drawer().getByRole('heading', { name }).waitFor()
}

async function choose(label: string, option: string, confirm?: string) {
  await row(label).getByRole('button').last().click()
  await page.getByRole('option', { name: option, exact: true }).click()
  if (confirm) await press(confirm)
  await row(label).getByText(option).waitFor()
}

test('changes in the drawer remain after a reload', async () => {
  await openPortfolio('养老定投')
  await openDrawer('澜石大盘300指数联接A')
  await press('设置资产别名')
  await page.getByLabel('别名', { exact: true }).fill('每月定投')
  await press('保存')
  await drawer().getByRole('heading', { name: '每月定投' }).waitFor()
  await choose('资产大类', '债券类', '确认修改')
  await choose('风险等级', '低风险', '确认修改')
  await choose('分红方式', '红利再投')
  await page.getByRole('switch', { name: '分红自动记账' }).click()
  await press('开启')
  await page.getByRole('switch', { name: '分红自动记账', checked: true }).waitFor()
  await row('关联货币资产').getByRole('button').last().click()
  await page.getByRole('dialog').last().getByText('活期备用').click()
  await row('关联货币资产').getByText('活期备用').waitFor()
  await row('默认申购费率').getByRole('button').last().click()
  await page.getByRole('option', { name: '自定义…' }).click()
  await page.getByLabel('设置默认申购费率').last().fill('0.12')
  const stored = page.waitForResponse(/fee-rate/)
  await page.keyboard.press('Enter')
  await row('默认申购费率').getByText('0.12%').waitFor()
  await stored
  // The enter key doesn't also press the button that gets the focus back.
  await page.getByRole('option', { name: '自定义…' }).waitFor({ state: 'detached' })

  await page.reload()
  await openDrawer('每月定投')
  for (const [label, text] of [
    ['系统名称', '澜石大盘300指数联接A'],
    ['资产大类', '债券类'],
    ['风险等级', '低风险'],
    ['分红方式', '红利再投'],
    ['关联货币资产', '活期备用'],
    ['默认申购费率', '0.12%'],
  ] as const) {
    await row(label).getByText(text).waitFor()
  }
  await page.getByRole('switch', { name: '分红自动记账', checked: true }).waitFor()
})

test('sets type, class with its usual risk and tags of a deposit, and reports a wrong price', async () => {
  await openPortfolio('存款与家庭备用金')
  await openDrawer('住房公积金')
  await choose('资产类型', '社保年金')
  await choose('资产大类', '债券类')
  await row('风险等级').getByText('中低风险').waitFor()
  await press('编辑')
  await page.getByRole('dialog').getByRole('button', { name: '备用', exact: true }).click()
  await press('确定')
  await card('住房公积金').getByText('备用', { exact: true }).waitFor()

  await page.reload()
  await openDrawer('住房公积金')
  await row('资产类型').getByText('社保年金').waitFor()
  await row('风险等级').getByText('中低风险').waitFor()
  await drawer().getByText('用途 备用').waitFor()
  await page.keyboard.press('Escape')
  await drawer().waitFor({ state: 'detached' })

  await goToPortfolio('股票账户')
  await openDrawer('澜川银行')
  await press('最新价格说明')
  await press(/问题类型/)
  await page.getByText('净值不准确').click()
  await press('提交反馈')
  await page.getByText('反馈已提交').waitFor()
})

test('each type of holding shows the same figures on its wide and compact card and in its drawer', async () => {
  await openPortfolio('港股美股与海外指数长期持有（夫妻共同账户）')
  const problems: string[] = []
  page.on('pageerror', ({ message }) => problems.push(message))
  await page.emulateMedia({ reducedMotion: 'reduce' })
  for (const portfolio of ['', '存款与家庭备用金']) {
    if (portfolio) await goToPortfolio(portfolio)
    const cards = page.locator('.page:not([aria-hidden]) .asset-card')
    // The first screen of cards is rendered first.
    await expect.poll(() => cards.count()).toBeGreaterThan(5)
    const worths = await cards.locator('strong').allTextContents()
    for (const [index, worth] of worths.entries()) {
      await cards.nth(index).locator('strong').click()
      await row('持有金额').getByText(worth, { exact: true }).waitFor()
      await page.keyboard.press('Escape')
      await drawer().waitFor({ state: 'detached' })
    }
    await page.getByRole('radio', { name: '紧凑' }).click()
    await page.locator('.asset-card.compact').first().waitFor()
    expect((await cards.locator('strong').allTextContents()).slice(0, worths.length)).toEqual(worths)
  }
  expect(problems).toEqual([])
})

test('the last of two quick taps applies, also while the backend is slow', async () => {
  await openPortfolio('股票账户', { badDays: 'slow 600 /cash/, slow 400 /assets/*/' })
  const first = '澜川银行'
  const second = '栖梧酒业'
  await card(second).waitFor()
  await page.evaluate(
    (names) => {
      const cards = [...document.querySelectorAll<HTMLElement>('.asset-card')]
      for (const name of names) cards.find((element) => element.textContent?.includes(name))?.click()
    },
    [first, second],
  )
  await drawer().getByRole('heading', { name: second }).waitFor()
  await press('设置资产别名')
  await page.getByLabel('别名', { exact: true }).fill('压箱底')
  await press('保存')
  await drawer().getByRole('heading', { name: '压箱底' }).waitFor()
  await page.getByText('别名已更新').waitFor()
  const holdings = await ask<{ name: string; alias?: string }[]>(page, '/assets/simple')
  expect(holdings.filter(({ alias }) => alias === '压箱底').map(({ name }) => name)).toEqual([second])
})

test('masks amounts and names on every card and in its drawer', async () => {
  await openPortfolio('存款与家庭备用金')
  // The number of holdings below the last card.
  await page.getByText(/^共 \d+ 项活跃资产$/).waitFor()
  const names = await page.locator('.asset-card').count()
  expect(names).toBeGreaterThan(3)
  await page.evaluate(() => {
    localStorage.setItem('hide_assets', 'true')
    localStorage.setItem('user_hide_name', 'true')
  })
  await page.reload()
  const cards = page.locator('.page:not([aria-hidden]) .asset-card')
  await expect.poll(() => cards.count()).toBe(names)
  const shown = async (text: Promise<string | null>) => (await text) ?? ''
  for (let index = 0; index < names; index++) {
    expect(await shown(cards.nth(index).textContent())).not.toMatch(/[¥$]\d|三年定期存款|住房公积金/)
    await cards.nth(index).click()
    await drawer().getByRole('heading').first().waitFor()
    expect(await shown(drawer().textContent())).not.toMatch(/[¥$]\d|三年定期存款|住房公积金/)
    await page.keyboard.press('Escape')
    await drawer().waitFor({ state: 'detached' })
  }
})
