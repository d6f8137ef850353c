import { afterEach, expect, test } from 'vitest'
import { ask } from './books'
import { startJourney, type Journey } from './support'

let journey: Journey
afterEach(() => journey.end())

const portfolioTab = 'pages/portfolio/portfolio'
const myTab = 'pages/my/my'
const noNetwork = '网络不佳，请稍后重试'
const page = (path: string) => journey.page.locator(`[data-page="${path}"]:not([aria-hidden])`)

const press = (name: string) =>
  journey.page
    .locator('.page:not([aria-hidden]), .tab-bar:not([inert])')
    .getByRole('button', { name, exact: true })
    .click()

const network = (isThere: boolean) => journey.page.context().setOffline(!isThere)

function count(method: string, path: string): () => number {
  let calls = 0
  journey.page.on('request', (call) => {
    if (call.method() === method && new URL(call.url()).pathname === `/api/v1${path}`) calls++
  })
  return () => calls
}

test('says that it is offline, continues to work, and loads what was missing when it is online again', async () => {
  journey = await startJourney()
  await journey.signIn()
  const reads = count('GET', '/portfolios/')
  const tabsAreThere = journey.page.waitForResponse(/\/portfolio-.{8}\.js/)
  await journey.open(myTab)
  await tabsAreThere
  await journey.page.waitForLoadState('networkidle')
  await network(false)
  // The code of this page isn't loaded yet.
  await press('常用设置')
  await journey.page.getByText(noNetwork).waitFor()
  await press('组合')
  const retry = page(portfolioTab).getByRole('button', { name: '重新加载' })
  await retry.waitFor()
  expect(reads()).toBe(4)

  await network(true)
  await retry.click()
  await page(portfolioTab).getByText('养老定投').waitFor()
  await press('我的')
  await press('常用设置')
  await page('subpages/my/common-settings/common-settings').getByText('外观').waitFor()
})

test("an entry that couldn't be sent stays on screen, can be saved later, and is stored once", async () => {
  journey = await startJourney()
  await journey.signIn()
  await journey.open(portfolioTab)
  const keys = new Set<string | undefined>()
  journey.page.on('request', (call) => {
    if (call.method() === 'POST' && call.url().endsWith('/portfolios/'))
      keys.add(call.headers()['idempotency-key'])
  })
  await press('新建组合')
  const name = journey.page.getByPlaceholder('请输入组合名称')
  await name.fill('旅行基金')
  await network(false)
  await press('保存')
  await journey.page.getByText(noNetwork).waitFor()
  expect(await name.inputValue()).toBe('旅行基金')
  await network(true)
  await press('保存')
  await journey.page.getByRole('heading', { name: '旅行基金' }).waitFor()
  expect([keys.size, keys.has(undefined)]).toEqual([1, false])
  const stored = await ask<{ name: string }[]>(journey.page, '/portfolios/')
  expect(stored.filter((portfolio) => portfolio.name === '旅行基金')).toHaveLength(1)
})

test('stores a deposit without a response once, with the values that were corrected then', async () => {
  const losses = Array(4).fill('once lose /cash/entries$').join(', ')
  journey = await startJourney({ badDays: losses })
  await journey.signIn()
  await journey.open('subpages/cash/account')
  const sheet = journey.page.getByRole('dialog')
  const type = (amount: string) => sheet.locator('input').first().fill(amount)
  const save = () => sheet.getByRole('button', { name: '确认存入' }).click()
  await press('存入')
  await type('1000')
  await save()
  await journey.page.getByRole('button', { name: '稍后再说' }).click()
  await type('1200')
  await save()
  await journey.page.getByText(/现在核对到已经保存/).waitFor()
  await journey.page.getByRole('button', { name: '替换刚才保存的' }).click()
  await journey.page.getByText('已记录').waitFor()
  const { items } = await ask<{ items: { amount: number }[] }>(
    journey.page,
    '/cash/accounts/CNY/entries?categories=manual&limit=20&offset=0',
  )
  expect(items.map(({ amount }) => amount).filter((amount) => [1000, 1200].includes(amount))).toEqual([1200])
})

test("opens the home tab if the page in the URL can't be loaded, and that page later", async () => {
  journey = await startJourney()
  await journey.signIn()
  const ways: string[] = []
  await journey.page.route('**/assets/my-*.js', (call) => {
    ways.push(call.request().resourceType())
    return call.abort()
  })
  await journey.page.goto(`${journey.address}/#/${myTab}`)
  await page('pages/home/home').getByText('总资产').first().waitFor()
  await journey.page.unrouteAll()
  await journey.page.locator('.tab-bar').getByRole('button', { name: '我的' }).click()
  await page(myTab).getByText('常用设置').first().waitFor()
  // Most browsers would refuse to import the module again.
  expect(new Set(ways)).toEqual(new Set(['fetch']))
})

test('asks once to sign in after the session has expired, whatever was loading', async () => {
  journey = await startJourney()
  await journey.signIn()
  await journey.page.evaluate(() => localStorage.setItem('auth_token', '"expired"'))
  await journey.open(portfolioTab)
  await page('pages/login/login').waitFor()
  await journey.page.waitForLoadState('networkidle')
  await journey.page.goBack()
  await page('pages/home/home').waitFor()
})

test("offers a restart if a newer version has replaced the app's files, and then opens the page", async () => {
  journey = await startJourney()
  await journey.signIn()
  await journey.open(myTab)
  const { page: phone } = journey
  await phone.route('**/assets/account-*.js', (call) => call.fulfill({ status: 404 }))
  await phone.route(`${journey.address}/`, async (call) => {
    const response = await call.fetch()
    const newer = (await response.text()).replace(/\/assets\/index-.{8}\.js/, '/assets/index-newer.js')
    await call.fulfill({ response, body: newer })
  })
  await press('常用设置')
  await phone.getByText('Velmora 已更新').waitFor()
  await phone.unrouteAll()
  await Promise.all([phone.waitForEvent('load'), phone.getByRole('button', { name: '重新打开' }).click()])
  await press('常用设置')
  await page('subpages/my/common-settings/common-settings').getByText('外观').waitFor()
})
