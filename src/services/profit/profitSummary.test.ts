import { expect, test } from 'vitest'
import type { ProfitOverview } from '@/api/profit'
import { cumulativeCoverage, profitCards } from './profitSummary'

const overview: ProfitOverview = {
  latest_date: '2024-03-05',
  total_pnl: 706,
  total_pnl_original: 100,
  display_total_pnl: 98,
  return_rate: 0,
  cumulative_pnl: -7,
  cumulative_pnl_original: -1,
  display_cumulative_pnl: 1,
  cost_coverage: 0.857,
  maintained_assets: 6,
  total_assets: 7,
  currency: 'CNY',
  is_original_currency: false,
  display_currency: 'CNY',
  total_fx_pnl: 30.004,
  cumulative_fx_pnl: 0,
  fx_pnl_by_currency: [
    { currency: 'USD', total_fx_pnl: 40, cumulative_fx_pnl: 5 },
    { currency: 'HKD', total_fx_pnl: -9.996, cumulative_fx_pnl: 0 },
  ],
  portfolios: [],
}
const texts = (changed: Partial<ProfitOverview> = {}) => {
  const { holding, cumulative } = profitCards({ ...overview, ...changed })
  return [holding, cumulative].map(({ amount, fx }) =>
    [amount, ...fx].map(({ text, tone }) => `${text} ${tone}`),
  )
}

test('shows amounts, signs and the effect of exchange rates in one currency', () => {
  expect(texts()).toEqual([
    ['+¥706.00 up', '+¥30.00 up', '+¥40.00 up', '-¥10.00 down'],
    // With a single currency, its profit equals the total.
    ['-¥7.00 down', '¥0.00 neutral'],
  ])
  expect(texts({ display_currency: 'USD' })).toEqual([['+$98.00 up'], ['+$1.00 up']])
  expect(texts({ is_original_currency: true, currency: 'HKD' })).toEqual([
    ['+HK$100.00 up'],
    ['-HK$1.00 down'],
  ])
  expect(texts({ total_pnl: null, total_fx_pnl: null })[0]).toEqual(['-- undefined'])
  const { holding } = profitCards(overview)
  expect([holding.rate, holding.coverage, holding.fx[1]!.label]).toEqual([
    { text: '+0.00%', tone: 'up' },
    '6/7（86%）',
    '· 美元资产',
  ])
  expect(profitCards({ ...overview, total_pnl: -0.5 }).holding.rate).toEqual({ text: '0.00%', tone: 'down' })
})

test('shows the coverage when it is known, and 0 of 0 assets not as complete', () => {
  const of = (computed: number, total: number) =>
    cumulativeCoverage({
      computed,
      total,
      enabled: total,
      disabled: 0,
      uncomputed: total - computed,
      cash: 1,
    })
  expect([cumulativeCoverage(), of(0, 0), of(10, 10), of(7, 10), of(6, 10)]).toEqual([
    { text: '--', tone: undefined },
    { text: '--', tone: undefined },
    { text: '100%', tone: 'success' },
    { text: '70%', tone: 'warning' },
    { text: '60%', tone: 'danger' },
  ])
})
