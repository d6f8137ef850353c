import { expect, test } from 'vitest'
import { ask } from './books'
import { startJourney } from './support'

const operatorPhone = '13900139000'

test("an operator runs a task, replies to a user, and publishes a version that the user's phone announces", async () => {
  const journey = await startJourney()
  try {
    const { page, address } = journey
    const press = (name: string | RegExp) => page.getByRole('button', { name }).last().click()

    await journey.signIn('13900000021')
    await journey.open('subpages/admin/index')
    await page.locator('[data-page="pages/home/home"]:not([aria-hidden])').waitFor()
    const words = { type: 'bug', content: '导出的表格缺一列' }
    await ask(page, '/feedback/', words)

    await journey.signIn(operatorPhone)
    await journey.open('subpages/admin/index')
    await press(/定时任务/)
    await page.locator('article', { hasText: '到期入账' }).getByRole('button', { name: '执行' }).click()
    await press('确认执行')
    await page.getByText('执行成功').waitFor()
    await press(/任务执行状态/)
    await page.locator('article', { hasText: '到期入账' }).getByText('成功').waitFor()

    await journey.open('subpages/admin/feedback-list/feedback-list')
    await press(/反馈详情 导出的表格缺一列/)
    await press('回复')
    await page.getByRole('textbox').fill('下个版本补上')
    await press('发送回复')
    await page.getByText('回复成功').waitFor()
    await press('处理')
    await page.getByRole('radio', { name: '已处理' }).click()
    await press('确定')
    await page.getByText('状态已更新').waitFor()

    await journey.open('subpages/admin/version-list/version-list')
    await press(/新建版本/)
    const field = (name: string) => page.getByRole('group', { name }).getByRole('textbox')
    await press(/请选择平台/)
    await page.getByRole('option', { name: 'android' }).click()
    await field('版本名称').fill('1.1.0')
    await field('构建号').fill('100')
    await page.getByRole('radio', { name: /important/ }).click()
    await page.getByRole('textbox', { name: /更新内容/ }).fill('导出的表格不再缺列')
    await page.getByRole('switch', { name: '启用状态' }).click()
    await press('保存')
    await page.getByText('该构建号 100 已存在或低于已发布版本 100，是否继续？').waitFor()
    await press('取消')
    await field('构建号').fill('110')
    await press('保存')
    await page.getByText('v1.1.0').waitFor()

    await journey.signIn('13900000021')
    await page.goto(`${address}/?phone=android#/pages/home/home`)
    await page.getByText('导出的表格不再缺列').waitFor()
    await page.getByRole('dialog', { name: '发现新版本 1.1.0' }).waitFor()
    await journey.open('subpages/notification/list')
    await press(/你的反馈有新回复/)
    await press('立即查看')
    await page.locator('ol').getByText('下个版本补上').waitFor()
    expect(await ask(page, '/feedback/admin/stats')).toEqual({ detail: '权限不足' })
  } finally {
    await journey.end()
  }
})
