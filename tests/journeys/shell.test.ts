import { afterEach, expect, test } from 'vitest'
import { ask } from './books'
import { code, startJourney, type Journey } from './support'

let journey: Journey
afterEach(() => journey.end())

const homeTab = 'pages/home/home'
const portfolioTab = 'pages/portfolio/portfolio'
const myTab = 'pages/my/my'
const signInPage = 'pages/login/login'
const settings = 'subpages/my/common-settings/common-settings'

const page = (path: string) => journey.page.locator(`[data-page="${path}"]:not([aria-hidden])`)
/** Taps a button on the top page or in the tab bar. */
const press = (name: string) =>
  journey.page
    .locator('.page:not([aria-hidden]), .tab-bar:not([inert])')
    .getByRole('button', { name, exact: true })
    .click()
const back = () => journey.page.goBack()
const isOnTop = (path: string) => page(path).waitFor()

test('pages below the top keep their input and scroll position', async () => {
  journey = await startJourney({ height: 520 })
  await journey.open(myTab)
  const scroller = page(myTab).locator('.page-scroller')
  await scroller.evaluate((element) => element.scrollTo({ top: 30 }))
  await page(myTab).getByText('点击登录').click()
  const phone = page(signInPage).getByPlaceholder('请输入手机号或邮箱')
  await phone.fill('13911112222')
  await press('用户协议')
  const agreement = 'subpages/common/document/document'
  await isOnTop(agreement)

  await back()
  expect(await phone.inputValue()).toBe('13911112222')
  await journey.page.goForward()
  await isOnTop(agreement)
  await press('返回')
  expect(await phone.inputValue()).toBe('13911112222')
  await back()
  await isOnTop(myTab)
  await expect.poll(() => scroller.evaluate((element) => element.scrollTop)).toBe(30)
})

test('a page also scrolls if the finger is on a list with a scroll area of its own', async () => {
  journey = await startJourney({ height: 600 })
  await journey.signIn()
  const settingsOfHome = 'subpages/home/home-settings/home-settings'
  const analysis = 'pages/analysis/index'

  async function scrollAcross(path: string, list: string) {
    const scroller = page(path).locator('.page-scroller')
    const scrolled = () => scroller.evaluate((element) => element.scrollTop)
    const area = scroller.locator(list).first()
    await area.hover()
    await area.evaluate((element) => element.scrollTo({ top: element.scrollHeight }))
    const before = await scrolled()
    await journey.page.mouse.wheel(0, 100)
    await expect.poll(scrolled).toBeGreaterThan(before)
  }
  await journey.open(settingsOfHome)
  await scrollAcross(settingsOfHome, '.drag-sort-list')
  await journey.open(analysis)
  await page(analysis).getByRole('tab', { name: '自定义' }).click()
  await scrollAcross(analysis, '.chart-card .table')
})

test('a focused field stays above the keyboard, and above the button that moves with it', async () => {
  journey = await startJourney()
  await journey.signIn()
  const [holding] = await ask<{ id: string }[]>(journey.page, '/assets/')
  const record = 'subpages/transaction/record/record'
  await journey.open(`${record}?assetId=${holding!.id}`)
  const fields = page(record).locator('input:visible, textarea:visible')
  const button = page(record).locator('.page-footer .bar')
  await page(record).getByText('备注', { exact: true }).waitFor()
  await fields.last().focus()
  await journey.page.evaluate(() => {
    Object.defineProperty(visualViewport, 'height', { value: 420 })
    visualViewport!.dispatchEvent(new Event('resize'))
  })
  const gapAboveBar = async (which: 'first' | 'last') => {
    const field = await fields[which]().boundingBox()
    const bar = await button.boundingBox()
    return bar!.y - field!.y - field!.height
  }
  expect((await button.boundingBox())!.y).toBeLessThan(420)
  await expect.poll(() => gapAboveBar('last')).toBeGreaterThan(0)
  await fields.first().focus()
  await fields.last().focus()
  await expect.poll(() => gapAboveBar('last')).toBeGreaterThan(0)
})

test('so does the last field of a sheet', async () => {
  journey = await startJourney()
  await journey.signIn()
  await journey.open('subpages/liability/manage/manage')
  await press('添加')
  const sheet = journey.page.getByRole('dialog')
  const field = sheet.getByRole('group', { name: '备注' }).locator('input')
  await field.focus()
  await journey.page.evaluate(() => {
    Object.defineProperty(visualViewport, 'height', { value: 420 })
    visualViewport!.dispatchEvent(new Event('resize'))
  })
  const button = sheet.getByRole('button', { name: '保存' })
  await expect
    .poll(async () => (await button.boundingBox())!.y - (await field.boundingBox())!.y)
    .toBeGreaterThan(30)
})

test("a comma on an iPhone's number pad is a decimal point", async () => {
  journey = await startJourney()
  await journey.signIn()
  const typed = []
  for (const phone of ['ios', 'android']) {
    await journey.page.goto(`${journey.address}/?phone=${phone}#/subpages/liability/manage/manage`)
    await press('添加')
    const field = journey.page.getByRole('dialog').locator('input[inputmode="decimal"]').first()
    await field.pressSequentially('1,234')
    await field.blur()
    typed.push(await field.inputValue())
  }
  // The second decimal is the last one that an amount accepts.
  expect(typed).toEqual(['1.23', '1,234'])
})

test('signed-out users get to the sign-in page, and afterwards to all tabs', async () => {
  journey = await startJourney()
  await journey.open(settings)
  await isOnTop(signInPage)
  await press('返回')
  await isOnTop(homeTab)
  await press('组合')
  await isOnTop(signInPage)
  await back()
  await isOnTop(homeTab)
  await press('组合')

  const form = page(signInPage)
  await form.getByPlaceholder('请输入手机号或邮箱').fill('13911112222')
  await press('获取验证码')
  await form.getByPlaceholder('请输入验证码').fill(code)
  await form.getByText('我已阅读并同意').click()
  await press('验证并登录')
  await isOnTop(homeTab)
  for (const [name, path] of [
    ['组合', portfolioTab],
    ['分析', 'pages/analysis/index'],
    ['我的', myTab],
    ['首页', homeTab],
  ] as const) {
    await press(name)
    await isOnTop(path)
  }
})

test('a reload or another URL keeps the way back', async () => {
  journey = await startJourney()
  await journey.signIn()
  await journey.open(portfolioTab)
  await press('打开组合 养老定投')
  const detail = page('subpages/portfolio/detail/detail')
  await detail.getByRole('heading', { name: '养老定投' }).waitFor()
  await journey.page.reload()
  await detail.getByRole('heading', { name: '养老定投' }).waitFor()
  await journey.open(settings)
  await isOnTop(settings)
  await back()
  await detail.getByRole('heading', { name: '养老定投' }).waitFor()
  await back()
  await isOnTop(portfolioTab)
})

test('the back key and Escape close what is open; otherwise the back key leaves the app', async () => {
  journey = await startJourney()
  await journey.signIn()
  const before = journey.page.url()
  await journey.open(portfolioTab)
  const sheet = journey.page.getByRole('dialog')
  const open = async () => {
    await press('管理组合 养老定投')
    await sheet.waitFor()
  }
  await open()
  await back()
  await sheet.waitFor({ state: 'detached' })
  await isOnTop(portfolioTab)

  await open()
  await journey.page.keyboard.press('Escape')
  await sheet.waitFor({ state: 'detached' })
  const focused = journey.page.locator(':focus')
  expect(await focused.getAttribute('aria-label')).toBe('管理组合 养老定投')

  await open()
  await journey.page.reload()
  await isOnTop(portfolioTab)
  await open()
  await press('取消')
  await sheet.waitFor({ state: 'detached' })
  await back()
  await journey.page.waitForURL(before)
})

test('a double tap deletes once, and opens nothing below', async () => {
  journey = await startJourney()
  await journey.page.emulateMedia({ reducedMotion: 'no-preference' })
  await journey.signIn()
  await journey.open('pages/portfolio/portfolio')
  const responses: number[] = []
  journey.page.on('response', (response) => {
    if (response.request().method() === 'DELETE') responses.push(response.status())
  })
  const portfolios = journey.page.locator('article')
  await portfolios.nth(3).waitFor()
  const count = await portfolios.count()
  await journey.page
    .getByRole('button', { name: /^管理组合/ })
    .first()
    .click()
  await press('删除组合')
  const button = journey.page.getByRole('button', { name: '删除', exact: true })
  // Taps inside the page, as taps that are sent one by one could arrive after the dialog has closed.
  await button.evaluate((element) => {
    const { x, y, width, height } = element.getBoundingClientRect()
    const tap = () => {
      if (!element.isConnected) return
      const hit = document.elementFromPoint(x + width / 2, y + height / 2) as HTMLElement
      hit.click()
      requestAnimationFrame(tap)
    }
    tap()
  })
  await expect.poll(() => portfolios.count()).toBe(count - 1)
  await button.waitFor({ state: 'detached' })
  expect(responses).toEqual([200])
  await isOnTop('pages/portfolio/portfolio')
})

test('the title stays below the status bar, which appears when the phone is turned upright', async () => {
  journey = await startJourney({ width: 844, height: 390 })
  await journey.signIn()
  await journey.open(settings)
  const title = page(settings).getByRole('heading', { level: 1 })
  await title.waitFor()
  const session = await journey.page.context().newCDPSession(journey.page)
  await session.send('Emulation.setSafeAreaInsetsOverride', { insets: { top: 47 } })
  await journey.page.setViewportSize({ width: 390, height: 844 })
  await expect.poll(async () => (await title.boundingBox())?.y).toBeGreaterThanOrEqual(47)
})
