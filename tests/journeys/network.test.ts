import { afterEach, expect, test } from 'vitest'
import { ask } from './books'
import { startJourney, type Journey } from './support'

let walk: Journey
afterEach(() => walk.end())

const portfolioTab = 'pages/portfolio/portfolio'
const myTab = 'pages/my/my'
const noNetwork = '网络不佳，请稍后重试'
const page = (path: string) => walk.page.locator(`[data-page="${path}"]:not([aria-hidden])`)

const press = (name: string) =>
  walk.page
    .locator('.page:not([aria-hidden]), .tab-bar:not([inert])')
    .getByRole('button', { name, exact: true })
    .click()

const network = (isThere: boolean) => walk.page.context().setOffline(!isThere)

function count(method: string, path: string): () => number {
  let calls = 0
  walk.page.on('request', (call) => {
    if (call.method() === method && new URL(call.url()).pathname === `/api/v1${path}`) calls++
  })
  return () => calls
}

test('says that it is offline, continues to work, and loads what was missing when it is online again', async () => {
  walk = await startJourney()
  await walk.signIn()
  const reads = count('GET', '/portfolios/')
  const tabsAreThere = walk.page.waitForResponse(/\/portfolio-.{8}\.js/)
  await walk.open(myTab)
  await tabsAreThere
  await walk.page.waitForLoadState('networkidle')
  await network(false)
  // The code of this page isn't loaded yet.
  await press('常用设置')
  await walk.page.getByText(noNetwork).waitFor()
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
  walk = await startJourney()
  await walk.signIn()
  await walk.open(portfolioTab)
  const keys = new Set<string | undefined>()
  walk.page.on('request', (call) => {
    if (call.method() === 'POST' && call.url().endsWith('/portfolios/'))
      keys.add(call.headers()['idempotency-key'])
  })
  await press('新建组合')
  const name = walk.page.getByPlaceholder('请输入组合名称')
  await name.fill('旅行基金')
  await network(false)
  await press('保存')
  await walk.page.getByText(noNetwork).waitFor()
  expect(await name.inputValue()).toBe('旅行基金')
  await network(true)
  await press('保存')
  await walk.page.getByRole('heading', { name: '旅行基金' }).waitFor()
  expect([keys.size, keys.has(undefined)]).toEqual([1, false])
  const stored = await ask<{ name: string }[]>(walk.page, '/portfolios/')
  expect(stored.filter((portfolio) => portfolio.name === '旅行基金')).toHaveLength(1)
})

test('stores a deposit without a response once, with the values that were corrected then', async () => {
  const losses = Array(4).fill('once lose /cash/entries$').join(', ')
  walk = await startJourney({ badDays: losses })
  await walk.signIn()
  await walk.open('subpages/cash/account')
  const sheet = walk.page.getByRole('dialog')
  const type = (amount: string) => sheet.locator('input').first().fill(amount)
  const save = () => sheet.getByRole('button', { name: '确认存入' }).click()
  await press('存入')
  await type('1000')
  await save()
  await walk.page.getByRole('button', { name: '稍后再说' }).click()
  await type('1200')
  await save()
  await walk.page.getByText(/现在核对到已经保存/).waitFor()
  await walk.page.getByRole('button', { name: '替换刚才保存的' }).click()
  await walk.page.getByText('已记录').waitFor()
  const { items } = await ask<{ items: { amount: number }[] }>(
    walk.page,
    '/cash/accounts/CNY/entries?categories=manual&limit=20&offset=0',
  )
  expect(items.map(({ amount }) => amount).filter((amount) => [1000, 1200].includes(amount))).toEqual([1200])
})

test("opens the home tab if the page in the URL can't be loaded, and that page later", async () => {
  walk = await startJourney()
  await walk.signIn()
  const ways: string[] = []
  await walk.page.route('**/assets/my-*.js', (call) => {
    ways.push(call.request().resourceType())
    return call.abort()
  })
  await walk.page.goto(`${walk.address}/#/${myTab}`)
  await page('pages/home/home').getByText('总资产').first().waitFor()
  await walk.page.unrouteAll()
  await walk.page.locator('.tab-bar').getByRole('button', { name: '我的' }).click()
  await page(myTab).getByText('常用设置').first().waitFor()
  // Otherwise Safari would fail all later imports of the module.
  expect(ways).toContain('fetch')
})

test('asks once to sign in after the session has expired, whatever was loading', async () => {
  walk = await startJourney()
  await walk.signIn()
  await walk.page.evaluate(() => localStorage.setItem('auth_token', '"expired"'))
  await walk.open(portfolioTab)
  await page('pages/login/login').waitFor()
  await walk.page.waitForLoadState('networkidle')
  await walk.page.goBack()
  await page('pages/home/home').waitFor()
})

test("offers a restart if a newer version has replaced the app's files, and then opens the page", async () => {
  walk = await startJourney()
  await walk.signIn()
  await walk.open(myTab)
  const { page: phone } = walk
  await phone.route('**/assets/account-*.js', (call) => call.fulfill({ status: 404 }))
  await phone.route(`${walk.address}/`, async (call) => {
    const answer = await call.fetch()
    const newer = (await answer.text()).replace(/\/assets\/index-.{8}\.js/, '/assets/index-newer.js')
    await call.fulfill({ response: answer, body: newer })
  })
  await press('常用设置')
  await phone.getByText('Velmora 已更新').waitFor()
  await phone.unrouteAll()
  await phone.getByRole('button', { name: '重新打开' }).click()
  await press('常用设置')
  await page('subpages/my/common-settings/common-settings').getByText('外观').waitFor()
})
