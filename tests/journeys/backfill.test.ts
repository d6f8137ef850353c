import { expect, test } from 'vitest'
import { ask } from './books'
import { drawList } from './drawList'
import { pictureReading, startJourney, type Journey } from './support'

interface Saved {
  type: string
  date: string
  quantity: number
}

/** Signs in a new user and adds a fund with its current position. */
async function addFund({ page, signIn, open }: Journey, identity: string): Promise<string> {
  await signIn(identity)
  await open('pages/home/home')
  const portfolio = await ask<{ id: string }>(page, '/portfolios/', { name: '养老' })
  const fund = { portfolio_id: portfolio.id, system_asset_id: 'a-980101-otc', quantity: 1000 }
  return (await ask<{ id: string }>(page, '/assets/', fund)).id
}
const boughtOf = async ({ page }: Journey, id: string) =>
  (await ask<Saved[]>(page, `/transactions/?asset_id=${id}&limit=500`)).filter(({ type }) => type === 'buy')

test('adds a generated and a typed transaction once, also if the response is lost', async () => {
  const journey = await startJourney({
    today: '2026-12-22',
    badDays: 'once lose /simple-transactions/batch$',
  })
  const { page } = journey
  try {
    const id = await addFund(journey, '13900002626')
    await journey.open(`subpages/asset/simple-transactions/simple-transactions?assetId=${id}`)

    await page.getByRole('button', { name: /定投批量生成/ }).click()
    const rule = page.getByRole('dialog', { name: '定投批量生成' })
    await rule.getByRole('radio', { name: '每月' }).click()
    await rule.getByRole('group', { name: '每期金额' }).getByRole('textbox').fill('1000')
    await rule.getByRole('button', { name: '生成并填入' }).click()
    await rule.waitFor({ state: 'hidden' })
    await page.getByText('月定投 · 1号').waitFor()
    await page.getByText(/^3 笔 · 合计 ¥3,000\.00$/).waitFor()

    // The row gets the price of its date, and the user types the quantity. The next row is incomplete and stays.
    const typed = page.getByRole('article', { name: '第 4 行' })
    await typed.getByRole('button', { name: /2026-12-22/ }).click()
    await page.getByRole('dialog').getByRole('button', { name: '昨天' }).click()
    await typed.getByRole('textbox').nth(1).fill('100')
    await typed.getByText(/实际支出/).waitFor()
    await page.getByRole('button', { name: '加行' }).click()
    await page.getByRole('article', { name: '第 5 行' }).getByRole('textbox').nth(1).fill('5')
    // The phone has closed the app while the user looked something up.
    await page.reload()
    await page.getByText('已恢复上次没有保存的记录').waitFor()
    await typed.getByText(/实际支出/).waitFor()
    await page.getByRole('button', { name: '全部保存' }).click()
    await page.getByText('已添加 4 笔。').waitFor()
    await page.getByText('第 5 行还不完整，留在了页面上。').waitFor()
    await page.getByRole('button', { name: '知道了' }).click()
    await page.getByRole('article', { name: '第 1 行' }).getByText('请先填写净值').waitFor()

    const bought = await boughtOf(journey, id)
    expect(bought.map(({ date }) => date.slice(0, 10)).sort()).toEqual([
      ...['2026-10-08', '2026-11-02', '2026-12-01', '2026-12-21'],
    ])
  } finally {
    await journey.end()
  }
})

test("doesn't restore rows that were saved after their page was left", async () => {
  const journey = await startJourney({ today: '2026-12-22' })
  const { page } = journey
  try {
    const id = await addFund(journey, '13900002628')
    const address = `subpages/asset/simple-transactions/simple-transactions?assetId=${id}`
    await page.evaluate((path) => (location.hash = `/${path}`), address)
    const row = page.getByRole('article', { name: '第 1 行' })
    await row.getByRole('button', { name: /2026-12-22/ }).click()
    await page.getByRole('dialog').getByRole('button', { name: '昨天' }).click()
    await row.getByRole('textbox').nth(1).fill('100')
    await row.getByText(/实际支出/).waitFor()
    await page.route(/simple-transactions\/batch$/, async (route) => {
      await row.waitFor({ state: 'detached' })
      await route.continue()
    })
    const stored = page.waitForResponse(/simple-transactions\/batch$/)
    await page.getByRole('button', { name: '全部保存' }).click()
    await page.getByRole('button', { name: '保存中…' }).waitFor()
    await page.getByRole('button', { name: '返回' }).click()
    await stored
    await page.waitForFunction(
      () => !Object.keys(localStorage).some((key) => key.startsWith('backfill_draft')),
    )
    expect((await boughtOf(journey, id)).length).toBe(1)
    await journey.open(address)
    await row.waitFor()
    expect(await row.getByRole('textbox').nth(1).inputValue()).toBe('')
  } finally {
    await journey.end()
  }
})

/** The backend stores the entries, but its response is lost. */
const lost = 'once lose /simple-transactions/batch$'

test('imports a statement of 200 rows without twelve duplicates and three invalid ones', async () => {
  const journey = await startJourney({ today: '2026-12-22', badDays: `${lost}, ${lost}` })
  const { page } = journey
  try {
    const id = await addFund(journey, '13900002627')
    const day = (index: number) => new Date(Date.UTC(2025, 0, 1 + index)).toISOString().slice(0, 10)
    const line = (index: number) => `980101,大盘,${day(index)},买入,,${100 + index},2,${(99 + index) / 2},1,`
    const known = Array.from({ length: 12 }, (_, index) => ({
      direction: 'buy',
      tx_date: day(index),
      amount: 100 + index,
      price: 2,
      quantity: (99 + index) / 2,
      fee: 1,
    }))
    await ask(page, '/simple-transactions/batch', { asset_id: id, mode: 'full', items: known }).catch(
      () => {},
    )
    const broken = [
      '980101,大盘,2026-02-30,买入,,5,1,5,,',
      '980101,大盘,2026-01-05,买入,,5万,,,,',
      '980101,大盘,2026-01-06,,,5,,,,',
    ]
    const rows = [...Array.from({ length: 197 }, (_, index) => line(index)), ...broken]
    const head = '基金代码,基金名称,交易日期,方向,分红方式,金额,净值,份额,手续费,备注'

    await journey.open(`subpages/asset/simple-transactions/statement-asset-select?assetId=${id}`)
    await page.getByRole('button', { name: '已选 1 只 · 下一步' }).click()
    await page.getByRole('button', { name: '下一步', exact: true }).click()
    await page
      .getByRole('textbox', { name: 'AI 返回的表格' })
      .fill(['好的：', '```csv', head, ...rows, '```'].join('\n'))
    await page.getByRole('button', { name: '解析并预览' }).click()
    await page.getByText('有 12 笔可能和已有记录重复，默认未勾选；如确认非重复，可手动勾选导入。').waitFor()
    await page.getByRole('button', { name: '确认导入 185 笔' }).click()
    await page.getByText('成功导入 185 笔，涉及 1 只基金。').waitFor()
    await page.getByText('还有 3 笔数据不完整，留在了页面上，补全后可继续导入。').waitFor()
    await page.getByRole('button', { name: '知道了' }).click()
    await page.getByText('确认导入 0 笔').waitFor()
    expect(await boughtOf(journey, id)).toHaveLength(197)
  } finally {
    await journey.end()
  }
})

test('reads transactions from a screenshot, completes and imports them', async () => {
  const journey = await startJourney({ today: '2026-12-22' })
  const { page } = journey
  try {
    const id = await addFund(journey, '13900002628')
    await journey.open(`subpages/asset/simple-transactions/vision-trade-import?assetId=${id}`)
    await page.getByText('场外').first().waitFor()
    const chooser = page.waitForEvent('filechooser')
    await page.getByRole('button', { name: /选择截图/ }).click()
    const buffer = await drawList(journey, [
      ['名称/时间', '方向', '净值/份额', '成交金额'],
      ['980101<br>2026-12-21', '买入', '1.5000<br>100.00', '150.00'],
      ['980101<br>2026-12-16', '买入', '1.5200<br>200.00', '304.00'],
      ['980101<br>2026-12-14', '卖出', '1.5100<br>50.00', '75.50'],
      ['980101<br>2026-12-10', '申购', '', '500.00'],
      ['980101<br>2026-12-08', '赎回确认中', '<br>30.00', ''],
    ])
    await (await chooser).setFiles({ name: 'trades.png', mimeType: 'image/png', buffer })
    await page.getByText('已选 1 张').waitFor()
    await page.getByRole('button', { name: '开始识别' }).click()
    await page.getByText('确认交易').waitFor(pictureReading)
    await page.getByText('已选 3 笔').waitFor()
    await page.getByText('买入合计 ¥954.00').waitFor()
    // The row has neither price nor quantity; the price is looked up.
    await page
      .getByRole('button', { name: /待补全/ })
      .first()
      .click()
    await page.getByRole('button', { name: '按 0 手续费试算' }).click()
    await page.getByText('已按净值推算（未计手续费），可修改').waitFor()
    await page.getByRole('button', { name: '完成' }).click()
    await page.getByRole('checkbox', { name: /买入/, checked: false }).click()
    await page.getByRole('button', { name: '确认导入' }).click()
    await page.getByText('已导入 4 笔').waitFor()
    await page.getByText('另有 1 笔没有勾选，未导入').waitFor()
    expect(await boughtOf(journey, id)).toHaveLength(3)
  } finally {
    await journey.end()
  }
})
