import type { Locator } from 'playwright-core'
import { afterEach, expect, test } from 'vitest'
import { ask, cents } from './books'
import { code, samplePhone, startJourney, type Journey } from './support'

let journey: Journey
afterEach(() => journey.end())

const homeTab = 'pages/home/home'
/** The first amount in a text; NaN if there is none. The sign is before the currency symbol. */
function money(text: string | null): number {
  const [, sign = '', figure = ''] = /([+-]?)¥(\d[\d,]*\.\d\d)/.exec(text ?? '') ?? []
  return Number(`${sign}${figure.replaceAll(',', '')}`)
}
const sum = (amounts: number[]) => cents(amounts.reduce((total, amount) => total + amount, 0))

interface Trend {
  categories: string[]
  series: { data: number[] }[]
}

test('a signed-out user sees a demo, signs in from there, and finds their own figures', async () => {
  journey = await startJourney()
  const { page, open } = journey
  await open(homeTab)
  const home = page.locator(`[data-page="${homeTab}"]`)
  await home.getByRole('button', { name: '当前为演示模式' }).click()

  await page.getByPlaceholder('请输入手机号或邮箱').fill(samplePhone)
  await page.getByRole('button', { name: '获取验证码' }).click()
  await page.getByPlaceholder('请输入验证码').fill(code)
  await page.getByRole('checkbox').check()
  await page.getByRole('button', { name: '验证并登录' }).click()
  await page.getByRole('button', { name: '首页', exact: true }).click()
  await home.getByText('存款与家庭备用金').first().waitFor()
  expect(await home.getByRole('button', { name: '当前为演示模式' }).count()).toBe(0)
})

test('the home tab adds up the portfolios, and remains readable offline', async () => {
  journey = await startJourney({ today: '2026-12-22' })
  const { page, open } = journey
  await journey.signIn()
  await open(homeTab)
  const home = page.locator(`[data-page="${homeTab}"]`)
  const card = home.getByRole('region', { name: '总资产' })
  const total = async () => money(await card.locator('.hero-figure').textContent())
  const before = await total()
  const day = money(await card.locator('.profit').textContent())

  const slices = await home.locator('.legend .name + .figure').allTextContents()

  await page.getByRole('button', { name: '组合', exact: true }).click()
  const portfolios = page.locator('[data-page="pages/portfolio/portfolio"] article')
  await portfolios.nth(3).waitFor()
  const amounts = (list: Locator) => list.allTextContents().then((texts) => texts.map(money))
  const totals = await amounts(portfolios.locator('.totals'))
  const { accounts } = await ask<{ accounts: { display_balance: number }[] }>(page, '/cash/summary')
  const cash = accounts.reduce((all, { display_balance }) => all + display_balance, 0)
  expect(cash).toBeGreaterThan(0)
  expect(sum([...totals, cash])).toBe(cents(before))
  const whole = [...totals, cash].toSorted((one, other) => other - one).map((value) => value.toFixed(0))
  expect(slices.map((text) => text.replace(/[¥,]/g, ''))).toEqual(whole)
  expect(sum(await amounts(portfolios.getByText(/^每日收益/).locator('..')))).toBe(cents(day))

  // A deposit that was added before the app closed is shown at the next start.
  const [portfolio] = await ask<{ id: string }[]>(page, '/portfolios/')
  await ask(page, '/assets/', {
    name: '压岁钱',
    portfolio_id: portfolio?.id,
    is_custom: true,
    type: 'cash',
    original_amount: 1000,
    amount: 1000,
    original_currency: 'CNY',
  })
  await page.reload()
  await page.getByRole('button', { name: '首页', exact: true }).click()
  await expect.poll(total).toBe(before + 1000)

  const ranges = await home.getByRole('tab', { selected: false }).allTextContents()
  expect(ranges).toHaveLength(10)
  for (const range of ranges) {
    const [response] = await Promise.all([
      page.waitForResponse(/\/assets\/trend/),
      home.getByRole('tab', { name: range.trim(), exact: true }).click(),
    ])
    const { categories, series } = (await response.json()) as Trend
    const values = series[0]!.data
    expect(cents(values.at(-1)!)).toBe(cents(before + 1000))
    await home.getByText(`· ${categories[values.indexOf(Math.min(...values))]}`).waitFor()
  }

  await page.route('**/api/**', (route) => route.abort())
  await page.reload()
  expect(await total()).toBe(before + 1000)
  await home.getByText('最高').waitFor()
})

test('a user arranges the home tab and masks amounts, and finds both after a restart', async () => {
  journey = await startJourney({ dark: true })
  const { page, open } = journey
  await journey.signIn()
  await open(homeTab)
  const home = page.locator(`[data-page="${homeTab}"]`)
  await home.getByRole('button', { name: '自定义首页' }).click()
  await page.getByRole('switch', { name: '显示组合构成分布' }).click()
  await page.getByRole('button', { name: /^移动资产排行/ }).press('ArrowUp')
  await page.getByRole('button', { name: /^移动资产排行/ }).press('ArrowUp')
  const saved = page.waitForResponse((response) => response.url().endsWith('/settings/batch'))
  await page.locator('[data-page*="home-settings"]').getByRole('button', { name: '返回' }).click()
  await saved

  const sections = () => home.getByRole('heading', { level: 2 }).allTextContents()
  const arranged = [
    '功能中心',
    '价格锚点',
    '资产排行 Top5',
    '总资产趋势',
    '配置分析',
    '分红动态',
    '负债分析',
    '推荐阅读',
  ]
  await expect.poll(sections).toEqual(arranged)
  await home.getByRole('button', { name: '隐藏金额' }).click()

  // On another device, the settings come from the backend.
  await page.evaluate(() => {
    for (const key of Object.keys(localStorage)) if (key.startsWith('home_')) localStorage.removeItem(key)
  })
  await page.reload()
  await expect.poll(sections).toEqual(arranged)
  await home.getByText('¥****').first().waitFor()
  expect(await home.getByRole('region', { name: '总资产' }).textContent()).not.toMatch(/\d,\d{3}/)
})

test('shows the total before the script runs, in the same place and with the same masking', async () => {
  journey = await startJourney()
  const { page } = journey
  const home = page.locator(`[data-page="${homeTab}"]`)
  const figure = home.locator('.hero-figure')
  const card = home.getByRole('region', { name: '总资产' })
  const appScript = '**/assets/index-*.js'
  /** Starts the app with its script delayed until the returned function is called. */
  async function startSlowly(start = () => page.reload({ waitUntil: 'domcontentloaded' })) {
    let arrive = () => {}
    const way = new Promise<void>((resolve) => (arrive = resolve))
    await page.route(appScript, (call) => way.then(() => call.continue()))
    await start()
    return async () => {
      arrive()
      await page.locator('#start-screen').waitFor({ state: 'detached' })
      await page.unrouteAll()
    }
  }
  const stylesOf = () =>
    page
      .locator('.total-assets *, .tab-bar *')
      .evaluateAll((parts) =>
        parts.map((part) => [
          getComputedStyle(part).color,
          ...Object.values(part.getBoundingClientRect().toJSON()),
        ]),
      )

  await journey.signIn()
  await journey.open(homeTab)
  const total = await figure.textContent()
  await card.getByText('现金账户').waitFor()
  await page.getByRole('button', { name: '组合', exact: true }).click()
  // Navigation changes the URL when the page is shown; wait for that before changing it back.
  await page.locator('[data-page="pages/portfolio/portfolio"]:not([aria-hidden])').waitFor()
  await page.evaluate(`history.replaceState(null, '', '#/${homeTab}')`)

  let arrive = await startSlowly()
  expect(await figure.textContent()).toBe(total)
  const picture = await stylesOf()
  // A tap before the script has loaded works, too.
  const { x, y } = (await page.locator('.tab-bar button', { hasText: '我的' }).boundingBox())!
  await page.touchscreen.tap(x + 20, y + 20)
  await arrive()
  await page.locator('[data-page="pages/my/my"]').waitFor()
  await page.getByRole('button', { name: '首页', exact: true }).click()
  expect(await stylesOf()).toEqual(picture)

  // A row that was just switched off is missing from the first frame.
  await home.getByRole('button', { name: '自定义首页' }).click()
  await page.getByRole('switch', { name: '显示现金账户' }).click()
  await page.evaluate(`history.replaceState(null, '', '#/${homeTab}')`)
  arrive = await startSlowly()
  expect(await figure.textContent()).toBe(total)
  expect(await card.getByText('现金账户').count()).toBe(0)
  await arrive()

  // Another window has changed the data of the start screen since it was stored.
  const changes = [
    `localStorage.setItem('hide_assets', 'true')`,
    `Object.keys(localStorage).filter((key) => key.includes('home stats')).forEach((key) => localStorage.removeItem(key))`,
  ]
  for (const change of changes) {
    await page.goto(`${journey.address}/static/icon.svg`)
    expect(
      await page.evaluate(`Object.keys(localStorage).some((key) => key.startsWith('start_picture'))`),
    ).toBe(true)
    await page.evaluate(change)
    arrive = await startSlowly(() =>
      page.goto(`${journey.address}/#/${homeTab}`, { waitUntil: 'domcontentloaded' }),
    )
    expect(await figure.count(), change).toBe(0)
    await arrive()
    await figure.waitFor()
  }
  await home.getByRole('button', { name: '显示金额' }).click()

  // Amounts that are hidden by default stay hidden on the start screen, although the user had shown them.
  await page.evaluate(`localStorage.setItem('userSettings', '{"hideAmountByDefault":true}')`)
  arrive = await startSlowly()
  expect(await figure.count()).toBe(0)
  await arrive()
  await expect.poll(() => figure.textContent()).toBe('¥****')

  await page.route(appScript, (call) => call.abort())
  await page.reload()
  await page.getByText('暂时无法打开').waitFor()
  expect(await figure.count()).toBe(0)
})
