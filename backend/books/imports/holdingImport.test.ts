import { utils, write, type BookType } from '@e965/xlsx'
import { expect, test } from 'vitest'
import { openTestAccount } from '../../accounts/testAccount'
import { findInstrument } from '../../market/instruments'
import { newestPrice } from '../../market/prices'
import { readWorkbook } from '../../spreadsheets/readWorkbook'
import { createHolding } from '../assets/creation'
import { bookDueEntries } from '../dueEntries'
import { setAnchor, watchedPrices } from '../market/anchorBook'
import { dailyQuotes } from '../market/dailyQuotes'
import { profitOfDay } from '../profit/periods'
import { priceProgress } from '../profitDay'
import { readEntry } from '../trades/readEntry'
import { recordEntry } from '../trades/recording'
import { parseEAccount } from './eAccount'
import { readHoldingTable } from './holdingTable'
import { beginImport, confirmImport, importRecord } from './importRecords'

type Row = (string | number | Date | null)[]

function file(rows: Row[], bookType: BookType = 'xlsx', merges: string[] = []): Buffer {
  const sheet = utils.aoa_to_sheet(rows, { UTC: true })
  sheet['!merges'] = merges.map(utils.decode_range)
  const book = utils.book_new(utils.aoa_to_sheet([['说明'], ['数据来自各销售机构']]), '说明')
  utils.book_append_sheet(book, sheet, '持仓')
  return write(book, { type: 'buffer', bookType }) as Buffer
}

const openImport = (today?: () => string) => {
  const account = openTestAccount(today)
  return {
    account,
    async parse(content: Buffer, portfolio_id: string | null = 'p') {
      const body = { file_base64: content.toString('base64'), file_name: '持仓.xlsx', portfolio_id }
      return parseEAccount(account, body, await readWorkbook(content))
    },
    confirm: (import_record_id: string, rows: object[]) =>
      confirmImport(account, {
        import_record_id,
        items: rows.map((row) => ({ duplicate_action: 'skip', ...row, portfolio_id: 'p' })),
      }),
  }
}

const head = [
  ...['基金代码', '基金名称', '基金账户', '销售机构名称', '交易账户', '持有份额', '份额日期'],
  ...['基金净值', '净值日期', '资产情况（结算币种）', '结算币种'],
]
const row: Row = ['000834', '稳健', 'F1', '某银行', 'T9', 100, '2026-12-20', 1.5, '2026-12-21', 150, '人民币']
const table = (rows: string[][], open: string, between: string, close: string) =>
  rows.map((cells) => open + cells.join(between) + close).join('\n')

const shapes: [string, () => Buffer][] = [
  ['as the platform writes it', () => file([head, row])],
  [
    'in the old format, with dates and codes as numbers',
    () => {
      const [, ...rest] = row
      const cells = rest.map((cell) => (cell === '2026-12-21' ? new Date('2026-12-21T00:00:00Z') : cell))
      return file([head, [834, ...cells]], 'biff8')
    },
  ],
  [
    'below other lines, in another order, with a total',
    () => file([['投资者：某人'], [], head.toReversed(), row.toReversed(), [], ['合计', 150]]),
  ],
  [
    'with headings in two lines, some of them merged',
    () => {
      const groups = ['基金代码', '基金名称', '账户', null, null, '持有情况', null, null, null, null, '币种']
      const details = [null, null, ...head.slice(2, 10), null]
      const merges = ['A1:A2', 'B1:B2', 'C1:E1', 'F1:J1', 'K1:K2']
      return file([groups, details, row], 'xlsx', merges)
    },
  ],
  [
    'with numbers and dates as people write them',
    () =>
      file([
        head,
        [
          ...['000834.OF', '稳健', 'F1', '某银行', 'T9', '１００.00 份', '2026/12/20', '¥1.5000元'],
          ...['2026年12月21日 15:00', '¥ 150.00', 'CNY'],
        ],
      ]),
  ],
  ['with codes that are kept from being numbers', () => file([head, ["'000834", ...row.slice(1)]])],
  [
    'with days counted by the spreadsheet',
    () => file([head, row.map((cell) => (cell === '2026-12-21' ? 46_377 : cell))]),
  ],
  [
    'as a text with tabs that is called a workbook',
    () => Buffer.from(table([head, row.map(String)], '', '\t', '')),
  ],
  ['in UTF-16', () => Buffer.from(`\ufeff${table([head, row.map(String)], '', '\t', '')}`, 'utf16le')],
  [
    'as a web page that is called a workbook',
    () =>
      Buffer.from(`<table>${table([head, row.map(String)], '<tr><td>', '</td><td>', '</td></tr>')}</table>`),
  ],
]

test.each(shapes)('reads all rows of a file %s', async (_, build) => {
  const { summary, items } = await openImport().parse(build())
  expect(summary).toMatchObject({ total: 1, auto_created: 1, failed: 0 })
  expect(items[0]).toMatchObject({
    code: '000834',
    name: '稳健',
    sales_org: '某银行',
    trade_account: 'T9',
    shares: 100,
    nav: 1.5,
    nav_date: '2026-12-21',
    amount: 150,
    currency: 'CNY',
    match_status: 'auto_created',
  })
})

test('reads a list that continues on further sheets, and skips sheets that repeat it', () => {
  const heads = head.map(String)
  const cells = row.map(String)
  const other = [...['000836', '另一只'], ...cells.slice(2)]
  const lines = readHoldingTable([
    [['说明']],
    [['某银行'], heads, cells],
    [heads, other],
    [
      ['基金代码', '市值'],
      ['000834', '150'],
    ],
  ])
  expect(lines?.map((cell) => cell('code'))).toEqual(['000834', '000836'])
})

test('identifies listed assets by code and name, and reports rows without a code', async () => {
  const { parse } = openImport()
  const rows: Row[] = [
    ['三年定期存款', null, null, null, 120_000, '人民币'],
    ['我的股票', 'LKSP', 2, 360, 720, 'USD'],
    ['澜川银行', '609101', 100, 15, 1500, '人民币'],
    ['桐里家电', 9052, 100, 75, 7500, '人民币'],
    ['潮声互联', '09801', 5, 692, 3460, null],
    ['同号的银行指数', '609101', 100, 1.5, 150, '人民币'],
    ['澜川银行', '609101', 200, 15, 3000, '人民币'],
    ['总市值', null, null, null, 133_330, '人民币'],
  ]
  const { items } = await parse(file([['资产', '代码', '份额', '净值', '市值', '币种'], ...rows]))
  const found = items.map(({ code, currency, system_asset_id: id, fail_reason }) => [
    code,
    currency,
    fail_reason || id?.replace(/^own-.*/, 'own'),
  ])
  expect(found).toEqual([
    ['', 'CNY', '没有读到基金代码'],
    ['LKSP', 'USD', 'us-lksp'],
    ['609101', 'CNY', 'a-609101'],
    ['009052', 'CNY', 'a-009052'],
    ['09801', 'HKD', 'hk-09801'],
    ['609101', 'CNY', 'own'],
    ['609101', 'CNY', 'a-609101'],
  ])
})

test("doesn't read a list of transactions as holdings", async () => {
  const trades = file([
    ['日期', '代码', '类型', '份额'],
    ['2026-03-02', '980101', '买入', 100],
  ])
  await expect(openImport().parse(trades)).rejects.toThrow('文件里没有持仓')
})

test('reads a cell with very many brackets quickly', () => {
  // Backtracking would take many minutes.
  expect(readHoldingTable([[['('.repeat(1_000_000)]]])).toBeUndefined()
})

test('imports a fund on two platforms as two holdings, skips existing ones, and gives reasons for failures', async () => {
  const { account, parse, confirm } = openImport()
  const held = createHolding(account, { portfolio_id: 'p', system_asset_id: 'a-980101-otc', quantity: 10 })
  const content = file([
    ['基金代码', '基金名称', '销售机构', '持有份额', '基金净值', '结算币种'],
    ['980101', '大盘', '某银行', '1,234.56', 2, '人民币'],
    ['980112', '第二只', '某银行', 100, null, '人民币'],
    ['980112', '第二只', '某平台', 200, null, '人民币'],
    ['000001', '不在目录里', '某银行', 5, null, '人民币'],
    ['000002', '没有份额', '某银行', '5万', 1, '人民币'],
    ['', '没有代码', '某银行', 5, 1, '人民币'],
  ])
  const parsed = await parse(content)
  expect(parsed.summary).toMatchObject({ total: 6, matched: 3, failed: 3, duplicates_in_user_assets: 1 })
  expect(parsed.items[0]).toMatchObject({ shares: 1234.56, duplicate_asset_id: held.id })
  expect(parsed.items.slice(3).map(({ fail_reason }) => fail_reason)).toEqual([
    ...['没有读到净值，这只基金无法计价', '没有读到持有份额', '没有读到基金代码'],
  ])
  expect(importRecord(account.list('import_records')[0]!)).toMatchObject({ status: 'abandoned' })
  const { summary } = await parse(content, null)
  expect(summary.duplicates_in_user_assets).toBe(0)

  expect(confirm(parsed.import_record_id, parsed.items.slice(0, 3))).toEqual({
    imported_count: 2,
    skipped_count: 1,
    failed_count: 0,
    results: [2, 3].map((row_index) => ({ row_index, success: true })),
  })
  const names = account.book.holdings().map((holding) => account.book.nameOf(holding))
  expect(names.slice(1)).toEqual(['某银行-第二只', '某平台-第二只'])
  expect(account.get('import_records', parsed.import_record_id)).toMatchObject({
    status: 'completed',
    total_count: 6,
    imported_count: 2,
    skipped_count: 1,
    failed_count: 3,
  })
  expect(() => confirm(parsed.import_record_id, parsed.items)).toThrow('这次导入已经完成')

  const again = await parse(content)
  expect(again.duplicate_hint).toMatchObject({ is_duplicate_file: true })
  confirm(again.import_record_id, [{ ...again.items[0], duplicate_action: 'create' }])
  const held2 = account.book.holdings().map((one) => [one.description, account.book.valuation(one).quantity])
  expect(held2).toEqual([
    ['', 10],
    ['某银行', 100],
    ['某平台', 200],
    ['某银行', 1234.56],
  ])
})

test('keeps the names in the file for two holdings of one fund if the file has no platforms', async () => {
  const { account, parse, confirm } = openImport()
  const rows = ['大盘-养老', '大盘-零用'].map((name) => [name, '980101', 100, 1.7])
  const shares = [1, 2].map((quantity) => ['云雀机器人', 'LKSP', quantity, null])
  const { import_record_id, items } = await parse(
    file([['资产', '代码', '份额', '净值'], ...rows, ...shares]),
  )
  confirm(import_record_id, items)
  // The names of the catalogue stay, as users can choose between the English and the Chinese one.
  expect(account.book.holdings().map(({ alias }) => alias)).toEqual(['大盘-养老', '大盘-零用', '', ''])
})

test('keeps the position profit in a picture that shows no cost', () => {
  const { account, confirm } = openImport(() => '2026-12-22')
  const { id } = beginImport(account, { source: 'vision_screenshot', file_name: '', total_count: 1 })
  const { price } = newestPrice(findInstrument('a-980301-otc')!, '2026-12-22')
  const shares = 482_316.57
  const amount = Math.round(shares * price * 100) / 100
  confirm(id, [{ system_asset_id: 'a-980301-otc', shares, amount, holding_pnl: 8012.35 }])
  const [holding] = account.book.holdings()
  expect(account.book.valuation(holding!).position).toMatchObject({ own: 8012.35 })
})

test("purchases after the file's date increase its quantity, also if they are older than the import", async () => {
  const { account, parse, confirm } = openImport()
  const known = ['980101', '大盘', ...row.slice(2, 6), '2026-12-18', 2, ...row.slice(8)]
  const { import_record_id, items } = await parse(file([head, known]))
  confirm(import_record_id, items)
  const [holding] = account.book.holdings()
  for (const [date, quantity] of Object.entries({ '2026-12-17': 100, '2026-12-21': 50 })) {
    const bought = { type: 'buy', date, quantity, original_price: 2, original_amount: quantity * 2 }
    recordEntry(account, readEntry(account, { asset_id: holding!.id, ...bought }), {})
  }
  expect(account.book.valuation(holding!)).toMatchObject({ quantity: 150, cost: { own: 300 } })
})

test("values a fund that isn't in the catalogue as in the file, and later by its transactions", async () => {
  let today = '2026-12-22'
  const { account, parse, confirm } = openImport(() => today)
  const parsed = await parse(file([head, row]))
  confirm(parsed.import_record_id, parsed.items)
  const [holding] = account.book.holdings()
  const valuationOfHolding = () => {
    const { quote, value, position } = account.book.valuation(holding!)
    return [quote?.date, quote?.price, value.own, position?.own]
  }
  expect(valuationOfHolding()).toEqual(['2026-12-21', 1.5, 150, undefined])

  today = '2027-01-15'
  expect(valuationOfHolding()).toEqual(['2026-12-21', 1.5, 150, undefined])
  // The fund has no market price, so nothing waits for one.
  expect(priceProgress(account.book, [holding!], today)).toMatchObject({ priced: 0, updated: 0 })
  const bought = { type: 'buy', date: '2027-01-13', quantity: 50, original_price: 1.6, price: 1.6 }
  const money = { original_amount: 80, amount: 80 }
  recordEntry(account, readEntry(account, { asset_id: holding!.id, ...bought, ...money }), {})
  expect(valuationOfHolding().slice(0, 3)).toEqual(['2027-01-13', 1.6, 240])

  // A newer file contains the fund's new value, which triggers the target price.
  setAnchor(account, holding!, 'sell', { anchor_price: 1.65 })
  today = '2027-01-18'
  bookDueEntries(account)
  const newer = row.map((cell) => (cell === '2026-12-21' ? '2027-01-14' : cell === 1.5 ? 1.7 : cell))
  const { items } = await parse(file([head, newer]))
  expect(items[0]).toMatchObject({ match_status: 'matched', duplicate_asset_id: holding!.id })
  expect(valuationOfHolding().slice(0, 3)).toEqual(['2027-01-14', 1.7, 255])
  bookDueEntries(account)
  const reached = { triggered_at: '2027-01-14', current_price: 1.7, price_date: '2027-01-14' }
  expect(watchedPrices(account)).toMatchObject([reached])
  expect(account.list('notifications')).toMatchObject([{ title: '价格涨到卖出锚点' }])
  expect(dailyQuotes(account, false).holdings).toMatchObject([
    { last_nav_price: 1.7, data_date: '2027-01-14', price: null },
  ])
  // The holding and the calendar show the same profit for the day: 150 units rose by 0.1.
  expect([account.book.valuation(holding!).daily?.own, profitOfDay(account, '2027-01-14').pnl]).toEqual([
    15, 15,
  ])
  expect(account.book.profitDay).toBe('2027-01-14')
  // Other users don't see the imported fund.
  expect(openTestAccount().book.instrument(holding!.system_asset_id!)).toBeUndefined()
})
