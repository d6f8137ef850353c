import { expect, test } from 'vitest'
import { ask } from './books'
import { startJourney } from './support'

test('adds a flat, includes it in the total, updates its value, and deletes it with its history', async () => {
  const journey = await startJourney({ today: '2026-12-23', sampleAccount: false })
  const { page } = journey
  const total = async () => (await ask<{ totalAssets?: number }>(page, '/assets/home-stats')).totalAssets ?? 0
  const field = (name: string) => page.getByRole('group', { name }).getByRole('textbox')
  const press = (name: string | RegExp) => page.getByRole('button', { name }).last().click()
  try {
    await journey.signIn('13900004242')
    await journey.open('subpages/valuation/list')
    await press('添加估值资产')
    await press('保存')
    await page.getByText('请填写名称').waitFor()
    await field('名称').fill('鸿大城')
    await field('当前估值').fill('5000000')
    await press('保存')
    await press(/鸿大城 ¥5,000,000\.00/)
    expect(await total()).toBe(0)

    await press('编辑')
    await page.getByRole('switch', { name: '计入总资产' }).click()
    await press('确认计入')
    await press('保存')
    await page.getByText('此项已计入总资产').waitFor()
    expect(await total()).toBe(5_000_000)

    await press('更新估值')
    await field('估值金额').fill('4,8000')
    await press('保存')
    await page.getByText('请填写有效估值').waitFor()
    await field('估值金额').fill('4800000')
    await press('保存')
    await page.getByText('¥4,800,000.00').waitFor()
    expect(await total()).toBe(4_800_000)

    await press('更新估值')
    await field('估值金额').fill('6000000')
    await page.getByRole('group', { name: '估值日期' }).getByRole('button').click()
    await press('昨天')
    await press('保存')
    await page.getByText('较上次 -20% (-1,200,000.00)').waitFor()
    expect(await total()).toBe(4_800_000)

    await press('编辑')
    await page.getByRole('switch', { name: '计入总资产' }).click()
    await press('保存')
    await page.getByText('此项已计入总资产').waitFor({ state: 'detached' })
    expect(await total()).toBe(0)

    await press('编辑')
    await page.getByRole('dialog', { name: '编辑资产' }).getByRole('button', { name: '删除' }).click()
    await page.getByText('删除该资产？').waitFor()
    await press('删除')
    await page.getByText('这里记录需要你自己估价的资产').waitFor()
    expect(await total()).toBe(0)
  } finally {
    await journey.end()
  }
})
