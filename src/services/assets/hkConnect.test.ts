import { expect, it } from 'vitest'
import type { Asset } from '@/api/assets'
import type { RecurringPlan } from '@/api/plans'
import { anchorDeviation } from '@/services/market/priceAnchors'
import {
  hkConnectAmountsFromCny,
  hkConnectAmountsToCny,
  hkConnectQuestion,
  hkConnectValueToCny,
} from './hkConnect'
import { formatYield7d, formatYieldPer10k, isMoneyMarketFund } from './moneyMarketFund'

it('recognises money market funds by type, and shows their yields', () => {
  const fund = { invest_type: '货币型-普通货币' }
  expect(
    [fund, { ...fund, is_exchange_traded: true }, { ...fund, is_custom: true }, null].map(isMoneyMarketFund),
  ).toEqual([true, false, false, false])
  expect(['0.5', 0, 'abc', ''].map(formatYieldPer10k)).toEqual(['0.5000', '0.0000', '--', '--'])
  expect(formatYield7d(2.5)).toBe('2.5000%')
})

it('converts plans of Hong Kong Connect, but not fees in percent', () => {
  const plan = { amount: 900, feeValue: 9, isHkConnect: true, exchangeRate: 0.9 }
  expect(hkConnectAmountsFromCny(plan)).toEqual({ amount: 1000, feeValue: 10 })
  expect(hkConnectAmountsFromCny({ ...plan, feeMode: 'percent' })).toEqual({ amount: 1000, feeValue: 9 })
  expect(hkConnectAmountsFromCny({ ...plan, amount: '', feeValue: '' })).toEqual({ amount: 0, feeValue: 0 })
  expect(hkConnectAmountsFromCny({ ...plan, exchangeRate: null })).toBeNull()
  expect(hkConnectAmountsToCny({ ...plan, amount: '' })).toEqual({ amount: '', feeValue: 8.1 })
  expect(hkConnectValueToCny('12', false, 0.9)).toBe('12')
})

it('says before the switch what will lose its payment account', () => {
  const plan = { frequency: 'monthly', day_of_month: 5, linked_asset_id: 'b' } as RecurringPlan
  const ended = { ...plan, status: 'terminated' } as RecurringPlan
  const unlinkedOf = (on: boolean, holding?: Partial<Asset>) =>
    /\n\n(.*)的关联资产是(..).*取消关联/.exec(hkConnectQuestion(on, holding).content)?.slice(1)
  expect([
    unlinkedOf(true, { linked_asset_id: null, recurring_plans: [ended] }),
    unlinkedOf(true, { linked_asset_id: 'a' }),
    unlinkedOf(false, { linked_asset_id: 'a', recurring_plans: [plan, ended] }),
  ]).toEqual([undefined, ['该持仓', '港币'], ['该持仓和定投计划「每月5号」', '人民']])
})

it.each([
  ['buy', '10', 9.5, '已跌破 5.00%', 'triggered'],
  ['sell', '12', 11, '需涨 9.09%', 'near'],
  ['sell', '20', 11, '需涨 81.82%', 'neutral'],
  ['buy', '0', 9.5, '--', 'neutral'],
  ['buy', 'abc', 9.5, '--', 'neutral'],
  ['buy', '10', undefined, '--', 'neutral'],
] as const)(
  'a target price to %s at %s with the price at %s: %s',
  (direction, typed, latest, text, className) => {
    expect(anchorDeviation(direction, typed, latest, undefined)).toEqual({ text, className })
  },
)
