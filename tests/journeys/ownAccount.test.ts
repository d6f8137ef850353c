import { afterEach, expect, test } from 'vitest'
import { code, samplePhone, startJourney, type Journey } from './support'

let journey: Journey
afterEach(() => journey.end())

const ownPhone = '13911112222'

/** Requests a code and types it. */
async function typeCode() {
  const { page } = journey
  await page.getByRole('button', { name: '获取验证码' }).click()
  await page.getByText('验证码已发送').waitFor()
  await page.getByPlaceholder('请输入验证码').fill(code)
}

test('a user chooses a picture, merges another account, and sets a password', async () => {
  journey = await startJourney()
  const { page, open } = journey
  await journey.signIn(ownPhone)
  await open('pages/my/my')
  await page.getByText('用户2222').click()
  await page.getByText('点击更换头像').click()
  await page.getByRole('radio', { name: 'bear' }).click()
  await page.getByPlaceholder('请输入昵称').fill('林小满')
  await page.getByRole('button', { name: '保存修改' }).click()
  await page.getByText('保存成功').waitFor()
  await page.locator('[data-page="pages/my/my"]:not([aria-hidden])').waitFor()
  await page.getByText('林小满').waitFor()
  await page.locator('img[src$="bear.svg"]').waitFor()

  // The number of the sample account, whose ledger is merged.
  await page.getByRole('button', { name: '账号与安全' }).click()
  await page.getByRole('button', { name: `手机号，${ownPhone}` }).click()
  await page.getByPlaceholder('请输入手机号').fill(samplePhone)
  await typeCode()
  await page.getByRole('button', { name: '确认绑定' }).click()
  await page.getByRole('button', { name: '合并数据' }).click()
  await page.getByText('合并成功').waitFor()
  await page.getByRole('button', { name: `手机号，${samplePhone}` }).waitFor()

  await page.getByRole('button', { name: '登录密码，未设置' }).click()
  await typeCode()
  await page.getByPlaceholder('请输入新密码 (至少6位)').fill('correct horse')
  await page.getByPlaceholder('请再次输入新密码').fill('correct horse')
  await page.getByRole('button', { name: '确认设置' }).click()
  await page.getByText('密码设置成功').waitFor()
  await page.getByRole('button', { name: '登录密码，修改' }).waitFor()

  await page.getByRole('button', { name: '返回' }).click()
  await page.getByRole('button', { name: '组合' }).click()
  await page
    .getByRole('button', { name: /养老定投/ })
    .first()
    .waitFor()
})

test('deleting the account removes all data from the phone, including pictures of drafts', async () => {
  journey = await startJourney()
  const { page, open } = journey
  await journey.signIn()
  await open('pages/home/home')
  const id = await page.evaluate(() => JSON.parse(localStorage.getItem('user_info')!).id as string)
  await page.evaluate(async (user) => {
    localStorage.setItem(`vision_import_draft_7::${user}`, '{}')
    const opening = indexedDB.open('velmora', 1)
    opening.onupgradeneeded = () => opening.result.createObjectStore('files')
    await new Promise((resolve) => (opening.onsuccess = resolve))
    const saving = opening.result.transaction('files', 'readwrite')
    saving.objectStore('files').put([new Blob(['picture'])], `vision_import_draft_7::${user}`)
    await new Promise((resolve) => (saving.oncomplete = resolve))
    opening.result.close()
  }, id)

  await open('subpages/my/delete-account/delete-account')
  await typeCode()
  await page.getByText('我已知晓注销后果').click()
  await page.getByRole('button', { name: '确认注销' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: '确认注销' }).click()
  await page.getByText('账户已注销').waitFor()
  await page.locator('[data-page="pages/login/login"]:not([aria-hidden])').waitFor()

  const left = await page.evaluate(async () => {
    const opening = indexedDB.open('velmora', 1)
    await new Promise((resolve) => (opening.onsuccess = resolve))
    const asked = opening.result.transaction('files').objectStore('files').getAllKeys()
    await new Promise((resolve) => (asked.onsuccess = resolve))
    return { entries: Object.entries(localStorage).flat(), pictures: asked.result }
  })
  expect(left.pictures).toEqual([])
  expect(left.entries.filter((text) => text.includes(id) || text.includes(samplePhone))).toEqual([])
})

test('signs in on a computer by scanning the code on its screen', async () => {
  journey = await startJourney()
  const { page, open, address } = journey
  const computer = await (await page.context().browser()!.newContext({ locale: 'zh-CN' })).newPage()
  await computer.goto(`${address}/web-login`)
  await computer.getByRole('img', { name: '登录二维码' }).waitFor()
  const screen = await computer.screenshot()

  await journey.signIn()
  await open('subpages/my/web-version/web-version')
  const choosing = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: '扫一扫登录网页端' }).click()
  await (await choosing).setFiles({ name: 'screen.png', mimeType: 'image/png', buffer: screen })
  await page.getByText('确认登录网页版？').waitFor()
  expect(page.url()).not.toContain('scene_id')
  await computer.getByText('已扫描，请在手机上确认').waitFor()
  await page.getByRole('button', { name: '确认登录' }).click()
  await page.getByText('已确认，请在网页端查看登录结果').waitFor()

  await computer.locator('[data-page="pages/home/home"]').waitFor()
  await computer.goto(`${address}/#/pages/my/my`)
  await computer.getByText('示例账户').waitFor()
  await computer.context().close()
})
