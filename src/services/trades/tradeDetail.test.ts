import { expect, test } from 'vitest'
import type { CashEntry } from '@/api/cash'
import type { TransactionDetail } from '@/api/trades'
import { baselineRows, cashFlowText, deletionWarning, detailRows, withCurrency } from './tradeDetail'

const fund = { id: 'a', portfolio_id: 'p', name: '基金', type: 'fund' as const, enable_cost_pnl: true }
const buy: TransactionDetail = {
  id: 't',
  asset_id: 'a',
  portfolio_id: 'p',
  type: 'buy',
  date: '2026-03-02T00:00:00',
  as_of_date: '2026-03-02',
  quantity: 100,
  original_amount: 500.5,
  original_fee: 0.5,
  linked_group_id: null,
  linked_counterpart: null,
  anchor_info: null,
  asset_info: fund,
}
const hongKong = { original_currency: 'HKD', is_hk_connect: true }
const textOf = (rows: { label: string; text: string }[]) =>
  rows.map(({ label, text }) => `${label} ${text}`).slice(1)

test.each<[string, Partial<TransactionDetail>, string[]]>([
  [
    'a buy without a price of its own',
    {},
    ['金额 ¥500.50', '份额 100.00 份', '价格/净值 5.0000', '手续费 ¥0.50', '净买入 ¥500.00'],
  ],
  [
    'a buy through Hong Kong Connect',
    { ...hongKong, amount: 492, original_amount: 550, fee: 12, original_price: 5 },
    ['金额 ¥492.00', '份额 100.00 份', '价格/净值 5.0000', '手续费 ¥12.00', '净买入 ¥480.00'],
  ],
  [
    'a buy whose currency is only sent with its holding',
    { asset_info: { ...fund, ...hongKong }, amount: 492, original_amount: 550, fee: 12, original_price: 5 },
    ['金额 ¥492.00', '份额 100.00 份', '价格/净值 5.0000', '手续费 ¥12.00', '净买入 ¥480.00'],
  ],
  [
    'a transfer into a custom asset',
    { asset_info: { ...fund, is_custom: true }, quantity: 0 },
    ['金额 ¥500.50', '手续费 ¥0.50', '净买入 ¥500.00'],
  ],
  [
    'a cash dividend',
    {
      type: 'dividend',
      sub_type: 'cash',
      quantity: 0,
      gross_amount: 120,
      original_amount: 108,
      original_fee: 0,
    },
    ['分红总额（应得） ¥120.00', '红利税 ¥12.00', '实际到账 ¥108.00'],
  ],
  [
    'a reinvested one',
    { type: 'dividend', sub_type: 'reinvest', original_fee: 0 },
    ['分红总额 ¥500.50', '份额 100.00 份'],
  ],
  [
    'a correction of the units',
    { type: 'adjustment', quantity: -12.5, original_amount: 0, original_fee: 0 },
    ['份额 -12.50 份'],
  ],
  [
    "a correction of a custom asset's value",
    {
      type: 'adjustment',
      quantity: 0,
      original_amount: 300,
      original_fee: 0,
      remark: '[修正后资产:800] 年终',
    },
    ['金额 ¥300.00', '修正后总资产 ¥800.00', '备注 年终'],
  ],
])('%s in full', (_, change, rows) => {
  expect(textOf(detailRows(withCurrency({ ...buy, ...change })))).toEqual(rows)
})

test("shows a baseline in the asset's currency, and its cost per unit with four decimals", () => {
  const cost_price = {
    original_cost_price_at_anchor: 5.1234,
    quantity_at_anchor: 100,
    cumulative_cash_dividend_at_anchor: 0,
  }
  const baseline = {
    ...buy,
    ...hongKong,
    type: 'calibration',
    amount: 450,
    original_amount: 500,
    original_price: 5,
  }
  expect(textOf(baselineRows({ ...baseline, anchor_info: { cost_price } }))).toEqual([
    ...['净值/价格 5.0000', '金额（市值） HK$500.00', '单位成本 HK$5.1234', '成本市值 HK$512.34'],
    ...['累计分红 HK$0.00', '归属日 · 净值日 周一 2026-03-02'],
  ])
})

test('masks all amounts and quantities, but no prices', () => {
  const open = [detailRows, baselineRows].flatMap((rowsOf) =>
    rowsOf({ ...buy, original_price: 5, remark: '加仓' }).filter(({ isOwn }) => !isOwn),
  )
  expect(new Set(open.map(({ label }) => label))).toEqual(
    new Set(['归属日 · 净值日', '价格/净值', '净值/价格', '备注']),
  )
})

test('names everything that is deleted with a transaction', () => {
  const cash = cashFlowText({ direction: 'out', amount: 500.5, currency: 'CNY' } as CashEntry)
  expect(deletionWarning(buy)?.content).not.toContain('现金')
  expect(deletionWarning(buy, cash)?.content).toContain('现金流水（流出 ¥500.50）')
  expect(deletionWarning({ ...buy, linked_group_id: 'pair' }, cash)?.content).toContain('对手交易')
  expect(deletionWarning({ ...buy, type: 'calibration', sub_type: 'align' })?.content).toMatch(
    /^这是校准操作/,
  )
  expect(deletionWarning({ ...buy, type: 'initial' })).toBeUndefined()
})
