import type { Page } from 'playwright-core'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { ask } from './books'
import { startJourney, type Journey } from './support'

const today = '2026-12-22'
let journey: Journey
let page: Page
beforeEach(async () => {
  journey = await startJourney({ today })
  page = journey.page
  await journey.signIn('13900000009')
})
afterEach(() => journey.end())

const topPage = () => page.locator('.page:not([aria-hidden])')
const press = (name: string | RegExp) => topPage().getByRole('button', { name }).last().click()
const choose = (name: string | RegExp) => topPage().getByRole('radio', { name }).click()

async function household() {
  const portfolio = await ask<{ id: string }>(page, '/portfolios/', { name: '家' })
  return (name: string, custom_asset_category: string, original_amount: number) =>
    ask<{ id: string }>(page, '/assets/', {
      portfolio_id: portfolio.id,
      is_custom: true,
      name,
      custom_asset_category,
      original_amount,
    })
}
/** The texts of each category: name and gap, target, actual amount, and difference. */
const rows = () =>
  topPage()
    .locator('.rebalance-node')
    .evaluateAll((nodes) =>
      nodes.map((node) => {
        const texts = [...node.querySelectorAll('b, .gap, dd')].flatMap((one) => [...one.childNodes])
        return texts
          .map(({ textContent }) => textContent?.trim())
          .filter(Boolean)
          .join(' ')
      }),
    )

test('fills the gaps of a plan with money from within it, and with new money', async () => {
  const keep = await household()
  await keep('股票', '股票类', 6000)
  const deposit = await keep('存款', '现金类', 4000)
  await journey.open('subpages/rebalance/index')
  await press('选择配置方案')
  await choose(/股债六四/)
  await press('下一步')
  await press('创建方案')
  await topPage().getByText('方案已创建').waitFor()
  // The phone's back key skips the pages on which the plan was created.
  await page.goBack()
  await topPage().getByText('切换方案').waitFor()
  await expect
    .poll(rows)
    .toEqual([
      '股票类 0pp 6000 60% 6000 60% 0',
      '债券类 欠配 40pp 4000 40% 0 0% -4000',
      '现金类 未设目标 - 4000 40% -',
    ])

  await keep('债券', '债券类', 2000)
  const money = { original_amount: 2000, amount: 2000, exchange_rate: 1 }
  await ask(page, '/transactions/', { asset_id: deposit.id, type: 'sell', date: today, ...money })
  await journey.open('subpages/rebalance/index')
  await page.reload()
  await expect
    .poll(rows)
    .toEqual([
      '股票类 0pp 6000 60% 6000 60% 0',
      '债券类 欠配 20pp 4000 40% 2000 20% -2000',
      '现金类 未设目标 - 2000 20% -',
    ])

  // 4,500 of 12,500 by now.
  await keep('更多债券', '债券类', 2500)
  await page.reload()
  await expect
    .poll(rows)
    .toEqual([
      '股票类 欠配 12pp 7500 60% 6000 48% -1500',
      '债券类 欠配 4pp 5000 40% 4500 36% -500',
      '现金类 未设目标 - 2000 16% -',
    ])
})

test('a custom plan suggests the current shares as targets, and removes targets when its levels change', async () => {
  const keep = await household()
  await keep('股票', '股票类', 7000)
  await keep('债券', '债券类', 3000)
  await journey.open('subpages/rebalance/index')
  await press('选择配置方案')
  await choose(/^自定义/)
  await press('开始自定义')
  await press(/^第 1 级/)
  await page.getByRole('button', { name: '资产大类' }).click()
  await press('下一步')
  await press('下一步')
  await press('创建方案')
  await press('按当前占比填充')
  await topPage().getByRole('textbox', { name: '债券类目标' }).fill('31')
  await press('保存')
  await page.getByText('所有目标之和 101%').waitFor()
  await page.getByRole('button', { name: '知道了' }).click()
  await topPage().getByRole('textbox', { name: '债券类目标' }).fill('25.55')
  await press('保存')
  await topPage().getByText('最大偏离：债券类 超配 4.5pp').waitFor()

  await press('编辑')
  await press('再加一级')
  await press(/^第 2 级/)
  await page.getByRole('button', { name: '风险等级' }).click()
  await press('下一步')
  await press('保存')
  await page.getByRole('button', { name: '继续修改' }).click()
  await topPage().getByText('还没有设置目标').waitFor()
  await press(/切换方案/)
  await page.getByRole('button', { name: '删除我的方案' }).click()
  await page.getByRole('button', { name: '删除', exact: true }).click()
  await topPage().getByText('还没有配置方案').waitFor()
})
