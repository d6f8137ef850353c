import { afterEach, beforeEach, expect, test } from 'vitest'
import { startJourney, type Journey } from './support'

let journey: Journey
beforeEach(async () => {
  journey = await startJourney({ today: '2026-12-22' })
  await journey.signIn()
})
afterEach(() => journey.end())

test('from the profit of all years to a single day and its parts, and back to the month', async () => {
  const { page } = journey
  await journey.open('pages/home/home')
  await page.getByRole('button', { name: '分析', exact: true }).click()
  const calendar = page.locator('.pnl-calendar')
  await calendar.getByRole('tab', { name: '年', exact: true }).click()
  for (const period of [/^2026年/, /^Q4/, /^12月/])
    await calendar.getByRole('button', { name: period }).click()
  const day = calendar.getByRole('button', { name: /^16/ })
  const shown = (await day.locator('.amount').textContent())!.trim()
  await day.click()

  const detail = page.locator('[data-page$="daily-detail"]')
  await detail.getByRole('heading', { name: '12月16日 收益详情' }).waitFor()
  const total = Number((await detail.locator('.hero-figure').textContent())!.replace(/[^\d.-]/g, ''))
  expect(shown).toBe(`+${(total / 10_000).toFixed(2)}万`)
  await detail.getByRole('button', { name: '后一天' }).click()
  await detail.getByRole('heading', { name: '12月17日 收益详情' }).waitFor()
  await detail.getByRole('tab', { name: '资产贡献' }).click()
  await detail.getByRole('button', { name: /云雀机器人/ }).click()
  await page.getByRole('dialog').getByText('云雀机器人').first().waitFor()

  await page.keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await detail.getByRole('button', { name: '返回' }).click()
  await calendar.getByText('2026年12月').waitFor()
})

test('the profit chart gets narrower when a tablet is turned upright', async () => {
  const { page } = journey
  await page.setViewportSize({ width: 1024, height: 768 })
  await journey.open('pages/analysis/index')
  const chart = page.locator('.profit-trend canvas')
  await chart.waitFor()
  await page.setViewportSize({ width: 768, height: 1024 })
  await expect.poll(async () => (await chart.boundingBox())?.width).toBeLessThan(768)
})

test('the chosen time range is still in view after the phone was turned and turned back', async () => {
  const { page } = journey
  await journey.open('pages/analysis/index')
  const range = page.getByRole('tab', { name: '近10年' })
  await range.click()
  for (const [width, height] of [
    [844, 390],
    [390, 844],
  ] as const) {
    await page.setViewportSize({ width, height })
    await expect.poll(async () => (await range.boundingBox())?.x).toBeLessThan(width - 40)
  }
})
