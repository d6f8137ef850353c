import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Asset } from '../../src/api/assets'
import type { RecurringRecordPage } from '../../src/api/plans'
import { ask } from './books'
import { startJourney, type Journey } from './support'

let folder: string
let journey: Journey
let page: Page
beforeEach(() => (folder = mkdtempSync(join(tmpdir(), 'velmora-plans-'))))
afterEach(async () => {
  await journey.end()
  rmSync(folder, { recursive: true })
})

/** Opens the same ledger on another day. */
async function openOn(today: string, path: string) {
  journey = await startJourney({ today, file: join(folder, 'plans.db') })
  page = journey.page
  await journey.signIn()
  await journey.open(path)
}
const press = (name: string | RegExp) => page.getByRole('button', { name }).last().click()
const sheet = () => page.getByRole('dialog').last()
const fund = '澜石大盘300指数联接A'

test('a plan is created, changed and paused, runs automatically, and its executions can be corrected', async () => {
  await openOn('2026-12-22', 'subpages/transaction/recurring-center/recurring-center?tab=plans')
  await press(new RegExp(fund))
  await press('添加')
  await press('保存')
  await sheet().getByText('请输入有效金额').waitFor()
  await sheet().getByPlaceholder('金额').fill('500')
  await sheet().getByRole('radio', { name: '每周' }).click()
  await sheet().getByText('2026-12-28').waitFor()
  await press('保存')
  // The list behind the sheet is updated first.
  await sheet()
    .getByRole('button', { name: /¥500.00/ })
    .click()
  await sheet().getByRole('group', { name: '金额', exact: true }).getByRole('textbox').fill('600')
  await press('保存')
  await sheet().getByText('¥600.00').waitFor()
  await press('暂停')
  await press('确定')
  await sheet().getByText('已暂停').waitFor()
  await press('恢复')
  await page.getByText('2026-12-28').last().waitFor()
  await press('确认恢复')
  await sheet().getByText('已暂停').waitFor({ state: 'detached' })
  await journey.end()

  // New Year's Day is a holiday. The plan of the 25th is executed, too.
  await openOn('2027-01-19', 'subpages/transaction/recurring-center/recurring-center?tab=records')
  const days = ['2027-01-18', '2027-01-11', '2027-01-04', '2026-12-28', '2026-12-25']
  const shown = page.locator('.page:not([aria-hidden]) .day h2')
  await expect
    .poll(() => shown.allTextContents())
    .toEqual([...days, '2026-11-25', '2026-10-26', '2026-09-25'])

  const records = async () => (await ask<RecurringRecordPage>(page, '/recurring-plans/account-records')).items
  const [newest] = await records()
  const held = async () => (await ask<Asset>(page, `/assets/${newest!.asset_id}`)).quantity!
  const before = await held()
  const row = page.locator('.page:not([aria-hidden]) .plan-record-row').first()
  await row.getByRole('button', { name: '编辑' }).click()
  await sheet().getByPlaceholder('请输入定投金额').fill('1200')
  await press('确认修改')
  await row.getByText('¥1,200.00').waitFor()
  expect(await held()).toBeCloseTo(before + newest!.quantity!, 1)

  await row.getByRole('button', { name: '撤销' }).click()
  await sheet().getByRole('radio', { name: '实际未扣款' }).click()
  await press('确认撤销')
  await row.getByText('已撤销').waitFor()
  expect(await held()).toBeCloseTo(before - newest!.quantity!, 1)
  await row.getByRole('button', { name: '恢复' }).click()
  await press('确定')
  await row.getByText('已确认').waitFor()
  expect(await held()).toBeCloseTo(before + newest!.quantity!, 1)
})
