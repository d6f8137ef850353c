import { expect, test } from 'vitest'
import type { FlowAnalysis } from '@/api/assetHistory'
import {
  annualNote,
  blockedBy,
  cumulativeRate,
  differenceRows,
  diffRounded,
  dropPreview,
  holdingRate,
  percentText,
  rateCase,
  switchRows,
  verdict,
} from './breakdown'

const analysisWith = (more: Partial<FlowAnalysis>): FlowAnalysis => ({
  asset: { book_currency: 'CNY', type: 'fund' },
  available: true,
  has_anchor: true,
  ...more,
})

test('ignores differences that rounding hides', () => {
  expect([diffRounded(12.345, 12.34), diffRounded(12.344, 12.34), diffRounded('', 1)]).toEqual([
    0.01,
    0,
    null,
  ])
  const parted = analysisWith({
    before_drop: { position_pnl: 100.004, cumulative_pnl: 80 },
    after_drop: { position_pnl: 100.001, cumulative_pnl: 50 },
  })
  expect(differenceRows(parted)).toEqual([{ label: '累计收益', baseline: 80, flows: 50, difference: 30 }])
  expect(differenceRows({ ...parted, has_anchor: false })).toEqual([])
})

test('the preview of a deletion names all figures that change, appear or disappear', () => {
  const rows = dropPreview(
    analysisWith({
      before_drop: {
        quantity: 120,
        market_value: 300,
        cost_price: null,
        position_pnl: null,
        cumulative_pnl: 5,
      },
      after_drop: { quantity: 100, market_value: 200, cost_price: 1.5, position_pnl: 50, cumulative_pnl: 5 },
    }),
  )
  expect(
    rows.map(({ label, before, after, changed, delta }) => [label, before, after, changed, delta]),
  ).toEqual([
    ['持仓数量', '120.00', '100.00', true, '-20.00'],
    ['持仓市值', '300.00', '200.00', true, '-¥100.00'],
    ['单位成本', '--', '1.50', true, '变为可算'],
    ['持仓收益', '--', '+50.00', true, '变为可算'],
    ['累计收益', '+5.00', '+5.00', false, '无变化'],
  ])
})

test.each([
  ['a rate', { cumulative_pnl_rate: 0.236, net_invested: 10 }, 5, '+23.60%'],
  ['a principal that has come back', { cumulative_pnl_rate: null, net_invested: -3 }, 5, '已回本'],
  ['nothing known', {}, 5, '--'],
  ['what was sold at a loss', { cumulative_pnl_rate: -1, net_invested: 10 }, 0, '--'],
])('shows the rate of %s', (_, conclusion, held, text) =>
  expect(cumulativeRate(analysisWith({ conclusion, composition: { shares: { held } } })).text).toBe(text),
)

test('explains each figure', () => {
  expect([-0.2, -0.00001, 0, 0.99999, 1, 1.2, undefined].map(rateCase)).toEqual([
    ...['loss', 'under', 'under', 'equal', 'equal', 'over', undefined],
  ])
  const words: [string, string, string] = ['赚', '亏', '平']
  expect([500, -1, 0.001, null].map((profit) => verdict(profit, words).text)).toEqual([
    ...['赚', '亏', '平', '暂无法比较'],
  ])
  expect([-5, 0, 100, null].map((cost_basis) => holdingRate({ rate: null, cost_basis }).text)).toEqual([
    ...['成本已为负', '成本为 0', '--', '--'],
  ])
  expect([0.123, -0.05, 0, '', null].map(percentText)).toEqual(['+12.30%', '-5.00%', '0.00%', '--', '--'])
  const young = { efficiency: { annualized_unavailable_reason: 'holding_less_than_one_year' } }
  expect(annualNote(analysisWith({ ...young, composition: { shares: { held: 3 } } }))).toBe(
    '持有满 1 年后显示',
  )
  expect(annualNote(analysisWith(young))).toBe('持有不足 1 年，年化不适用')
})

test('names the obstacle with a link to its solution', () => {
  expect(blockedBy('unsupported_money_fund')).toEqual({ title: '暂不支持该资产', action: 'asset' })
  expect(blockedBy('price_missing').action).toBeUndefined()
  expect(blockedBy(null)).toEqual({ title: '交易记录不完整', action: 'transactions' })
  const profit_switches = [
    { key: 'cost', enabled: true, ready: true },
    { key: 'cum', enabled: false, ready: true },
    { key: 'xirr', enabled: false, ready: false, unavailable_reason: '持有不足一年' },
  ]
  expect(switchRows(analysisWith({ profit_switches })).map(({ state }) => state)).toEqual([
    ...['已开启', '将开启', '暂不可开 · 持有不足一年'],
  ])
})
