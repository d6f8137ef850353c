import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { ask } from './books'
import { startJourney, type Journey } from './support'

const outstandingAmounts = async ({ page }: Journey) => {
  const [debt] = await ask<{ outstanding_amount: number; status: string }[]>(page, '/liabilities/')
  const sheet = await ask<{ total_liability: number }>(page, '/analysis/balance-sheet-overview?days=30')
  expect(sheet.total_liability).toBe(debt?.outstanding_amount)
  return debt?.outstanding_amount
}

test('pays a mortgage monthly, corrects and settles it, and shows the rest on the home tab', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'velmora-'))
  const file = join(folder, 'data.db')
  const identity = '13900002828'
  try {
    let journey = await startJourney({ today: '2026-12-22', file })
    await journey.signIn(identity)
    let { page } = journey
    await journey.open('subpages/liability/manage/manage')
    await page.getByRole('button', { name: '添加负债' }).click()
    let sheet = page.getByRole('dialog', { name: '添加负债' })
    await sheet.getByRole('button', { name: '保存' }).click()
    await sheet.getByText('请输入名称').waitFor()
    await sheet.getByRole('group', { name: '名称' }).getByRole('textbox').fill('房贷')
    await sheet.getByRole('group', { name: '贷款本金' }).getByRole('textbox').fill('1000000')
    await sheet.getByRole('group', { name: '年利率' }).getByRole('textbox').fill('4.9')
    await sheet.getByRole('button', { name: '保存' }).click()
    await page.getByRole('button', { name: /房贷.*1,000,000\.00/ }).click()
    await page.getByRole('button', { name: '未设置' }).click()
    await page.getByRole('group', { name: '月还款金额' }).getByRole('textbox').fill('5307.27')
    await page.getByRole('button', { name: '创建还款计划' }).click()
    await page.getByText('每月 1 日 ¥5,307.27').waitFor()
    await journey.end()

    // A year later, twelve instalments are paid, each with its month's interest.
    journey = await startJourney({ today: '2027-12-22', file })
    await journey.signIn(identity)
    page = journey.page
    expect(Math.round((await outstandingAmounts(journey)) ?? 0)).toBe(984_978)
    await journey.open('subpages/liability/manage/manage')
    await page.getByRole('button', { name: /房贷.*984,978/ }).click()
    // Pausing the plan keeps the unsaved amount.
    await page.getByRole('button', { name: /每月 1 日 ¥5,307\.27/ }).click()
    const monthly = page.getByRole('group', { name: '月还款金额' }).getByRole('textbox')
    await monthly.fill('6000')
    await page.getByRole('button', { name: '暂停计划' }).click()
    await page.getByRole('button', { name: '确定' }).click()
    await page.getByRole('button', { name: '恢复计划' }).waitFor()
    expect(await monthly.inputValue()).toBe('6,000')
    await page.getByRole('button', { name: '保存修改' }).click()
    await page.getByRole('button', { name: '每月 1 日 ¥6,000.00（已暂停）' }).waitFor()
    await page.getByRole('button', { name: '记一笔还款' }).click()
    sheet = page.getByRole('dialog', { name: '记一笔还款' })
    await sheet.getByRole('group', { name: '还款金额' }).getByRole('textbox').fill('84978')
    await sheet.getByRole('button', { name: '确认还款' }).click()
    await page.getByText('-¥84,978.00').waitFor()
    expect(Math.round((await outstandingAmounts(journey)) ?? 0)).toBe(900_000)

    await page.getByRole('button', { name: '修正', exact: true }).click()
    sheet = page.getByRole('dialog', { name: '修正负债' })
    await sheet.getByRole('group', { name: '新剩余应还' }).getByRole('textbox').fill('880000')
    await sheet.getByRole('button', { name: '确认修正' }).click()
    await sheet.waitFor({ state: 'hidden' })
    expect(await outstandingAmounts(journey)).toBe(880_000)

    await page.getByRole('button', { name: '结清' }).click()
    await page.getByRole('button', { name: '确认结清' }).click()
    await page.getByText('已结清', { exact: true }).first().waitFor()
    const [settled] = await ask<{ outstanding_amount: number; status: string }[]>(page, '/liabilities/')
    expect(settled).toMatchObject({ outstanding_amount: 0, status: 'closed' })
    await page.getByRole('button', { name: '返回' }).click()
    await page.getByRole('button', { name: '已结清负债 (1)' }).click()
    await page.getByRole('button', { name: /房贷.*0\.00/ }).waitFor()
    await journey.end()
  } finally {
    await rm(folder, { recursive: true })
  }
})

test('opens the menu of a repayment with a tap next to the name of its payment account', async () => {
  const journey = await startJourney({ today: '2026-12-22' })
  const { page } = journey
  await journey.signIn()
  const [debt] = await ask<{ id: string }[]>(page, '/liabilities/')
  const account = (await ask<{ id: string; code: string }[]>(page, '/assets/simple')).find(
    ({ code }) => code === '980501',
  )
  const repayment = { amount: 7000, txn_date: '2026-12-22', linked_asset_id: account?.id }
  await ask(page, `/liabilities/${debt?.id}/transactions`, repayment)
  await journey.open(`subpages/liability/detail/detail?id=${debt?.id}`)
  // Clicks the middle of the row, beside the account's name.
  await page.getByRole('button', { name: '还款 -¥7,000.00' }).click()
  await page.getByRole('button', { name: '编辑', exact: true }).click()
  await page.getByRole('dialog', { name: '编辑流水' }).waitFor()
  await journey.end()
})
