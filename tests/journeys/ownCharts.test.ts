import type { Page } from 'playwright-core'
import { afterEach, expect, test } from 'vitest'
import { ask } from './books'
import { startWalk, type Walk } from './support'

let walk: Walk
let page: Page
afterEach(() => walk.end())

const shown = () => page.locator('.page:not([inert])').last()
const press = (name: string) => page.getByRole('button', { name, exact: true }).last().click()
const chart = (name: string) => shown().locator('.chart-card').filter({ hasText: name })

test('a chart is made, changed, given a target and put on the home tab, and is still there after a reload', async () => {
  walk = await startWalk({ today: '2026-12-22' })
  page = walk.page
  await walk.signIn()
  await walk.open('subpages/analysis/wizard/wizard')
  await press('下一步')
  await page.getByRole('radio', { name: '构成明细' }).click()
  await press('下一步')
  await page.getByRole('radio', { name: '看资产分布' }).click()
  await page.getByRole('group', { name: '层级 1' }).getByRole('button').click()
  await page.getByRole('option', { name: '风险等级' }).click()
  await press('下一步')
  await page.getByRole('group', { name: '图表名称' }).getByRole('textbox').fill('风险一览')
  await shown().getByText('中高风险').waitFor()
  await press('保存')
  await page.getByText('保存成功').waitFor()

  await walk.open('pages/analysis/index')
  await page.getByRole('tab', { name: '自定义' }).click()
  await chart('风险一览').getByRole('button', { name: '更多操作' }).click()
  await press('放到首页')
  await page.getByText('已添加到首页').waitFor()
  await chart('风险一览').getByRole('button', { name: '更多操作' }).click()
  await press('编辑图表')
  await press('设置目标占比')
  await page.getByLabel('低风险的目标占比', { exact: true }).fill('12.5')
  await press('保存')
  await page.getByPlaceholder('请输入图表名称').fill('风险与目标')
  await press('预览')
  await shown().getByText('12.5%').first().waitFor()
  await press('保存')
  await chart('风险与目标').getByText('12.5%').first().waitFor()

  const [stored] = await ask<{ name: string; advanced_config: object }[]>(page, '/analysis/charts')
  expect(stored).toMatchObject({
    name: '风险与目标',
    advanced_config: { hierarchy: [{ tag_type_id: 'risk_level' }], targets: { 低风险: 12.5 } },
  })
  await walk.open('pages/home/home')
  await page.reload()
  await chart('风险与目标').scrollIntoViewIfNeeded()
  await chart('风险与目标').getByText('12.5%').first().waitFor()
})
