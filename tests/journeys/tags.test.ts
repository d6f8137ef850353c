import { afterAll, beforeAll, expect, test } from 'vitest'
import { startJourney, type Journey } from './support'

let journey: Journey
beforeAll(async () => {
  journey = await startJourney({ today: '2026-12-22' })
  await journey.signIn()
}, 60_000)
afterAll(() => journey.end())

const button = (name: string | RegExp, exact = true) =>
  journey.page.locator('.page:not([aria-hidden])').getByRole('button', { name, exact })

test("adds the user's tags to many holdings at once, and finds them by tag", async () => {
  const { page, open } = journey
  await open('subpages/portfolio/tag-manager/tag-manager')
  for (const [type, value] of [
    ['风险', '稳健'],
    ['去向', '养老+50%'],
  ] as const) {
    await button('添加标签').click()
    await page.getByPlaceholder('请输入标签类型名称').fill(type)
    await button('#2BA471').click()
    await button('保存').click()
    await button(`编辑${type}的标签值`).click()
    await button('添加').click()
    await page.keyboard.type(value)
    // The enter key focuses the next value; empty ones aren't saved.
    await page.keyboard.press('Enter')
    await button('保存').click()
    await page.locator('article', { hasText: type }).getByText(value).waitFor()
  }

  await open('subpages/portfolio/batch-tag/batch-tag')
  await page.getByRole('checkbox', { name: '全选' }).click()
  const count = Number(/\d+/.exec((await button(/下一步/).textContent()) ?? '')?.[0])
  expect(count).toBeGreaterThan(20)
  await button(/下一步/).click()
  await button('稳健').click()
  await button('养老+50%').click()
  await button('应用（2）').click()
  await page.getByText('不会替换任何已有标签').waitFor()
  await button('确认应用').click()
  await button('请先勾选资产').waitFor()

  await open('subpages/portfolio/asset-tag-filter/asset-tag-filter')
  await button('标签搜索').click()
  await button('稳健').click()
  await button('养老+50%').click()
  await button('查看 2 个标签结果').click()
  await page.getByText(`共匹配 ${count} 个资产`).waitFor()
  await page.getByPlaceholder('搜索名称或代码').fill('活期备用')
  await page.getByText('共匹配 1 个资产').waitFor()
}, 90_000)

test('a dragged order remains after a restart, and a moved holding keeps its value', async () => {
  const { page, open } = journey
  const cards = () => page.locator('.page:not([aria-hidden]) article h2').allTextContents()
  const total = async (name: string) => {
    const text = await page.locator('.page:not([aria-hidden]) article', { hasText: name }).textContent()
    return Number(/¥([\d,]+\.\d\d)/.exec(text ?? '')?.[1]?.replaceAll(',', ''))
  }
  await open('pages/portfolio/portfolio')
  await page.getByRole('heading', { name: '养老定投' }).waitFor()
  const [first, second, ...others] = await cards()

  await open('subpages/portfolio/portfolio-sort/portfolio-sort')
  await button(`移动${first}，当前第1位`).press('ArrowDown')
  await button('保存排序').click()
  await page.getByText('保存成功').waitFor()
  await open('pages/portfolio/portfolio')
  await page.getByRole('heading', { name: '养老定投' }).waitFor()
  await page.reload()
  await page.getByRole('heading', { name: '养老定投' }).waitFor()
  expect(await cards()).toEqual([second, first, ...others])

  const before = [await total('养老定投'), await total('股票账户')] as const
  await button('打开组合 养老定投').click()
  await page.locator('.page:not([aria-hidden]) article', { hasText: '积存金' }).getByLabel(/更多/).click()
  await button('移动资产').click()
  await button('股票账户').click()
  await button('确认移动').click()
  await page.getByText('移动成功').waitFor()
  await open('pages/portfolio/portfolio')
  await page.getByRole('heading', { name: '养老定投' }).waitFor()
  await expect.poll(() => total('养老定投')).toBeLessThan(before[0])
  expect((await total('养老定投')) + (await total('股票账户'))).toBeCloseTo(before[0] + before[1], 2)
}, 90_000)
