import { afterEach, expect, test } from 'vitest'
import { ask } from './books'
import { startJourney, type Journey } from './support'

let journey: Journey
afterEach(() => journey.end())

const accountPage = 'subpages/cash/account'

test('a user adds cash, sees transactions change it, and corrects it', async () => {
  journey = await startJourney({ today: '2026-12-22' })
  const { page } = journey
  const on = (path: string) => page.locator(`[data-page="${path}"]:not([aria-hidden])`)
  const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).last().click()
  const balance = () => on(accountPage).locator('.hero-figure').innerText()
  const record = async (kind: string, amount: string) => {
    await on(accountPage).getByRole('button', { name: kind, exact: true }).first().click()
    await page.getByRole('dialog').locator('input').first().fill(amount)
    await press(`确认${kind}`)
  }

  await journey.signIn()
  await journey.open('pages/home/home')
  const total = async () =>
    Number((await on('pages/home/home').locator('.hero-figure').innerText()).replace(/[^\d.]/g, ''))
  await expect.poll(total).toBeGreaterThan(36_500)
  const before = await total()
  await on('pages/home/home')
    .getByRole('button', { name: /现金账户/ })
    .first()
    .click()
  await expect.poll(balance).toBe('36,500.00')

  await record('存入', '1000.5')
  await expect.poll(balance).toBe('37,500.50')
  await record('取出', '500')
  await expect.poll(balance).toBe('37,000.50')
  await record('调整余额', '40000')
  await expect.poll(balance).toBe('40,000.00')
  await on(accountPage).locator('.entry-row', { hasText: '+2,999.50' }).click()
  await page.getByText('删除这笔流水').click()
  await page.getByText(/余额将变为 ¥37,000\.50/).waitFor()
  await press('删除')
  await expect.poll(balance).toBe('37,000.50')

  await press('返回')
  await expect.poll(async () => Number(((await total()) - before).toFixed(2))).toBe(500.5)

  // From now on, transactions change the cash account automatically.
  await on('pages/home/home')
    .getByRole('button', { name: /现金账户/ })
    .first()
    .click()
  await press('设置')
  await page.getByRole('radio', { name: /自动关联/ }).click()
  await page.getByText('例外资产').waitFor()
  await press(/^1\.25%/)
  await page.getByPlaceholder('如: 1.25').fill('0.07')
  await press('保存')
  await page.getByText('0.07% · 360天').waitFor()
  // A hidden account keeps its balance, and still counts towards the total.
  await page.getByRole('switch', { name: '显示美元账户' }).click()
  await page.getByText('已停用').waitFor()
  await press('管理')
  await page.getByRole('switch', { name: '港币' }).click()
  await page.getByText('已开启', { exact: true }).waitFor()
  await press('关闭')
  await press('返回')
  await expect.poll(() => on(accountPage).getByRole('tab').allInnerTexts()).toEqual(['人民币', '港币'])
  await press('返回')
  await expect.poll(async () => Number(((await total()) - before).toFixed(2))).toBe(500.5)
  await on('pages/home/home')
    .getByRole('button', { name: /现金账户/ })
    .first()
    .click()
  // Earlier interest remains.
  await on(accountPage).getByText('累计 +100.59').click()
  await page.getByText('12-22 周二').waitFor()

  const fund = (await ask<{ id: string; code: string }[]>(page, '/assets/simple')).find(
    ({ code }) => code === '980101',
  )!
  for (const [tab, quantity] of [
    ['买入', '1000'],
    ['卖出', '500.5'],
  ] as const) {
    await journey.open(`subpages/transaction/record/record?assetId=${fund.id}`)
    const form = page.locator('.page:not([aria-hidden])')
    await form.getByRole('tab', { name: tab }).click()
    await form.getByPlaceholder(`请输入${tab}份额`).fill(quantity)
    // The cash account is preselected.
    await form.getByText(/余额 ¥.* → /).waitFor()
    await press('预览')
    await page.getByText('提交后资产状态').waitFor()
    await page
      .getByRole('dialog')
      .last()
      .getByRole('button', { name: /^(确认)?提交$/ })
      .click()
    await page.getByText(/^(提交|记录)成功$/).waitFor()
  }

  await journey.open(accountPage)
  const account = on(accountPage)
  await account.getByText(/买入扣款/).waitFor()
  await account.getByText(/卖出到账/).waitFor()
  const unopened = account.locator('.unopened')
  // A month expands when it scrolls into view.
  const openNext = async () => {
    await unopened.evaluateAll(([next]) => next?.scrollIntoView())
    return unopened.count()
  }
  await expect.poll(openNext).toBe(0)
  await expect.poll(() => account.locator('.entry-row .money').count()).toBe(7)
  const amounts = await account.locator('.entry-row .money').allInnerTexts()
  const sum = amounts
    .map((text) => Number(text.replace('−', '-').replace(/[+,]/g, '')))
    .reduce((all, one) => all + one, 0)
  expect(sum.toFixed(2)).toBe((await balance()).replaceAll(',', ''))

  await press(/^筛选/)
  await page.getByRole('button', { name: '卖出', exact: true }).click()
  await press('确定（1 笔）')
  await account.getByText('共 1 条').waitFor()
  await expect.poll(() => account.locator('.entry-row .money').count()).toBe(1)
})
