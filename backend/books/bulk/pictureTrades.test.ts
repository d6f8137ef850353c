import { expect, test } from 'vitest'
import { openTestAccount } from '../../accounts/testAccount'
import type { PlacedText } from '../../pictures/placedText'
import { createHolding } from '../assets/creation'
import { readTradePictures } from './pictureTrades'

/** Builds the texts of a picture: "|" separates columns, and an empty line separates rows. */
const picture = (...lines: string[]): PlacedText[] =>
  lines.flatMap((line, row) =>
    line.split('|').flatMap((text, column) => {
      const box = {
        x: 30 + column * 180,
        y: 50 + row * 40,
        width: Math.max(80, text.length * 12),
        height: 28,
      }
      return text.trim() ? [{ text: text.trim(), box }] : []
    }),
  )
function read(asset: string, ...pictures: PlacedText[][]) {
  const account = openTestAccount('2026-12-22')
  const kind = { portfolio_id: 'p', system_asset_id: asset, is_hk_connect: true }
  const { id } = createHolding(account, { ...kind, quantity: 10 })
  return readTradePictures(account, { asset_id: id }, pictures)
}

const heads = '名称/时间|方向|成交价/数量|成交额'

test('reads the history of a stock: each of its transactions once, without cancelled orders', () => {
  const bought = ['澜川银行|买入|9.860|19,720.00', '2026-12-08 10:12||2000', '']
  const sold = ['澜川银行|卖出|10.050|5,025.00', '2026-12-10 14:01||500', '']
  const others = [
    '栖梧酒业|买入|186.200|18,620.00',
    '2026-12-11 09:40||100',
    '',
    '澜川银行|买入已撤|9.500|0.00',
    '2026-12-12 09:40||300',
  ]
  const { items, ignored_assets } = read(
    'a-609101',
    picture(heads, ...bought, ...sold),
    picture(heads, ...sold, ...others),
  )
  expect(items).toMatchObject([
    {
      trade_date: '2026-12-08',
      trade_time: '10:12',
      direction: 'buy',
      price: 9.86,
      quantity: 2000,
      amount: 19_720,
      state: 'ready',
    },
    {
      trade_date: '2026-12-10',
      direction: 'sell',
      price: 10.05,
      quantity: 500,
      amount: 5025,
      state: 'ready',
    },
  ])
  expect(ignored_assets).toEqual([
    { name: '栖梧酒业', count: 1 },
    { name: '撤单或失败的委托', count: 1 },
  ])
})

test('leaves out trades of other US shares, which are listed by ticker', () => {
  const lines = [
    'LKSP|买入|357.50|3,575.00',
    '2026-12-18||10',
    '',
    'HLWT|买入|300.00|1,500.00',
    '2026-12-14||5',
  ]
  const { items, ignored_assets } = read('us-lksp', picture(heads, ...lines))
  expect(items).toMatchObject([{ trade_date: '2026-12-18', quantity: 10 }])
  expect(ignored_assets).toMatchObject([{ count: 1 }])
})

test('if two pictures overlap, keeps equal fills of one order and completes rows that are cut off', () => {
  const part = (time: string) => ['澜川银行|买入|9.860|986.00', `2026-12-08 ${time}||100`, '']
  const sold = ['澜川银行|卖出|10.050|5,025.00', '2026-12-07 14:01:30||500']
  const { items } = read(
    'a-609101',
    picture(heads, ...part('10:12:01'), ...part('10:12:05'), sold[0]!),
    picture(heads, ...part('10:12:05'), ...part('10:12:09'), ...sold),
  )
  const bought = { trade_date: '2026-12-08', direction: 'buy', price: 9.86, quantity: 100 }
  // Times from different pictures don't prove a duplicate, so the app asks about the last one.
  expect(items.map((item) => [item.is_separate, item.duplicate_level])).toEqual([
    [undefined, undefined],
    [true, undefined],
    [undefined, undefined],
    [undefined, 'same'],
  ])
  expect(items).toMatchObject([
    bought,
    bought,
    { trade_date: '2026-12-07', direction: 'sell', price: 10.05, quantity: 500, amount: 5025 },
    bought,
  ])
})

test('identifies figures by their labels, or by price times quantity', () => {
  const lines = [
    ...['澜川银行', '卖出|20261211', '成交价 10.050元|成交量500股', '佣金 5.00元|印花税2.51元', ''],
    ...['买入|20261208', '9.860 × 2000|19,720.00', ''],
    ...['买入|20261207', '成交价 9.800元|成交量100股', '成交额 1,980.00元'],
  ]
  expect(read('a-609101', picture(...lines)).items).toMatchObject([
    { trade_date: '2026-12-11', price: 10.05, quantity: 500, amount: null, fee: 7.51, state: 'ready' },
    { trade_date: '2026-12-08', price: 9.86, quantity: 2000, amount: 19_720, fee: null, state: 'ready' },
    { trade_date: '2026-12-07', state: 'invalid' },
  ])
})

test('reads figures between interest and transfers, and the filled part of orders', () => {
  const moves = [
    ...['Dividend BRSK|+$54.36', 'Oct 15, 2026', '', 'Interest Cash|+$1.08', 'Sep 30, 2026', ''],
    ...['Dividend BRSK|+$53.10', 'Jul 15, 2026', '', 'Deposit Bank transfer|+$2,000.00', 'Jul 2, 2026'],
  ]
  const { items } = read('us-brsk', picture(...moves))
  expect(items.map(({ trade_date, amount }) => [trade_date, amount])).toEqual([
    ['2026-10-15', 54.36],
    ['2026-07-15', 53.1],
  ])

  const orders = [
    '名称/时间|委托价/均价|委托/成交|状态',
    ...['澜川银行|9.870|2000|买入', '2026-12-08 10:12|9.860|1500|部成'],
  ]
  expect(read('a-609101', picture(...orders)).items).toMatchObject([
    { trade_date: '2026-12-08', direction: 'buy', price: 9.86, quantity: 1500, state: 'ready' },
  ])
})

test('keeps the figures of a row without a readable direction, for the user to complete', () => {
  const lines = [
    ...[
      '日期|操作|成交价|数量',
      '20261211|买入|9.860|2000',
      '20261210||10.050|500',
      '20261209|卖出|9.900|300',
    ],
  ]
  expect(read('a-609101', picture(...lines)).items).toMatchObject([
    { trade_date: '2026-12-11', direction: 'buy', quantity: 2000 },
    { trade_date: '2026-12-10', direction: '', quantity: 500, state: 'need_manual' },
    { trade_date: '2026-12-09', direction: 'sell', quantity: 300 },
  ])
})

test('takes no price and quantity that touch for a fraction of a share', () => {
  const lines = ['日期|操作|数量|成交价', '20261211|买入|9.8602000', '20261210|卖出|500|10.052300']
  expect(read('a-609101', picture(...lines)).items).toMatchObject([
    { trade_date: '2026-12-11', price: null, quantity: null, state: 'need_manual' },
    { trade_date: '2026-12-10', price: 10.0523, quantity: 500, state: 'ready' },
  ])
  const gold = ['日期|操作|数量|成交价', '20261211|买入|35.2500|960.50']
  expect(read('a-au9999', picture(...gold)).items).toMatchObject([{ quantity: 35.25, state: 'ready' }])
})

test('reads a date without a space before the time only if it is unambiguous', () => {
  const trade = (moment: string, units: number) => [
    `澜川银行|买入|9.860|${units * 9.86}`,
    `${moment}||${units}`,
    '',
  ]
  const touching = ['2026-12-219:31', '2026-12-179:31', '2026-12-0810:12']
  const { items } = read(
    'a-609101',
    picture(heads, ...touching.flatMap((moment, index) => trade(moment, 100 + index))),
  )
  expect(items.map(({ trade_date, trade_time }) => [trade_date, trade_time])).toEqual([
    ['', undefined],
    ['2026-12-17', '09:31'],
    ['2026-12-08', '10:12'],
  ])
})

test.each([
  [
    'the direction of the first row was not read: the next one keeps its own figures',
    [heads, '栖梧酒业||186.200|18,620.00', '2026-12-11 09:40||100', ''],
    ['澜川银行|卖出|10.050|5,025.00', '2026-12-10 14:01||500'],
    [{ trade_date: '2026-12-10', direction: 'sell', price: 10.05, quantity: 500 }],
  ],
  [
    'where the others were done, one that says nothing of it may have been withdrawn',
    ['买入 澜川银行|1,000.00元', '2026-12-08|已成', '', '买入 澜川银行|3,000.00元', '2026-12-07', ''],
    ['买入 澜川银行|2,000.00元', '2026-12-04|已成'],
    [{ state: 'ready' }, { amount: 3000, state: 'need_manual' }, { state: 'ready' }],
  ],
  [
    'days have the year of the heading above them',
    ['澜川银行', '2026年1月', '买入|01-05|-1,000.00', ''],
    ['2025年12月', '卖出|12-08|+1,200.00'],
    [
      { trade_date: '2026-01-05', amount: 1000 },
      { trade_date: '2025-12-08', amount: 1200 },
    ],
  ],
  [
    'one sign is the direction',
    ['卖|澜川银行|2026-12-11 10:21', '成交均价|成交数量|成交金额', '10.050|500|5,025.00', ''],
    ['买|澜川银行|2026-12-08 10:21', '成交均价|成交数量|成交金额', '9.860|2,000|19,720.00'],
    [
      { trade_date: '2026-12-11', direction: 'sell', quantity: 500 },
      { trade_date: '2026-12-08', direction: 'buy', quantity: 2000 },
    ],
  ],
  [
    'the status names the type again, below or beside it',
    ['买入|澜川银行|1,000.00元', '2026-12-08||买入成功', ''],
    ['定投|澜川银行|500.00元|2026-12-04|买入成功', '', '分红||35.20元', '澜川银行', '2026-11-04||现金分红'],
    [
      { trade_date: '2026-12-08', direction: 'buy', amount: 1000 },
      { trade_date: '2026-12-04', direction: 'buy', amount: 500 },
      { trade_date: '2026-11-04', direction: 'dividend', amount: 35.2, state: 'ready' },
    ],
  ],
  [
    'the status is the only type, below tabs that name types, too',
    ['买入记录|卖出记录', '澜川银行||1,000.00元', '2026-12-08||买入成功', ''],
    ['澜川银行||2,000.00元', '2026-12-04||买入成功'],
    [
      { trade_date: '2026-12-08', direction: 'buy', amount: 1000 },
      { trade_date: '2026-12-04', direction: 'buy', amount: 2000 },
    ],
  ],
])('reads other layouts: %s', (_, first, second, items) => {
  expect(read('a-609101', picture(...first, ...second)).items).toMatchObject(items)
})

test('a reinvested dividend below another dividend is a trade of its own', () => {
  const trades = ['2026-12-08|红利入账|澜川银行|35.20', '2026-11-04|红利再投|澜川银行|36.20']
  const texts = picture('日期|业务|名称|发生金额', ...trades)
  // Words of one column are rarely recognised at exactly the same position.
  const shifted = texts.map(({ text, box }) => ({ text, box: { ...box, x: box.x + (box.y > 100 ? 1 : 0) } }))
  expect(read('a-609101', shifted).items).toMatchObject([
    { trade_date: '2026-12-08', sub_type: 'cash', amount: 35.2 },
    { trade_date: '2026-11-04', sub_type: 'reinvest', amount: 36.2 },
  ])
})

test('reads names after the direction and dates above the transactions, and asks about one of two equal ones', () => {
  const { items, ignored_assets } = read(
    'a-980101-otc',
    picture(
      ...['12月21日', '', '定投|澜石大盘300指数联接A|500.00', '', '定投 | 澜石纯债债券A||1,000.00', ''],
      ...['12月07日', '', '买入 | 澜石大盘300指数联接A||500.00', '', '买入 | 澜石大盘300指数联接A||500.00'],
      ...['', '12月30日', '', '买入 | 澜石大盘300指数联接A||700.00'],
    ),
  )
  expect(items).toMatchObject([
    { trade_date: '2026-12-21', amount: 500 },
    { trade_date: '2026-12-07', amount: 500 },
    { trade_date: '2026-12-07', amount: 500, duplicate_level: 'same' },
    { trade_date: '2025-12-30', amount: 700 },
  ])
  expect(items[1]).not.toHaveProperty('duplicate_level')
  expect(ignored_assets).toEqual([{ name: '澜石纯债债券A', count: 1 }])
})

test('fund orders only have an amount, and those without a share class need a review', () => {
  const { items } = read(
    'a-980101-otc',
    picture(
      '交易记录',
      '澜石大盘300指数联接|买入|5,000.00元',
      '12-0810:21|确认成功',
      '',
      '澜石大盘300指数联接|卖出|1,200.50份',
      '2025-12-30 10:21|确认中',
    ),
  )
  expect(items).toMatchObject([
    {
      trade_date: '2026-12-08',
      direction: 'buy',
      amount: 5000,
      state: 'ready',
      asset_match_warning: expect.any(String),
    },
    { trade_date: '2025-12-30', direction: 'sell', quantity: 1200.5, amount: null, state: 'need_manual' },
  ])
  expect(() => read('a-609101', picture('我的', '设置'))).toThrow('没有找到交易记录')
  const held = ['澜川银行', '持有份额|成本价|分红方式', '2,000|9.000|现金分红', '最新净值(12-21)|15.180']
  expect(() => read('a-609101', picture(...held))).toThrow('没有找到交易记录')
})

test('converts an amount that Hong Kong Connect settled in CNY to match its price in HKD', () => {
  const bought = (amount: string) =>
    picture(heads, `潮声互联|买入|690.000|${amount}`, '2026-12-08 10:12||100')
  const stateOf = (amount: string) => read('hk-09801', bought(amount)).items.map(({ state }) => state)
  expect([stateOf('62,150.00'), stateOf('6,215.00')]).toEqual([['ready'], ['invalid']])
})
