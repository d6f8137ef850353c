import { expect, test } from 'vitest'
import { openTestAccount } from '../../accounts/testAccount'
import { createHolding } from '../assets/creation'
import { holdingDividends } from '../dividends/holdingDividends'
import { bookDueEntries } from '../dueEntries'
import { addPlan } from '../plans/plans'
import { readEntry } from '../trades/readEntry'
import { recordEntry } from '../trades/recording'
import { recordBatch } from './simpleEntries'
import { readStatement } from './statement'

const account = openTestAccount()
const fund = createHolding(account, { portfolio_id: 'p', system_asset_id: 'a-980101-otc', quantity: 10 })
const assets = [{ asset_id: fund.id }]
const head = [
  '基金代码',
  '基金名称',
  '交易日期',
  '方向',
  '分红方式',
  '金额',
  '净值',
  '份额',
  '手续费',
  '备注',
]

test.each([
  ['csv', ','],
  ['tsv', '\t'],
  ['markdown', '|'],
])('reads a complete table as %s, regardless of the text around it', (format, separator) => {
  const line = (cells: string[]) => (separator === '|' ? `| ${cells.join(' | ')} |` : cells.join(separator))
  const amount = separator === ',' ? '"1,000.50"' : '1,000.50'
  const text = [
    '好的，整理如下：',
    '```csv',
    line(head),
    ...(separator === '|' ? ['|---|---|---|---|---|---|---|---|---|---|'] : []),
    line(['980101', '大盘', '2026年3月2日 15:00', '申购', '', amount, '2', '500份', '0.5', '定投']),
    line(['980101', '大盘', '2026-03-03', '红利再投', '红利再投', '0', '1.0000', '0.12', '', '']),
    line(['980101', '大盘', '2026-13-03', '卖出', '', '5万', '', '', '', '']),
    line(['000001', '别的', '2026-03-02', '买入', '', '10', '', '', '', '']),
    '```',
    '#汇总 总行数=5 买入合计=1010.50 卖出合计=0.00',
  ].join('\n')
  const result = readStatement(account, { text, assets })
  expect(result).toMatchObject({
    success: true,
    format_detected: format,
    unmatched_codes: [{ code: '000001', count: 1 }],
    summary_check: { declared: true, consistent: false, mismatch: ['总行数应为 5，实际 4'] },
  })
  expect(result.rows).toMatchObject([
    {
      trade_date: '2026-03-02',
      direction: 'buy',
      amount: 1000.5,
      quantity: 500,
      state: 'ready',
      remark: '定投',
    },
    { sub_type: 'reinvest', is_probably_money_fund_income: true },
    { trade_date: '', state: 'invalid', amount: null },
  ])
})

test('assigns cells to their columns despite quotes and spaces', () => {
  const rowsOf = (heads: string[], ...lines: string[]) =>
    readStatement(account, { text: [heads.join(','), ...lines].join('\n'), assets }).rows
  const cells = ['980101', '大盘', '2026-03-02', '买入', '', '1,000.50', '2', '500.25', '0', '']
  const read = { trade_date: '2026-03-02', amount: 1000.5, price: 2, quantity: 500.25, state: 'ready' }
  const quoted = cells.map((cell) => ` "${cell}" `)
  expect(rowsOf(head, quoted.join(','), cells.join(','))).toMatchObject([
    read,
    // It is unclear where the amount ends.
    { amount: null, price: null, quantity: null, state: 'invalid' },
  ])
  expect(rowsOf(['备注', ...head.slice(0, -1)], ['', ...quoted.slice(0, -1)].join(','))).toMatchObject([read])
})

test('finds an asset by its code in lower case', () => {
  const { id } = createHolding(account, { portfolio_id: 'p', system_asset_id: 'a-au9999', quantity: 10 })
  const text = [head.join(), 'Au9999,黄金,2026-03-02,买入,,9350,935,10,0,'].join('\n')
  expect(readStatement(account, { text, assets: [{ asset_id: id }] }).rows).toMatchObject([{ asset_id: id }])
})

test.each([
  ['红利再投', 'reinvest'],
  ['', 'cash'],
  ['现金', 'cash'],
])('the column 分红方式 with "%s" decides what 分红 means: %s', (kind, sub_type) => {
  const text = [head.join(), `980101,大盘,2026-03-02,分红,${kind},12,1.2,10,,`].join('\n')
  expect(readStatement(account, { text, assets }).rows).toMatchObject([{ direction: 'dividend', sub_type }])
})

test('reads several tables with the headings of an AI chat', () => {
  const heads = head.map((name) => (name === '金额' ? '**金额（元）**' : `**${name}**`))
  const tables = ['980101.OF', "'980101"].map((code, index) =>
    [
      `| ${heads.join(' | ')} |`,
      `| ${code} | 大盘 | 2026-03-0${index + 2} | 买入 | | 1000 | 2 | 500 | 0 | |`,
      '#汇总 总行数=1 买入合计=1000.00 卖出合计=0.00',
    ].join('\n'),
  )
  const text = `基金代码已保留，方向已归类：\n${tables.join('\n\n第二只：\n')}\n以上,请核对`
  const read = { amount: 1000, state: 'ready' }
  expect(readStatement(account, { text, assets })).toMatchObject({
    rows: [
      { ...read, trade_date: '2026-03-02' },
      { ...read, trade_date: '2026-03-03' },
    ],
    stats: { ignored_non_trade: 0 },
    unmatched_codes: [],
    summary_check: { declared: true, consistent: true },
  })
})

test('recognises a recorded dividend by its payment date, also if the amount is after tax', () => {
  const shares = createHolding(account, {
    portfolio_id: 'p',
    system_asset_id: 'a-609118',
    add_mode: 'transaction',
    first_tx_date: '2026-06-01',
    first_tx_price: 300,
    first_tx_quantity: 1000,
  })
  const asset_id = shares.id
  const { exDate, payDate, due } = holdingDividends(account, shares)[0]!
  const paid = { asset_id, type: 'dividend', sub_type: 'cash', date: exDate, original_amount: due.own }
  const recorded = recordEntry(account, readEntry(account, paid), {})
  const row = (amount: number) => `609118,栖梧酒业,${payDate},分红,,${amount},,,,`
  const known = (...amounts: number[]) => {
    const text = [head.join(), ...amounts.map(row)].join('\n')
    const { rows } = readStatement(account, { text, assets: [{ asset_id }] })
    return rows.map((read) => read.duplicate_hint_date)
  }
  const special = due.own * 0.1
  expect(known(due.own * 0.9, special)).toEqual([exDate, undefined])
  account.book.saveEntry({ ...recorded, is_automatic: true })
  expect(known(special, due.own * 0.9)).toEqual([undefined, exDate])
})

const bought = { type: 'buy', date: '2026-12-15', quantity: 500, original_price: 2, original_amount: 1000 }
recordEntry(account, readEntry(account, { ...bought, asset_id: fund.id }), {})

test.each([
  ['its order came in the evening before', '2026-12-14', '1000,2,500', '2026-12-15'],
  ['the platform took a fee that the books don’t know', '2026-12-15', '1000,2,499.25', '2026-12-15'],
  ['nobody says its price, and the fee is left out', '2026-12-15', '998.5,,500', '2026-12-15'],
  ['the user has recorded a rounded price', '2026-12-15', '990,1.98,500', '2026-12-15'],
  ['only its amount and hour are told', '2026-12-14 20:21', '1000,,', '2026-12-15'],
  ['it is another one of that evening', '2026-12-14', '1000,2,499.25', undefined],
  ['it is another one of that day', '2026-12-15', '998.5,2,499.25', undefined],
])('recognises a duplicate purchase only if the figures match: %s', (_, date, figures, known) => {
  const text = [head.join(), `980101,大盘,${date},买入,,${figures},0,`].join('\n')
  const [read] = readStatement(account, { text, assets }).rows
  expect(read!.duplicate_hint_date).toBe(known)
  expect(read!.duplicate_hint?.price).toBe(known && bought.original_price)
})

test.each([
  { order: '2026-12-10 14:59', price: '', date: '2026-12-10' },
  { order: '2026-12-10 20:21', price: '', date: '2026-12-11' },
  { order: '2026-12-11 20:21', price: '', date: '2026-12-14' },
  { order: '2026-12-12 10:00', price: '', date: '2026-12-14' },
  { order: '2026-12-22 20:21', price: '', date: '2026-12-23' },
  { order: '2026-12-10 20:21', price: '1.69', date: '2026-12-10' },
])('imports a fund order of $order with the price "$price" to $date', ({ order, price, date }) => {
  const text = [head.join(), `980101,大盘,${order},买入,,300,${price},,0,`].join('\n')
  expect(readStatement(account, { text, assets }).rows[0]!.trade_date).toBe(date)
})

test('imports each of several equal fund orders once, also if two got the same price', () => {
  const orders = ['2026-10-15 20:21', '2026-10-16 10:02', '2026-10-16 20:21', '2026-10-19 20:21']
  const lines = orders.map((order) => `980101,大盘,${order},买入,,300,,,0,`)
  const read = (count: number) =>
    readStatement(account, { text: [head.join(), ...lines.slice(0, count)].join('\n'), assets }).rows
  const items = read(3).map(({ direction, trade_date: tx_date, is_separate: allow_duplicate }) => {
    return { direction, tx_date, price: 2, quantity: 150, allow_duplicate }
  })
  expect(recordBatch(account, { asset_id: fund.id, items }).created).toBe(3)
  const days = ['2026-10-16', '2026-10-16', '2026-10-19', undefined]
  expect(read(4).map(({ duplicate_hint_date }) => duplicate_hint_date)).toEqual(days)
})

test('recognises a sale that paid for another purchase', () => {
  const kind = { portfolio_id: 'p', system_asset_id: 'a-980501-otc', quantity: 5000 }
  const { id: asset_id } = createHolding(account, kind)
  const purchase = readEntry(account, { ...bought, asset_id: fund.id, date: '2026-10-12' })
  recordEntry(account, purchase, { linked_asset_id: asset_id })
  const text = [head.join(), '980501,零钱罐,2026-10-12,卖出,,1000,1,1000,0,'].join('\n')
  const [read] = readStatement(account, { text, assets: [{ asset_id }] }).rows
  expect(read!.duplicate_hint_date).toBe(purchase.date)
})

test("recognises a plan's purchase that waits for its price, and the sale that pays for it", () => {
  const kind = { portfolio_id: 'p', system_asset_id: 'a-980501-otc', quantity: 5000 }
  const { id: payer } = createHolding(account, kind)
  const schedule = { type: 'buy', amount: 300, frequency: 'daily', start_date: account.today }
  addPlan(account, fund.id, { ...schedule, linked_asset_id: payer })
  bookDueEntries(account)
  const sale = `980501,零钱罐,${account.today},卖出,,300,1,300,0,`
  const text = [head.join(), sale, sale, `980101,大盘,${account.today} 14:02,买入,,300,2,150,0,`].join('\n')
  const { rows } = readStatement(account, { text, assets: [{ asset_id: payer }, ...assets] })
  expect(rows.map((row) => row.duplicate_hint_date)).toEqual([account.today, undefined, account.today])
})

test.each([
  ['the price stood still', ['2026-12-16,买入,,1000,2,500', '2026-12-15,买入,,1000,2,500']],
  ['nobody says the prices of a day', ['2026-12-15,买入,,1005,,500', '2026-12-15,买入,,1000,,500']],
])("doesn't mistake a new transaction above an equal, known one for the duplicate: %s", (_, trades) => {
  const text = [head.join(), ...trades.map((trade) => `980101,大盘,${trade},0,`)].join('\n')
  const { rows } = readStatement(account, { text, assets })
  expect(rows.map(({ duplicate_hint_date }) => duplicate_hint_date)).toEqual([undefined, '2026-12-15'])
})

test.each([
  [[600], [200, 400], '2026-11-02', true],
  [[200, 400], [600], '2026-11-03', true],
  [[200], [200, 400], '2026-11-04', false],
])('adds up the parts of an order: %j are recorded, %j are listed', (recorded, listed, date, known) => {
  for (const quantity of recorded) {
    const part = { ...bought, asset_id: fund.id, date, quantity, original_amount: quantity * 2 }
    recordEntry(account, readEntry(account, part), {})
  }
  const rows = listed.map((quantity) => `980101,大盘,${date},买入,,${quantity * 2.01},2.01,${quantity},0,`)
  const read = readStatement(account, { text: [head.join(), ...rows].join('\n'), assets })
  expect(read.rows.every(({ duplicate_level }) => duplicate_level)).toBe(known)
})

test('reports a text without a table', () => {
  expect(readStatement(account, { text: '未找到这些基金的记录', assets })).toMatchObject({
    success: false,
    rows: [],
  })
})
