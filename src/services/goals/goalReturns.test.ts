import { expect, test } from 'vitest'
import type { GoalMember } from '@/api/goals'
import { coverageText, memberFigures, memberTotal, returnFigures } from './goalReturns'

const returns: GoalMember['returns'] = {
  daily_pnl: -12.5,
  daily_rate: -0.5,
  holding_pnl: 300,
  holding_rate: 12,
  cumulative_pnl: 300.004,
  annual_rate: null,
  holding_enabled: true,
}
const member = (more: Partial<GoalMember['returns']>, is_custom = false): GoalMember => ({
  asset_id: '1',
  name: '基金',
  code: '000001',
  amount: 2800,
  ratio: 28,
  is_custom,
  returns: { ...returns, ...more },
})
const texts = (one: GoalMember) =>
  memberFigures(one, 'CNY').map(({ label, figure, rate }) => [label, figure, rate].filter(Boolean).join(' '))

test("shows an asset's profits, except those that the user has switched off", () => {
  expect(texts(member({}))).toEqual(['每日 -¥12.50 -0.50%', '持仓 +¥300.00 +12.00%'])
  const off = { holding_pnl: null, holding_rate: null, holding_enabled: false }
  expect(texts(member(off))).toEqual(['每日 -¥12.50 -0.50%'])
  const deposit = { ...off, daily_pnl: 0, daily_rate: 0.01, annual_rate: 2.5 }
  expect(texts(member(deposit, true))).toEqual(['利息 ¥0.00', '年利率 2.5%', '持仓 --'])
})

test('shows the cumulative profit only if it differs from that of the current position', () => {
  expect(memberTotal(member({}), 'CNY')).toBeUndefined()
  expect(memberTotal(member({ cumulative_pnl: null }), 'CNY')).toBeUndefined()
  expect(memberTotal(member({ cumulative_pnl: -40 }), 'CNY')).toMatchObject({
    figure: '-¥40.00',
    tone: 'down',
  })
  expect(memberTotal(member({ holding_pnl: null }), 'CNY')?.figure).toBe('+¥300.00')
})

test('shows unknown returns of a goal as such, also if the service omits them', () => {
  const unknown = returnFigures({ total_count: 2 }, 'CNY').map(({ figure, rate }) => figure + rate)
  expect(unknown).toEqual(['--', '--', '--', '--'])
  expect(coverageText({ total_count: 2 })).toBe('已覆盖 0/2 项')
  expect(coverageText({ total_count: 2, covered_count: 2 })).toBe('')
})
