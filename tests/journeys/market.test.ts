import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import type { HomeStats } from '@/api/home'
import type { DailyQuotes } from '@/api/market'
import { operatorPhone } from '../../backend/accounts/users'
import { ask } from './books'
import { startJourney, type Journey } from './support'

let journey: Journey
afterEach(() => journey.end())

test("opens today's quotes from the tools, with the same weekend profit as on the home tab", async () => {
  journey = await startJourney({ today: '2026-12-26' })
  const { page } = journey
  await journey.signIn()
  await journey.open('subpages/common/feature-center/feature-center')
  await page.getByText('今日行情').first().click()
  await page.getByText('A股 休市').waitFor()
  await page.getByRole('button', { name: /^大盘300指数/ }).click()
  await page.getByText('占该指数 100.0%').waitFor()
  await page.getByRole('button', { name: '市值 ↓' }).first().click()
  await page.getByRole('button', { name: '涨跌 ↓' }).first().waitFor()
  const { holdingPnl } = await ask<HomeStats>(page, '/assets/home-stats')
  const { summary } = await ask<DailyQuotes>(page, '/daily-quote/portfolio')
  expect(summary?.total_gain).toBeCloseTo(holdingPnl!, 1)

  await journey.signIn(operatorPhone)
  await journey.open('subpages/admin/index')
  await page.getByRole('button', { name: /今日行情（含估算）/ }).click()
  await page.getByText('12-25 盈亏').waitFor()
})

test('sets target prices for a whole portfolio; the reached one is listed first and causes a message', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-anchors-'))
  const start = async (today: string) => {
    journey = await startJourney({ today, file: join(folder, 'data.db') })
    await journey.signIn()
    await journey.open('subpages/monitor/price-anchor/index')
  }
  try {
    await start('2026-12-22')
    let { page } = journey
    await page.getByText('未触发 · 4').waitFor()
    await page.getByRole('button', { name: '添加' }).click()
    await page.getByRole('group', { name: '选择组合' }).getByRole('button').click()
    await page.getByRole('option', { name: '股票账户' }).click()
    const bank = page.getByRole('listitem').filter({ hasText: '澜川银行' })
    await bank.getByRole('group', { name: '卖出锚点' }).getByRole('textbox').fill('99')
    await page.getByRole('button', { name: '保存' }).click()
    await page.getByText('已保存').waitFor()
    await page.getByRole('button', { name: '返回' }).click()
    await page.getByText('未触发 · 5').waitFor()
    await journey.end()

    await start('2026-12-23')
    ;({ page } = journey)
    await page.getByText('已触发 · 1').waitFor()
    await page
      .getByRole('listitem')
      .first()
      .getByText(/已(跌破|涨破)/)
      .waitFor()
    await page.getByRole('button', { name: '重置' }).click()
    await page.getByRole('alertdialog').getByRole('button', { name: '确定' }).click()
    await page.getByText('未触发 · 5').waitFor()
    await journey.open('subpages/notification/list')
    await page
      .getByText(/价格(跌到买入|涨到卖出)锚点/)
      .first()
      .waitFor()
  } finally {
    rmSync(folder, { recursive: true })
  }
})
