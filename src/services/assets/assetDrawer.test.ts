import { expect, test } from 'vitest'
import type { Asset } from '@/api/assets'
import type { RecurringPlan } from '@/api/plans'
import { costSection, countdownText, holdingSection, profitSection, type DrawerRow } from './assetDrawer'
import { interestSection, principalRows } from './assetDrawerInterest'
import { describePlan } from './assetDrawerPlans'

const fund = {
  id: 'a',
  portfolio_id: 'p',
  name: '沪深300联接',
  type: 'fund',
  market: 'a',
  original_currency: 'CNY',
  quantity: 1000,
  amount: 1500,
  original_amount: 1500,
  price: 1.5,
  cost_price_status: 'estimated',
  position_pnl: 120,
  position_pnl_rate: 8.7,
  cumulative_pnl: 200,
  cumulative_pnl_original: 200,
  cumulative_pnl_status: 'estimated',
} as unknown as Asset
const share = {
  ...fund,
  type: 'stock_us',
  market: 'us',
  original_currency: 'USD',
  original_amount: 210,
  original_price: 21,
  price: 148.3,
  holding_pnl: 70.6,
  holding_pnl_original: 10,
} as Asset

const textsByKey = (rows: DrawerRow[]) =>
  Object.fromEntries(rows.map((row) => [row.key, row.figures.map(({ text }) => text).join(' ')]))

test('each figure has the symbol of its own currency', () => {
  expect(textsByKey(profitSection(share))).toMatchObject({ daily: '+$10.00' })
  expect(textsByKey(profitSection({ ...share, holding_pnl_original: null }))).toMatchObject({
    daily: '+¥70.60',
  })
  expect(textsByKey(costSection(share))).toMatchObject({ price: '$21.0000' })
  expect(textsByKey(costSection({ ...share, original_price: null }))).toMatchObject({ price: '¥148.3000' })
  expect(textsByKey(holdingSection(share, '2026-01-01')).worth).toBe('$210.00 ≈ ¥1,500.00')
  expect(textsByKey(holdingSection(fund, '2026-01-01')).worth).toBe('¥1,500.00')
})

test('separates dividends and sales from the profit of the current position', () => {
  const parts = (item: Asset, key: string) =>
    profitSection(item)
      .find((row) => row.key === key)
      ?.parts?.map(({ label, figure }) => `${label} ${figure.text}`)
  expect(parts({ ...fund, cumulative_cash_dividend: 20 }, 'position')).toEqual([
    '含现金分红 ¥20.00',
    '浮动盈亏 +¥100.00',
  ])
  expect(parts({ ...fund, has_sell_tx: true }, 'cumulative')).toEqual(['含已卖出落袋 +¥80.00'])
  expect(parts({ ...fund, has_sell_tx: false }, 'cumulative')).toBeUndefined()

  const sold = { ...fund, quantity: 0, cumulative_cash_dividend: 50, has_sell_tx: true }
  expect(parts(sold, 'cumulative')).toEqual(['其中 分红 ¥50.00', '买卖落袋 +¥150.00'])
  const connect = { ...sold, original_currency: 'HKD', is_hk_connect: true, exchange_rate: 0.9 }
  expect(parts({ ...connect, position_currency: 'HKD' }, 'cumulative')?.[0]).toBe('其中 分红 ¥45.00')
  expect(parts({ ...connect, position_currency: 'CNY' }, 'cumulative')?.[0]).toBe('其中 分红 ¥50.00')
})

test.each([
  [-3.004, 3],
  // The API may send decimals as texts.
  ['-3.004', '3'],
])('shows a rounded 0 of the exchange rate profit neither as gain nor as loss', (asset_pnl, fx_pnl) => {
  const split = profitSection({ ...share, asset_pnl, fx_pnl } as Asset).find(
    ({ key }) => key === 'daily-split',
  )
  const without = profitSection({ ...share, asset_pnl: -3, fx_pnl: 3 }, { showsExchangeParts: false })
  expect(without.map(({ key }) => key)).not.toContain('daily-split')
  expect(split?.parts?.map(({ figure }) => [figure.text, figure.tone])).toEqual([
    ['-¥0.00', 'neutral'],
    ['-¥3.00', 'down'],
    ['+¥3.00', 'up'],
  ])
})

test.each([
  ['calibrated', '2024-03-14', '已校准(03-14)', true],
  ['pending', null, '待重算', false],
  ['failed', null, '重算失败', true],
  [null, null, '未设置', true],
  ['estimated', null, undefined, undefined],
] as const)('shows a cumulative profit that is %s', (status, anchored, text, leads) => {
  const asset = { ...fund, cumulative_pnl_status: status, cumulative_pnl_last_anchor_date: anchored }
  const row = profitSection(asset).find(({ key }) => key === 'cumulative')
  expect([row?.tag?.text, row?.tag?.opensCalibration]).toEqual([text, leads])
})

test('shows sections by type of holding', () => {
  const keys = (rows: DrawerRow[]) => rows.map(({ key }) => key)
  const money = { ...fund, invest_type: '货币型-普通货币' } as Asset
  expect(keys(profitSection(money))).toEqual(['daily'])
  expect(keys(costSection(money))).toEqual(['per10k', '7d'])
  const sold = { ...fund, is_cleared: true, cleared_date: '2025-05-06' } as Asset
  expect(keys(profitSection(sold))).toEqual(['cumulative'])
  expect(textsByKey(holdingSection(sold, '2026-01-01'))).toEqual({ cleared: '2025-05-06' })
  const unknown = { ...fund, cost_price_status: null, cumulative_pnl_status: null } as Asset
  expect(textsByKey(profitSection(unknown))).toMatchObject({ position: '--', cumulative: '--' })
})

test.each([
  ['2026-01-01', '今天到期'],
  ['2026-01-13', '还有 12 天'],
  ['2026-02-15', '还有 1 个月 15 天'],
  ['2028-02-10', '还有 2 年 1 个月'],
  ['2025-12-30', '已过 2 天'],
  ['', ''],
])('shows the end of a deposit on %s', (date, text) => {
  expect(countdownText(date, '2026-01-01')).toBe(text)
})

test('masks the annualised return and the share of the portfolio like amounts, but no other rates', () => {
  const item = {
    ...fund,
    holding_pnl: 5,
    holding_pnl_rate: 0.3,
    xirr: 4.2,
    xirr_enabled: true,
    ratioStr: '9.1%',
  }
  const figures = [...profitSection(item), ...holdingSection(item, '2026-01-01')].flatMap(
    (row) => row.figures,
  )
  expect(figures.filter(({ masked }) => !masked).map(({ text }) => text)).toEqual(['(+0.30%)', '(+8.70%)'])
  expect(figures.filter(({ masked }) => masked).map(({ text }) => text)).toEqual(
    expect.arrayContaining(['+4.20%', '9.1%']),
  )
})

test('masks all amounts of deposits and plans', () => {
  const deposit = {
    ...fund,
    is_custom: true,
    interest_enabled: true,
    cumulative_interest_original: 12.5,
    today_interest: 0.3,
  } as Asset
  const changes = {
    current_principal: 1000,
    total: 1,
    items: [{ id: '1', change_date: '2026-01-01', change_type: 'deposit', amount: 1000 }],
  }
  const plan = { id: '1', type: 'buy', status: 'active', frequency: 'monthly', amount: 500 } as RecurringPlan
  const rows = [
    ...interestSection(deposit),
    ...principalRows(deposit, changes as never),
    ...describePlan(plan, fund).rows.filter(({ key }) => key === 'amount'),
  ]
  expect(rows).toHaveLength(5)
  expect(rows.flatMap(({ figures }) => figures).every(({ masked }) => masked)).toBe(true)
  expect(textsByKey(describePlan(plan, fund).rows)).toMatchObject({
    amount: '¥500.00',
    frequency: '每月 1号',
  })
  const connect = { ...fund, is_hk_connect: true, original_currency: 'HKD' } as Asset
  expect(textsByKey(describePlan(plan, { ...connect, exchange_rate: 0.9 }).rows).amount).toBe('¥450.00')
  expect(textsByKey(describePlan(plan, connect).rows).amount).toBe('HK$500.00')
})
