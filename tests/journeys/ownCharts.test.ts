import type { Page } from 'playwright-core'
import { afterEach, expect, test } from 'vitest'
import { ask } from './books'
import { startJourney, type Journey } from './support'

let journey: Journey
let page: Page
afterEach(() => journey.end())

const shown = () => page.locator('.page:not([aria-hidden])').last()
const press = (name: string) => page.getByRole('button', { name, exact: true }).last().click()
const chart = (name: string) => shown().locator('.chart-card').filter({ hasText: name })

test('a new chart is changed, gets targets and is added to the home tab, and remains after a reload', async () => {
  journey = await startJourney({ today: '2026-12-22' })
  page = journey.page
  await journey.signIn()
  await journey.open('subpages/analysis/wizard/wizard')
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
  // The page closes by itself after saving.
  await page.locator('[data-page="subpages/analysis/wizard/wizard"]').waitFor({ state: 'detached' })

  await journey.open('pages/analysis/index')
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
  await journey.open('pages/home/home')
  await page.reload()
  await chart('风险与目标').scrollIntoViewIfNeeded()
  await chart('风险与目标').getByText('12.5%').first().waitFor()
})

test("a template's description can't run scripts, cover the page, or leave the app without a tap", async () => {
  const run = 'window.top.harmed=1'
  const attacks = [
    `<script>${run}</script><img src=x onerror="${run}"><svg onload="${run}"><video><source onerror="${run}"></video>`,
    `<iframe srcdoc="<script>${run}</script>"></iframe><object data="javascript:${run}"></object><details open ontoggle="${run}">`,
    `<math><mtext><table><mglyph><style><!--</style><img title="--&gt;&lt;img src=1 onerror=${run}&gt;">`,
    `<form action="javascript:${run}"><button>提交</button></form><b style="position:fixed;inset:0" id="app">盖住</b>`,
    `<a href="javascript:${run}">一</a><a href=" java&#9;script:${run}">二</a><a href="data:text/html,<script>${run}</script>">三</a>`,
    `<a href="//evil.example/">四</a><a href="/\\evil.example">五</a><a href="file:///etc/passwd" onclick="${run}">六</a>`,
    `<a href="/subpages/common/webview/webview?url=javascript:${run}">七</a>`,
  ]
  journey = await startJourney({ today: '2026-12-22' })
  page = journey.page
  await journey.signIn()
  await page.route('**/api/v1/chart-templates/', async (route) => {
    const response = await route.fetch()
    const [template] = (await response.json()) as object[]
    const json = [{ ...template, description: `<p>${attacks.join('')}</p>` }]
    await route.fulfill({ response, json })
  })
  await journey.open('subpages/analysis/templates/templates')
  const { origin } = new URL(page.url())
  const words = page.locator('.description')
  for (const name of ['一', '二', '三', '四', '五', '六', '七']) {
    if (!(await words.isVisible())) await page.getByRole('button', { name: /说明$/ }).click()
    await words.getByText(name, { exact: true }).click()
  }
  const tags = await page.evaluate(() => [
    ...new Set([...document.querySelectorAll('.description *')].map((one) => one.tagName)),
  ])
  expect(tags.filter((tag) => !['P', 'A', 'B'].includes(tag))).toEqual([])
  expect(
    await page.evaluate(() => document.querySelectorAll('.description [style], .description [id]').length),
  ).toBe(0)
  expect(await page.evaluate(() => 'harmed' in window)).toBe(false)
  expect(new URL(page.url()).origin).toBe(origin)
  expect(page.context().pages()).toHaveLength(1)
})
