import { expect, test } from 'vitest'
import { openTestAccount } from '../../accounts/testAccount'
import type { PlacedText } from '../../pictures/placedText'
import { readHoldingPictures } from './pictureHoldings'

/** Builds the texts of a picture with four columns. */
const picture = (...lines: string[]): PlacedText[] =>
  lines.flatMap((line, row) =>
    line.split('|').flatMap((text, column) => {
      const box = {
        x: 30 + column * 180,
        y: 50 + row * 50,
        width: Math.max(80, text.length * 12),
        height: 28,
      }
      return text.trim() ? [{ text: text.trim(), box }] : []
    }),
  )
const read = (...pictures: PlacedText[][]) => readHoldingPictures(openTestAccount(), {}, pictures, 0).items
const heads = '证券/代码|市值/盈亏|持仓/可用|成本/现价'

test('reads a long list on two pictures once, with figures identified by position and checked against each other', () => {
  const first = picture(
    ...[heads, '澜川银行|19,720.00|2000|8.512', '609101|+2,696.00|2000|9.860', ''],
    ...['栖梧酒业|18,620.00|100|201.350'],
  )
  const second = picture(
    ...['栖梧酒业|18,620.00|100|201.350', '609118|-1,515.00|100|186.200', ''],
    // One of the figures was misread, and it is unclear which.
    ...['沐光转债|3,643.80|80|118.200', '119801|+97.80|80|121.460', ''],
    ...['不知名基金|1.2万|100|110.000', '123123|+1,000.00|100|120.000'],
  )
  expect(read(first, second)).toMatchObject([
    {
      system_asset_id: 'a-609101',
      quantity: 2000,
      market_value: 19_720,
      cost_price: 8.512,
      holding_pnl: 2696,
      row_state: 'ready',
      confidence: 'high',
    },
    { system_asset_id: 'a-609118', quantity: 100, holding_pnl: -1515, confidence: 'high' },
    { system_asset_id: 'a-119801', quantity: null, market_value: 3643.8, row_state: 'need_quantity' },
    { name: '不知名基金', quantity: 100, market_value: 12_000, row_state: 'need_asset' },
  ])
})

test('identifies funds by name, calculates their quantity from the value, and asks for the share class', () => {
  const items = read(
    picture(
      ...[
        '我的基金',
        '知微均衡成长混合',
        '金额|昨日收益|持有收益|持有收益率',
        '7,408.57|-12.36|-657.22|-8.15%',
        '',
      ],
      ...['澜石大盘300指数联接', '金额|昨日收益|持有收益|持有收益率', '1,000.00|0.00|+20.00|+2.04%'],
    ),
  )
  expect(items).toMatchObject([
    {
      system_asset_id: 'a-980201-otc',
      market_value: 7408.57,
      holding_pnl: -657.22,
      quantity_derived: true,
      confidence: 'medium',
    },
    { reason: 'name_ambiguous', row_state: 'need_asset', market_value: 1000, holding_pnl: 20 },
  ])
  expect(items[0]!.quantity).toBeCloseTo(7408.57 / Number(items[0]!.derived_nav), 2)
})

const bank = { system_asset_id: 'a-609101', quantity: 2000, market_value: 20_520 }

test.each([
  [
    'labels in traditional characters, some of which are lost',
    ['名/代號|市值/數量|現價/成本|持倉盈', '澜川银行|20,520.00|10.260|+2,520.00', '609101|2000|9.000|+14%'],
    [{ ...bank, cost_price: 9, holding_pnl: 2520 }],
  ],
  [
    'labels in English, two of them read as one, and tickers alone',
    ['Ticker|Qty|Avg price Market value', 'OAKV|10|200.00|2,500.00', '', 'FVBD|5|90.00|480.00'],
    [
      { system_asset_id: 'us-oakv', quantity: 10, cost_price: 200, market_value: 2500 },
      { system_asset_id: 'us-fvbd', quantity: 5, cost_price: 90, market_value: 480 },
    ],
  ],
  [
    'a label and its figure in one text, another below its figure, and units read as one with the code',
    ['澜川银行|20,520.00', '6091012000|市值', '持仓收益+2,520.00(+14.00%)'],
    [{ ...bank, quantity: null, holding_pnl: 2520 }],
  ],
  [
    'labels nearer to the figures above them than to those below',
    ['澜川银行', '20,520.00|+2,520.00', '市值|持仓盈亏', '', '2,000|9.000', '持仓数量|成本价'],
    [{ ...bank, cost_price: 9, holding_pnl: 2520 }],
  ],
  [
    'what the whole position cost is no price, and two figures read as one are none',
    [
      '澜川银行|609101',
      '持仓数量|持仓市值|持仓成本',
      '2,000|20,520.00|18,000.00',
      '',
      '栖梧酒业|609118',
      '100140,000.00',
    ],
    [
      { ...bank, cost_price: null },
      { system_asset_id: 'a-609118', quantity: null, market_value: null, row_state: 'need_quantity' },
    ],
  ],
  [
    'a worth beside the name without a word, unless it may be the price of one',
    ['知微均衡成长混合|7,408.57', '持有收益-657.22', '', '澜川银行|15.20', '持有收益+20.00'],
    [
      { system_asset_id: 'a-980201-otc', market_value: 7408.57, holding_pnl: -657.22 },
      { system_asset_id: 'a-609101', market_value: null, holding_pnl: 20 },
    ],
  ],
  [
    'the kind of a fund is no name',
    ['基金名称|金额|持有收益', '知微均衡成长混合', '混合型|7,408.57|-657.22'],
    [{ system_asset_id: 'a-980201-otc', market_value: 7408.57, holding_pnl: -657.22 }],
  ],
  [
    'the day beside a label is no figure',
    ['知微均衡成长混合', '金额|昨日收益12-22|累计收益 12-22', '7,408.57|-12.36|+1,200.10'],
    [{ system_asset_id: 'a-980201-otc', market_value: 7408.57, cumulative_pnl: 1200.1 }],
  ],
  [
    'gold by the gram',
    ['黄金9999', '持有克重', '35.2000|克', '', '参考市值(元)|持有成本(元/克)', '25,247.20|512.30'],
    [{ system_asset_id: 'a-au9999', quantity: 35.2, market_value: 25_247.2, cost_price: 512.3 }],
  ],
  [
    'a cost that its own row speaks against stays out, and so do units that nothing else proves',
    ['名称|市值|持仓|成本|盈亏', '澜川银行|20,520.00|2000|9.000|+9,520.00'],
    [{ ...bank, quantity: null, cost_price: null, holding_pnl: null, row_state: 'need_quantity' }],
  ],
])('reads other layouts: %s', (_, lines, items) => expect(read(picture(...lines))).toMatchObject(items))

test('reads the value and profit of Hong Kong shares in CNY, as Hong Kong Connect brokers show them', () => {
  const share = { system_asset_id: 'hk-09812', currency: 'HKD', quantity: 500 }
  expect(read(picture(heads, '港湾公用|20,070.41|500|40.000', '09812|+1,960.41|500|44.330'))).toMatchObject([
    { ...share, market_value: 22_165, holding_pnl: 2165, cost_price: 40, confidence: 'high' },
  ])
  // Without the price, the currency is uncertain, and the cost must not be calculated from this profit.
  expect(read(picture('名称|市值|持仓|盈亏', '港湾公用|20,070.41|500|+1,960.41'))).toMatchObject([
    { ...share, market_value: 20_070.41, holding_pnl: null },
  ])
  expect(read(picture('名称|市值|持仓|盈亏', '港湾公用|22,165.00|500|+2,165.00'))).toMatchObject([
    { ...share, market_value: 22_165, holding_pnl: 2165 },
  ])
  // In HKD at a lower price than today's.
  expect(read(picture('名称|市值|持仓|盈亏', '港湾公用|HK$20,070.41|500|+1,960.41'))).toMatchObject([
    { ...share, market_value: 20_070.41, holding_pnl: 1960.41 },
  ])
})

test.each([
  ['watchlist', ['自选', '名称/代码|最新价|涨跌幅', '澜川银行|9.86|+1.58%', '609101']],
  ['trade_record', ['交易详情', '知微均衡成长混合', '交易类型|申购', '确认份额|2,372.18', '确认净值|2.1046']],
  ['total_assets', ['总资产', '120,000.00']],
  ['trade_record', ['知微均衡成长混合', '赎回800.00份|2026-12-11', '', '申购6,000.00元|2026-11-27']],
  ['trade_record', ['赎回详情', '知微均衡成长混合', '赎回份额|2,000.00份', '申请时间|2026-12-04']],
  ['chart', ['收益走势', '近一月|近三月|近一年']],
  ['empty', ['我的持仓', '暂无持仓']],
  ['not_holdings', []],
])(
  'refuses pictures without a list of holdings, and adds them to the history once: %s',
  async (reason, lines) => {
    const account = openTestAccount()
    const send = async (key: string) => {
      const body = { image_keys: [key] }
      expect(() => readHoldingPictures(account, body, [picture(...lines)], 0)).toThrow(
        expect.objectContaining({ status: 422, headers: { 'x-vision-reject': reason } }),
      )
      await Promise.resolve()
      return account.list('import_records').map(({ status }) => status)
    }
    await send('one')
    // The response was lost.
    expect(await send('one')).toEqual(['failed'])
    expect(await send('another')).toEqual(['failed', 'failed'])
  },
)
