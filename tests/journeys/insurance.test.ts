import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { HomeStats } from '@/api/home'
import type { PolicyList } from '@/api/insurance'

import { ask } from './books'
import { pictureReading, startJourney } from './support'

const group = (page: Page, name: string) => page.getByRole('group', { name, exact: true })
const type = (page: Page, name: string, text: string) => group(page, name).getByRole('textbox').fill(text)

async function choose(page: Page, name: string, option: string) {
  await group(page, name).getByRole('button').click()
  await page.getByRole('dialog', { name }).getByText(option, { exact: true }).click()
}

async function insured(page: Page, ...names: string[]) {
  await page.getByRole('button', { name: '添加', exact: true }).click()
  const sheet = page.getByRole('dialog', { name: '选择被保人/标的' })
  for (const name of names) {
    await sheet.getByRole('button', { name: '新建被保对象' }).click()
    await sheet.getByRole('textbox', { name: '姓名或昵称' }).fill(name)
    await sheet.getByRole('button', { name: '创建' }).click()
    await sheet.getByRole('checkbox', { name, checked: true }).waitFor()
  }
  await sheet.getByRole('button', { name: /^确定/ }).click()
}

test('a family adds policies, pays a premium, includes a surrender value and stores files', async () => {
  const journey = await startJourney({ today: '2026-12-22' })
  const { page } = journey
  const confirm = (name: string) =>
    page.getByRole('alertdialog').getByRole('button', { name, exact: true }).click()
  try {
    await journey.signIn('13900004343')
    await journey.open('subpages/insurance/list')
    await page.getByRole('button', { name: '添加保单' }).click()
    await page.getByRole('button', { name: '保存' }).click()
    await page.getByText('请输入保单名称').waitFor()
    await page.getByRole('radio', { name: '储蓄型' }).click()
    await type(page, '保单名称', '增额终身寿险')
    await insured(page, '妈妈', '爸爸')
    await choose(page, '保障期限', '终身')
    await type(page, '年缴保费', '10000')
    await type(page, '缴费年限', '10')
    await type(page, '已缴期数', '3')
    await group(page, '下次缴费日').getByRole('button').click()
    await page.getByRole('button', { name: '明天' }).click()
    await page.getByRole('button', { name: '上传附件' }).waitFor()
    const [chooser] = await Promise.all([
      page.waitForEvent('filechooser'),
      page.getByRole('button', { name: '上传附件' }).click(),
    ])
    await chooser.setFiles({
      name: '电子保单.pdf',
      mimeType: 'application/pdf',
      buffer: Buffer.from('%PDF-1.7'),
    })
    await page.getByText('保存保单时上传').waitFor()
    await page.getByRole('button', { name: '保存' }).click()

    // The next due payment is on top and links to its policy.
    await page.getByText('1 天后缴费').waitFor()
    await page.getByRole('button', { name: '增额终身寿险 ¥10,000.00' }).click()
    await page.getByText('已缴 3 / 10 期').waitFor()
    await page.getByRole('button', { name: '记录缴费' }).click()
    await page.getByRole('button', { name: '确认记录' }).click()
    await page.getByText(/之前手填的是 3 期/).waitFor()
    await confirm('知道了')
    await page.getByText('2027-12-23').waitFor()
    await page.getByRole('button', { name: '补录' }).click()
    const rows = page.getByRole('dialog', { name: '补录历史缴费' })
    for (let row = 0; row < 3; row++) await rows.getByRole('button', { name: '添加一期' }).click()
    await rows.getByRole('button', { name: '删除第 1 行' }).click()
    await confirm('删除')
    await rows.getByText('合计 ¥30,000.00 · 3 期').waitFor()
    await rows.getByRole('button', { name: '确认补录' }).click()
    await page.getByText(/已经有保费记录/).waitFor()
    await confirm('继续添加')
    await page.getByText('已缴 4 / 10 期').waitFor()

    const totalAssets = async () => (await ask<HomeStats>(page, '/assets/home-stats')).totalAssets
    await page.getByRole('button', { name: '更新现价' }).click()
    await type(page, '现金价值', '25000')
    await page.getByRole('button', { name: '确认更新' }).click()
    await page.getByText('¥25,000.00').waitFor()
    expect(await totalAssets()).toBe(0)
    await page.getByRole('switch', { name: '计入总资产' }).click()
    await confirm('计入')
    await page.getByText('这笔现金价值已计入总资产').waitFor()
    expect(await totalAssets()).toBe(25_000)

    const [download] = await Promise.all([
      page.waitForEvent('download'),
      page.getByRole('button', { name: '下载' }).click(),
    ])
    expect(download.suggestedFilename()).toBe('电子保单.pdf')
    await page.getByRole('button', { name: '删除', exact: true }).click()
    await confirm('删除')
    await page.getByText('暂无附件').waitFor()

    await page.getByRole('button', { name: '更多' }).click()
    await page.getByRole('button', { name: '退保' }).click()
    await confirm('退保')
    await page.getByText('已退保，不再提醒缴费').waitFor()
    expect(await totalAssets()).toBe(0)
    await page.getByRole('button', { name: '返回' }).click()
    await page.getByRole('button', { name: '已过期 1 张 · 查看' }).click()
    await page.getByRole('button', { name: '增额终身寿险' }).waitFor()
  } finally {
    await journey.end()
  }
})

const drawnList = `<body style="margin:0;padding:16px;font:24px sans-serif">
  ${[
    ['家庭百万医疗险', '被保人：林小满', '保障期限：2026.01.16至2027.01.15', '年缴保费：1266.00元'],
    ['安康终身重大疾病保险', '被保人：林小满', '保障期限：终身', '年缴保费：8640.00元'],
  ]
    .map(([name, ...facts]) => `<h2>${name}</h2>${facts.map((fact) => `<p>${fact}</p>`).join('')}`)
    .join('')}`

test('reads two policies from a picture, and imports them once after corrections, with the insured persons', async () => {
  const journey = await startJourney({ today: '2026-12-22' })
  const { page } = journey
  try {
    const album = await page.context().newPage()
    await album.setContent(drawnList)
    const buffer = await album.screenshot({ fullPage: true })
    await album.close()

    await journey.signIn('13900004344')
    await ask(page, '/insurance/subjects', { name: '林小满', subject_type: 'person' })
    const read = async () => {
      await journey.open('subpages/insurance/ocr')
      const choose = () =>
        Promise.all([
          page.waitForEvent('filechooser'),
          page.getByRole('button', { name: /选择图片/ }).click(),
        ])
      // The file picker is cancelled, which older phones don't report.
      await choose()
      const [chooser] = await choose()
      await chooser.setFiles({ name: 'policies.png', mimeType: 'image/png', buffer })
      await page.getByRole('button', { name: '开始识别（1 张）' }).click()
      await page.getByText('已识别 2 张 · 全部可导入').waitFor(pictureReading)
    }
    await read()
    await page.getByRole('button', { name: '修改 ›' }).first().click()
    await type(page, '保单名称', '全家医疗险')
    await type(page, '年缴保费', '1300')
    await page.getByRole('button', { name: '保存' }).click()
    await page.getByRole('button', { name: '导入 2 张' }).click()
    await page.getByText('张有效保单 · 1 位被保对象').waitFor()

    const { groups } = await ask<PolicyList>(page, '/insurance/policies?view=by_subject')
    expect(groups.map(({ name }) => name)).toEqual(['林小满'])
    const stored = groups[0]!.policies.map(({ name, premium_amount }) => [name, premium_amount])
    expect(stored.sort()).toEqual([
      ['全家医疗险', 1300],
      ['安康终身重大疾病保险', 8640],
    ])

    // Reads the same picture again.
    await read()
    await page.getByRole('button', { name: '导入 2 张' }).click()
    await page.getByText('「安康终身重大疾病保险」已在保单列表里').waitFor()
    await page.getByRole('button', { name: '取消' }).click()
    const after = await ask<PolicyList>(page, '/insurance/policies?view=all')
    expect(after.groups[0]!.policies).toHaveLength(2)
  } finally {
    await journey.end()
  }
})
