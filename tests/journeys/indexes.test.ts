import { expect, test } from 'vitest'
import type { IndexAnalysis } from '../../src/api/indexes'
import { ask } from './books'
import { startJourney } from './support'

test('the cost of an index follows from its transactions, also after an asset was removed', async () => {
  const journey = await startJourney({ today: '2026-12-22' })
  try {
    await journey.signIn()
    const { page } = journey
    const top = page.locator('.page:not([aria-hidden])')
    const figure = (label: string) =>
      top.locator('dl > div', { hasText: label }).locator('dd').first().innerText()

    await journey.open('subpages/common/feature-center/feature-center')
    await page.getByText('指数分析').first().click()
    await top.getByRole('button', { name: /大盘300/ }).click()
    await top.getByText('买卖记录').waitFor()
    const before = await figure('成本点位')
    await top.getByRole('tab', { name: '近3月' }).click()
    await expect
      .poll(() => top.getByRole('tab', { name: '近3月' }).getAttribute('aria-selected'))
      .toBe('true')
    expect(await figure('成本点位')).toBe(before)

    await top.getByRole('button', { name: '管理' }).click()
    await top.getByRole('checkbox', { name: /指数联接A/ }).click()
    await top.getByRole('button', { name: '保存' }).click()
    await page.getByRole('alertdialog').getByRole('button', { name: '保存' }).click()
    await expect.poll(() => figure('资产个数').catch(() => '')).toBe('1 只')
    const after = await figure('成本点位')
    expect(after).not.toBe(before)

    // Calculates the cost from the list of transactions, like a user would.
    await top.getByRole('button', { name: /全部 \d+ 笔/ }).click()
    await top.getByText(/共 \d+ 笔/).waitFor()
    const rows = await top.locator('.trade-row').allInnerTexts()
    const { timeline } = await ask<IndexAnalysis>(page, '/index-analysis/990300.SH')
    expect(rows).toHaveLength(timeline.length)
    const [amounts, points] = [/¥([\d,.]+)/, /([\d,]+) 点/].map((part) =>
      rows.map((row) => Number(part.exec(row)![1]!.replaceAll(',', ''))),
    )
    const units = amounts!.reduce((sum, amount, index) => sum + amount / points![index]!, 0)
    const cost = amounts!.reduce((sum, amount) => sum + amount, 0) / units
    expect(Math.abs(cost - Number(after.replace(',', '')))).toBeLessThan(1)
  } finally {
    await journey.end()
  }
})
