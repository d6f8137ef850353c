import { afterEach, expect, test } from 'vitest'
import { code, samplePhone, startJourney, type Journey } from './support'

let journey: Journey
afterEach(() => journey.end())

const newPhone = '13911112222'

test('a new user signs in by code, changes a setting, finds it again, and signs out', async () => {
  journey = await startJourney()
  const { page, open } = journey

  await open('pages/my/my')
  await page.getByText('点击登录').click()
  await page.getByRole('button', { name: '用户协议' }).click()
  await page.frameLocator('iframe').getByRole('heading', { name: 'Velmora 用户协议' }).waitFor()
  await page.locator('[data-page*="document"]').getByRole('button', { name: '返回' }).click()

  const signIn = page.locator('[data-page="pages/login/login"]')
  await signIn.getByPlaceholder('请输入手机号或邮箱').fill(newPhone)
  await signIn.getByRole('button', { name: '获取验证码' }).click()
  await signIn.getByText('60s').or(signIn.getByText('59s')).waitFor()
  await signIn.getByPlaceholder('请输入验证码').fill(code)
  await signIn.getByRole('button', { name: '验证并登录' }).click()
  await page.getByText('我已阅读并同意上述协议').click()
  await page.getByRole('button', { name: '同意并继续' }).click()
  await page.locator('[data-page="pages/home/home"]').waitFor()

  await page.getByRole('heading', { name: '欢迎使用 Velmora' }).waitFor()
  await page.getByRole('button', { name: '我知道了' }).click()
  await page.getByRole('button', { name: '消息', exact: true }).waitFor()

  await page.getByRole('button', { name: '我的' }).click()
  await page.getByText('用户2222').waitFor()
  await page.getByRole('button', { name: '常用设置' }).click()
  await page.getByRole('button', { name: /^外观/ }).click()
  await page.getByRole('option', { name: '深色' }).click()
  await page.getByText('同时隐藏资产名称').waitFor()
  await page.getByRole('switch', { name: '同时隐藏资产名称' }).click()
  await page.getByText('已开启').waitFor()

  await page.reload()
  await page.getByRole('button', { name: '外观，深色' }).waitFor()
  const hidesNames = page.getByRole('switch', { name: '同时隐藏资产名称' })
  await hidesNames.and(page.getByRole('switch', { checked: true })).waitFor()
  expect(await page.locator('.app').getAttribute('data-theme')).toBe('dark')

  await page.getByRole('button', { name: '返回' }).click()
  await page.getByRole('button', { name: '退出登录' }).click()
  await page.getByRole('button', { name: '确定' }).click()
  await page.locator('[data-page="pages/home/home"]').waitFor()
  expect(await page.evaluate(() => localStorage.getItem('auth_token'))).toBeNull()
})

/** The user fills in a form, and the session has expired when they save. */
async function saveAfterExpiry() {
  journey = await startJourney()
  await journey.signIn()
  await journey.open('pages/portfolio/portfolio')
  await journey.page.getByRole('button', { name: '新建组合' }).click()
  await journey.page.getByPlaceholder('请输入组合名称').fill('旅行基金')
  // Otherwise, another request could open the sign-in page before the user saves.
  await journey.page.waitForLoadState('networkidle')
  await journey.page.evaluate(() => localStorage.setItem('auth_token', '"expired"'))
  await journey.page.getByRole('button', { name: '保存' }).click()
  const signIn = journey.page.locator('[data-page="pages/login/login"]:not([aria-hidden])')
  await signIn.waitFor()
  return signIn
}

test('a form remains below the sign-in page after the session has expired, and can then be saved', async () => {
  const signIn = await saveAfterExpiry()
  await signIn.getByPlaceholder('请输入手机号或邮箱').fill(samplePhone)
  await signIn.getByRole('button', { name: '获取验证码' }).click()
  await signIn.getByText('60s').or(signIn.getByText('59s')).waitFor()
  await signIn.getByPlaceholder('请输入验证码').fill(code)
  await signIn.getByText('我已阅读并同意').click()
  await signIn.getByRole('button', { name: '验证并登录' }).click()
  await journey.page.locator('[data-page="pages/portfolio/portfolio"]:not([aria-hidden])').waitFor()
  expect(await journey.page.getByPlaceholder('请输入组合名称').inputValue()).toBe('旅行基金')
  await journey.page.getByRole('button', { name: '保存' }).click()
  // The new portfolio opens.
  await journey.page.locator('[data-page="subpages/portfolio/detail/detail"]').getByText('旅行基金').waitFor()
})

test('leaving the sign-in page opens the home tab, without a way back to the pages below', async () => {
  await saveAfterExpiry()
  const isAtHome = () => journey.page.waitForFunction(() => location.hash === '#/pages/home/home')
  await journey.page.goBack()
  await journey.page.locator('[data-page="pages/home/home"]:not([aria-hidden])').waitFor()
  await isAtHome()
  await journey.page.goForward()
  await isAtHome()
  expect(await journey.page.getByPlaceholder('请输入组合名称').count()).toBe(0)
})

test('a password signs in, too, and a wrong one is reported', async () => {
  journey = await startJourney({ dark: true })
  const { page, open, address } = journey
  await journey.signIn(newPhone)
  await page.evaluate(
    async ([identity, loginCode]) => {
      const post = (path: string, body: object) =>
        fetch(`/api/v1${path}`, {
          method: 'POST',
          headers: { Authorization: `Bearer ${JSON.parse(localStorage.getItem('auth_token') ?? '""')}` },
          body: JSON.stringify(body),
        })
      await post('/otp/send', { receiver: identity, purpose: 'bind' })
      await post('/auth/password/set', { identity, code: loginCode, password: 'correct horse' })
      localStorage.clear()
    },
    [newPhone, code],
  )
  await page.goto(`${address}/?phone=ios#/pages/login/login`)
  await page.getByRole('button', { name: '通过 Apple 登录' }).waitFor()

  await open('pages/login/login')
  await page.getByRole('button', { name: '使用密码登录' }).click()
  await page.getByPlaceholder('请输入手机号或邮箱').fill(newPhone)
  await page.getByPlaceholder('请输入密码').fill('a wrong one')
  await page.getByText('我已阅读并同意').click()
  await page.getByRole('button', { name: '立即登录' }).click()
  await page.getByText('账号或密码错误').waitFor()
  await page.getByPlaceholder('请输入密码').fill('correct horse')
  await page.getByRole('button', { name: '立即登录' }).click()
  await page.getByText('登录成功').waitFor()
  await page.locator('[data-page="pages/home/home"]').waitFor()
})

test('one step back closes a web page, however many links were followed in it', async () => {
  journey = await startJourney()
  const { page, open } = journey
  await page.route('https://help.example.com/**', (route) => {
    const { pathname, searchParams } = new URL(route.request().url())
    const body = `<h1>${pathname} ${searchParams.get('theme')}</h1><a href="/docs/next">next</a>`
    return route.fulfill({ contentType: 'text/html', body })
  })
  await open('pages/my/my')
  await page.evaluate(() => {
    location.hash = '#/subpages/common/webview/webview?url=https%3A%2F%2Fhelp.example.com%2Fdocs%2F'
  })
  const site = page.frameLocator('iframe')
  await site.getByText('/docs/', { exact: false }).waitFor()
  await site.getByRole('link').press('Enter')
  await site.getByText('/docs/next').waitFor()

  await page.getByRole('button', { name: '返回App' }).click()
  await page.getByText('点击登录').waitFor()
  await page.waitForFunction(() => location.hash === '#/pages/my/my')
})
