import { read, utils, write } from '@e965/xlsx'
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { ask } from './books'
import { drawList } from './drawList'
import { pictureReading, startJourney, type Journey } from './support'

interface Held {
  name: string
  quantity: number
  original_currency: string
  portfolio_id: string
}
const holdings = ({ page }: Journey, portfolio: string) =>
  ask<Held[]>(page, `/assets/?portfolio_id=${portfolio}`)

async function choose({ page }: Journey, button: RegExp, name: string, buffer: Buffer) {
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: button }).click()
  await (await chooser).setFiles({ name, mimeType: '', buffer })
}

test('refuses an oversized, a renamed and a broken file, and imports one with 60 funds', async () => {
  const journey = await startJourney({
    today: '2026-12-22',
    badDays: 'once lose /imports/e_account/confirm$',
  })
  const { page } = journey
  try {
    await journey.signIn('13900002727')
    await journey.open('pages/home/home')
    const { id } = await ask<{ id: string }>(page, '/portfolios/', { name: '养老' })
    // Two of the funds are in the catalogue; for the others, the file's data is used.
    const funds = Array.from({ length: 60 }, (_, index) => ['980101', '980112'][index] ?? `10${1000 + index}`)
    const head = [
      '基金代码',
      '基金名称',
      '销售机构',
      '持有份额',
      '基金净值',
      '资产情况（结算币种）',
      '结算币种',
    ]
    const rows = funds.map((code, index) => [code, `基金${index}`, '某银行', 100 + index, 2, 200, '人民币'])
    const book = utils.book_new(utils.aoa_to_sheet([['基金E账户'], head, ...rows]), '持仓')
    const file = write(book, { type: 'buffer', bookType: 'xlsx' }) as Buffer

    await journey.open(`subpages/my/data-import/data-import?portfolio_id=${id}`)
    await page.getByRole('button', { name: '基金E账户' }).click()
    const box = /选择 Excel 文件|持仓文件/
    await choose(journey, box, '持仓.csv', file)
    await page.getByText('仅支持 .xlsx / .xls 格式的 Excel 文件').waitFor()
    await page.getByRole('button', { name: '知道了' }).click()
    // Start waiting first: passing on so large a file may take longer than the toast is visible.
    const isRefused = page.getByText('文件大小不能超过 10MB').waitFor()
    await choose(journey, box, '大.xlsx', Buffer.alloc(10_485_761))
    await isRefused
    await choose(journey, box, '坏.xlsx', Buffer.from('这不是表格'))
    await page.getByText(/文件无法识别/).waitFor()
    const told = page.getByRole('button', { name: '知道了' })
    if (await told.isVisible()) await told.click()

    await choose(journey, box, '持仓.xlsx', file)
    await page.getByRole('button', { name: '确认导入（60 项）' }).click()
    // The backend has imported the holdings, but its response was lost. The app retries, and none is added twice.
    await page.getByText('已导入 60 项').waitFor()
    await page.getByText('导入明细（60 项）').waitFor()
    const held = await holdings(journey, id)
    expect(held.map(({ quantity }) => quantity).sort((one, other) => one - other)).toEqual(
      Array.from({ length: 60 }, (_, index) => 100 + index),
    )
  } finally {
    await journey.end()
  }
})

test('opens an export although its response was lost, and later from its message', async () => {
  const journey = await startJourney({ today: '2026-12-22', badDays: 'once lose /export/data$' })
  const { page } = journey
  const openFile = async () => {
    const download = page.waitForEvent('download')
    await page.getByRole('button', { name: 'Velmora-2026-12-22.xlsx' }).click()
    return read(readFileSync(await (await download).path()))
  }
  try {
    await journey.signIn()
    await journey.open('subpages/my/data-export/data-export')
    await page.getByLabel('接收邮箱').fill('owner@example.com')
    await page.getByRole('button', { name: '发送导出邮件' }).click()
    const { SheetNames, Sheets } = await openFile()
    expect(SheetNames).toEqual(expect.arrayContaining(['当前持仓快照', '现金流水', '负债', '快照数据']))
    expect(utils.sheet_to_json(Sheets['交易流水记录']!).length).toBeGreaterThan(100)

    await journey.open('subpages/notification/list')
    await page.getByText('导出文件已生成').click()
    await page.getByRole('button', { name: '立即查看' }).click()
    expect((await openFile()).SheetNames).toEqual(SheetNames)
  } finally {
    await journey.end()
  }
})

const brokersList = [
  ['证券/代码', '市值/盈亏', '持仓/可用', '成本/现价'],
  ['澜川银行<br>609101', '19,720.00<br>+2,696.00', '2000<br>2000', '8.512<br>9.860'],
  ['澜石大盘300ETF<br>519801', '23,116.80<br>+1,248.80', '5600<br>5600', '3.905<br>4.128'],
  ['无名公司<br>600000', '1,200.00<br>-100.00', '100<br>100', '13.000<br>12.000'],
]

test('an unfinished import from a picture survives a restart, and is imported with all corrections', async () => {
  const journey = await startJourney({ today: '2026-12-22' })
  const { page } = journey
  try {
    await journey.signIn('13900002728')
    await journey.open('pages/home/home')
    const { id } = await ask<{ id: string }>(page, '/portfolios/', { name: '券商' })
    await journey.open(`subpages/my/data-import/vision-import?portfolio_id=${id}`)
    await choose(journey, /选择截图/, '持仓.png', await drawList(journey, brokersList))
    await page.getByRole('img', { name: '已选截图' }).waitFor()
    await page.getByRole('button', { name: '开始识别' }).click()
    await page.getByText(/共 3 项，已选 2 项/).waitFor(pictureReading)

    await page.reload()
    await page.getByRole('button', { name: /继续上次的导入/ }).waitFor()
    await journey.open('subpages/my/data-import/import-history')
    await page.getByRole('button', { name: '继续编辑' }).click()
    // The picture can be compared with the rows.
    await page.getByRole('button', { name: '查看已识别的截图' }).click()
    await page.getByRole('dialog').getByRole('img', { name: '已识别的截图' }).waitFor()
    await page.getByRole('button', { name: '关闭' }).click()
    await page.getByText(/共 3 项，已选 2 项/).waitFor()

    // The last row isn't matched yet. The user chooses a Hong Kong stock, and its value is converted to HKD.
    await page.getByRole('button', { name: /选择资产 ›/ }).click()
    await page.getByRole('searchbox', { name: '输入资产代码' }).fill('港')
    await page
      .getByRole('button', { name: /港股.*HKD/ })
      .first()
      .click()
    await page.getByText(/共 3 项，已选 3 项/).waitFor()
    await page.getByRole('button', { name: '确认导入' }).click()
    await page.getByText('已导入 3 项').waitFor()
    const held = await holdings(journey, id)
    expect(held.map(({ quantity }) => quantity).sort((one, other) => one - other)).toEqual([100, 2000, 5600])
  } finally {
    await journey.end()
  }
})
