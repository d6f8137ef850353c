import { expect, test } from 'vitest'
import { ask } from './books'
import { startWalk } from './support'

interface Saved {
  type: string
  date: string
  quantity: number
}

test('a regular buy of the past and a typed one are there once, also when the answer was lost', async () => {
  const walk = await startWalk({ today: '2026-12-22', badDays: 'once lose /simple-transactions/batch$' })
  const { page } = walk
  try {
    await walk.signIn('13900002626')
    await walk.open('pages/home/home')
    const portfolio = await ask<{ id: string }>(page, '/portfolios/', { name: '养老' })
    const fund = { portfolio_id: portfolio.id, system_asset_id: 'a-980101-otc', quantity: 1000 }
    const { id } = await ask<{ id: string }>(page, '/assets/', fund)
    await walk.open(`subpages/asset/simple-transactions/simple-transactions?assetId=${id}`)

    await page.getByRole('button', { name: /定投批量生成/ }).click()
    const rule = page.getByRole('dialog', { name: '定投批量生成' })
    await rule.getByRole('radio', { name: '每月' }).click()
    await rule.getByRole('group', { name: '每期金额' }).getByRole('textbox').fill('1000')
    await rule.getByRole('button', { name: '生成并填入' }).click()
    await rule.waitFor({ state: 'hidden' })
    await page.getByText('月定投 · 1号').waitFor()
    await page.getByText(/^3 笔 · 合计 ¥3,000\.00$/).waitFor()

    // The price of the day is looked up, the units are typed; the next row isn't finished and stays.
    const typed = page.getByRole('article', { name: '第 4 行' })
    await typed.getByRole('button', { name: /2026-12-22/ }).click()
    await page.getByRole('dialog').getByRole('button', { name: '昨天' }).click()
    await typed.getByRole('textbox').nth(1).fill('100')
    await typed.getByText(/实际支出/).waitFor()
    await page.getByRole('button', { name: '加行' }).click()
    await page.getByRole('article', { name: '第 5 行' }).getByRole('textbox').nth(1).fill('5')
    await page.getByRole('button', { name: '全部保存' }).click()
    await page.getByText('已添加 4 笔。').waitFor()
    await page.getByText('第 5 行还不完整，留在了页面上。').waitFor()
    await page.getByRole('button', { name: '知道了' }).click()
    await page.getByRole('article', { name: '第 1 行' }).getByText('请先填写净值').waitFor()

    const saved = await ask<Saved[]>(page, `/transactions/?asset_id=${id}&limit=50`)
    const bought = saved.filter(({ type }) => type === 'buy')
    expect(bought.map(({ date }) => date.slice(0, 10)).sort()).toEqual([
      ...['2026-10-08', '2026-11-02', '2026-12-01', '2026-12-21'],
    ])
  } finally {
    await walk.end()
  }
})
