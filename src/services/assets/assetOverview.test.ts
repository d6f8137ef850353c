import { expect, test } from 'vitest'
import type { Asset } from '@/api/assets'
import type { RecurringPlan } from '@/api/plans'
import { clearedHint, exchangeRows, heldFor, overviewFigures } from './assetOverview'
import { planLine } from './assetTrades'
import { normalizeChartDisplayPrefs } from './tradeMarkers'

const share: Asset = {
  id: 'a',
  portfolio_id: 'p',
  name: '公用',
  original_currency: 'HKD',
  is_hk_connect: true,
  original_price: 44.33,
  original_amount: 1000,
  amount: 913,
  display_currency: 'CNY',
  enable_cumulative_pnl: true,
  cumulative_pnl: -91.3,
  cumulative_pnl_original: -100,
  enable_cost_pnl: false,
  holding_pnl: 9.13,
  holding_pnl_original: 10,
  holding_pnl_rate: 1,
}

test('shows each figure in its own currency, and a link to the setting for a missing one', () => {
  const texts = (asset: Asset) =>
    overviewFigures(asset).map(({ text, opensSettings }) => (opensSettings ? `[${text}]` : text))
  expect(texts(share)).toEqual([...['¥913.00', 'HK$44.33', '-¥91.30', '[未开启 ›]', '+¥9.13', '[未开启 ›]']])
  expect(
    texts({ ...share, is_hk_connect: false, xirr_enabled: true, cumulative_pnl_original: null }).slice(2),
  ).toEqual([...['-¥91.30', '[未开启 ›]', '+HK$10.00', '[暂不可算 ›]']])
  const fund: Asset = {
    ...share,
    is_hk_connect: false,
    original_currency: 'CNY',
    invest_type: '货币型-普通货币',
  }
  const figures = overviewFigures({ ...fund, yield_per_10k: 0.48, yield_7d: 1.7621 })
  expect(figures.map(({ text, sub }) => text + (sub?.text ?? ''))).toEqual([
    ...['¥913.00', '0.4800元 / 万份', '1.7621%近7日'],
  ])
})

test('shows holding period, start and the effect of exchange rates', () => {
  expect([0, 364, 365, 400].map((holding_days) => heldFor({ ...share, holding_days }))).toEqual([
    ...['', '364 天', '1 年', '1 年 1 个月'],
  ])
  expect(clearedHint({ ...share, cleared_date: '2025-04-10' }, undefined)).toBe('已于 2025-04-10 清仓')
  const rows = exchangeRows({ ...share, asset_pnl: 10, fx_pnl: -12, position_asset_pnl: 5 })
  expect(rows.map(({ label, figures }) => [label, ...figures.map(({ text }) => text)])).toEqual([
    ['今日收益', '-¥2.00', '+¥10.00', '-¥12.00'],
  ])
  // A fund's price is known a day later.
  const [late] = exchangeRows({ ...share, asset_pnl: 10, fx_pnl: -12, effective_date: '2025-04-10' })
  expect(late?.label).toBe('04-10 收益')
})

test('shows plans through Hong Kong Connect in CNY, converted once', () => {
  const plan = {
    id: '1',
    status: 'active',
    frequency: 'monthly',
    amount: 1000,
    exchange_rate: 0.913,
  } as RecurringPlan
  expect(planLine({ ...plan, next_execute_date: '2026-03-05' }, share)).toEqual({
    id: '1',
    amount: '+¥913.00',
    when: '每月 · 下次 03-05',
    status: '运行中',
  })
  expect(planLine({ ...plan, invest_mode: 'fixed_quantity', quantity: 100 }, share).amount).toBe('100 份')
})

test('reads only switches from the stored chart settings', () => {
  expect(normalizeChartDisplayPrefs({ mvTrade: false, quoteTrade: 'yes', other: false })).toEqual({
    mvTrade: false,
    mvDividend: true,
    quoteTrade: true,
  })
  expect(normalizeChartDisplayPrefs('broken').mvTrade).toBe(true)
})
