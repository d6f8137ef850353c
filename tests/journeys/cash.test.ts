import { afterEach, expect, test } from 'vitest'
import { startWalk, type Walk } from './support'

let walk: Walk
afterEach(() => walk.end())

const accountPage = 'subpages/cash/account'

test('a user keeps cash, sees trades move it, and corrects it', async () => {
  walk = await startWalk({ today: '2026-12-22' })
  const { page } = walk
  const on = (path: string) => page.locator(`[data-page="${path}"]`)
  const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).last().click()
  const balance = () => on(accountPage).locator('.hero-figure').innerText()
  const record = async (kind: string, amount: string) => {
    await on(accountPage).getByRole('button', { name: kind, exact: true }).first().click()
    await page.getByRole('dialog').locator('input').first().fill(amount)
    await press(`确认${kind}`)
  }

  await walk.signIn()
  await walk.open('pages/home/home')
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
  await on(accountPage).getByText('+2,999.50').click()
  await page.getByText('删除这笔流水').click()
  await page.getByText(/余额将变为 ¥37,000\.50/).waitFor()
  await press('删除')
  await expect.poll(balance).toBe('37,000.50')

  await press('返回')
  await expect.poll(async () => Number(((await total()) - before).toFixed(2))).toBe(500.5)

  // From now on trades move the cash by themselves.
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
  // What was earned so far stays earned.
  await press('返回')
  await on(accountPage).getByText('累计 +100.59').click()
  await page.getByText('12-22 周二').waitFor()
})
