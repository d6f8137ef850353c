import { expect, test } from 'vitest'
import { ask } from './books'
import { startJourney } from './support'

test('a goal for two portfolios and one asset counts each asset once, and is reached', async () => {
  const journey = await startJourney({ today: '2026-12-22' })
  try {
    await journey.signIn()
    const { page } = journey
    const assets = await ask<{ amount: number; portfolio_id: string }[]>(page, '/assets/')
    const [first, second, third] = await ask<{ id: string }[]>(page, '/portfolios/')
    const held = assets.filter(({ amount }) => amount > 0)
    const inFirst = held.filter(({ portfolio_id }) => [first, second].some((one) => one?.id === portfolio_id))
    const single = held.find(({ portfolio_id }) => portfolio_id === third?.id)!
    const worth = [...inFirst, single].reduce((sum, { amount }) => sum + amount, 0)

    await journey.open('subpages/goal-account/list')
    await page.getByRole('button', { name: '新建目标账户' }).click()
    await page.getByRole('group', { name: '名称' }).getByRole('textbox').fill('留学')
    await page.getByRole('group', { name: '目标金额' }).getByRole('textbox').fill('100000')
    await page.getByRole('group', { name: '目标日期' }).getByRole('button').click()
    await page.getByRole('button', { name: '明天' }).click()
    await page.getByRole('button', { name: '创建' }).click()
    await page.getByRole('button', { name: /添加资产/ }).click()
    const cards = page.locator('.page:not([aria-hidden]) section')
    await cards.nth(0).getByRole('checkbox').first().click()
    await cards.nth(1).getByRole('checkbox').first().click()
    await cards.nth(2).getByRole('checkbox').nth(1).click()
    await page.getByText(`已选 ${inFirst.length + 1} 项`, { exact: true }).waitFor()
    await page.getByRole('button', { name: '完成' }).click()
    await page.getByText(/· 超出/).waitFor()
    await page.getByText('目标日期 2026-12-23 · 还有 1 天').waitFor()
    await page.getByText('今天', { exact: true }).waitFor()

    const goals = await ask<{ name: string; current_amount: number; achieved: boolean }[]>(
      page,
      '/goal-accounts/',
    )
    const goal = goals.find(({ name }) => name === '留学')
    expect(goal?.achieved).toBe(true)
    expect(goal?.current_amount).toBeCloseTo(worth, 1)
  } finally {
    await journey.end()
  }
})
