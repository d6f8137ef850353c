import type { Page } from 'playwright-core'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { ask } from './books'
import { startJourney, type Journey } from './support'

let journey: Journey
let page: Page
beforeEach(async () => {
  journey = await startJourney({ today: '2026-12-22' })
  page = journey.page
  await journey.signIn()
})
afterEach(() => journey.end())

interface Holding {
  id: string
  code: string
  position_pnl: number
  cumulative_pnl: number
}

const topPage = () => page.locator('.page:not([aria-hidden])')
const press = (name: string | RegExp) => page.getByRole('button', { name }).last().click()
const money = (value: number) =>
  (value < 0 ? '-¥' : '+¥') + Math.abs(value).toLocaleString('en', { minimumFractionDigits: 2 })

test('a calibrated cost changes the profit as previewed, and can be undone in the breakdown', async () => {
  const holding = async () => (await ask<Holding[]>(page, '/assets/')).find(({ code }) => code === '980201')!
  const before = await holding()
  await journey.open(`subpages/asset/detail/detail?assetId=${before.id}`)
  await topPage().getByText(money(before.position_pnl)).first().waitFor()
  await press('收益设置')
  await press('去「数据校准」→')

  const cost = topPage().locator('section').filter({ hasText: '单位成本校准' })
  await cost.getByRole('button', { name: '手动校准' }).click()
  await press('继续校准')
  await page.getByRole('group', { name: '单位成本' }).getByRole('textbox').fill('2.5')
  const foretold = await page.getByText('校准后持仓收益').locator('b').innerText()
  await press('保存')
  await cost.getByText('上次校准').waitFor()
  const aligned = await holding()
  expect(money(aligned.position_pnl)).toBe(foretold)
  expect(aligned.position_pnl).not.toBe(before.position_pnl)

  await journey.open(`subpages/asset/flow-analysis/flow-analysis?assetId=${before.id}`)
  await press('确认完整')
  await press('检测到差异 ›')
  await press('删除校准基准')
  await press('确认删除')
  await page.getByText('校准基准已删除').waitFor()
  await expect.poll(() => topPage().getByText('检测到差异').count()).toBe(0)
  const { position_pnl, cumulative_pnl } = before
  expect(await holding()).toMatchObject({ position_pnl, cumulative_pnl })
  await topPage().getByText(money(cumulative_pnl)).first().waitFor()
})
