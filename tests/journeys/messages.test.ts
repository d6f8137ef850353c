import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { createBackend } from '../../backend/app'
import { startJourney, type Journey } from './support'

const folder = mkdtempSync(join(tmpdir(), 'velmora-'))
let journey: Journey
afterEach(async () => {
  await journey.end()
  rmSync(folder, { recursive: true })
})

test('a month later, messages say what happened on which day, with links', async () => {
  const file = join(folder, 'books.db')
  createBackend({ file, today: '2026-12-18', sampleAccount: true }).close()
  journey = await startJourney({ file, today: '2027-01-19' })
  const { page } = journey
  const on = (path: string) => page.locator(`[data-page="${path}"]:not([aria-hidden])`)
  const press = (name: string) => page.getByRole('button', { name, exact: true }).last().click()
  await journey.signIn(undefined, 'unread')
  await journey.open('pages/home/home')

  await press('我知道了')
  // A credit card and a mortgage are due tomorrow: this reminder opens by itself.
  await page.getByRole('dialog', { name: '还款提醒' }).waitFor()
  await press('去查看')
  await on('subpages/liability/detail/detail').getByText('静安房贷').first().waitFor()
  await press('返回')
  await page.clock.runFor(3000)
  await press('稍后再说')

  await on('pages/home/home').getByRole('button', { name: /^消息/ }).click()
  const list = on('subpages/notification/list')
  const told = list.locator('.message-row')
  await told.first().waitFor()
  const days = await told.evaluateAll((rows) =>
    rows.map((row) =>
      [row.querySelector('time')!.textContent, row.querySelector('b')!.textContent].join(' '),
    ),
  )
  expect(days).toEqual(
    expect.arrayContaining([
      '刚刚 还款提醒',
      '2027-01-06 价格跌到买入锚点',
      '2027-01-05 保费到期',
      '2026-12-26 定投已执行',
      '2026-12-19 还款提醒',
    ]),
  )
  await told.filter({ hasText: '定投已执行' }).first().click()
  await press('立即查看')
  await on('subpages/transaction/detail/detail').getByText('2026-12-25').first().waitFor()
})
