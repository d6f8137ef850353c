import { expect, test } from 'vitest'
import type { Asset } from '@/api/assets'
import {
  alignedFigures,
  checkCost,
  checkProfit,
  checkQuantity,
  positionPreview,
  valuePreview,
  withQuantity,
} from './alignment'

const fund: Asset = {
  id: 'a',
  portfolio_id: 'p',
  name: '基金',
  original_currency: 'CNY',
  quantity: 1000,
  original_price: 1.2,
  original_amount: 1200,
  cumulative_cash_dividend: 50,
}
const connect: Asset = {
  ...fund,
  is_hk_connect: true,
  original_currency: 'HKD',
  position_currency: 'CNY',
  exchange_rate: 0.92,
  original_price: 10,
  price: 9.2,
  original_amount: 10000,
  amount: 9200,
}
const typed = (quantity: string, value = '', isTyped = value !== '') => ({ quantity, value, isTyped })

test.each([
  ['nothing held', typed('0'), fund, { body: { quantity: 0 } }],
  ['less than nothing', typed('-1'), fund, { problem: '请输入有效份额' }],
  ['no quantity', typed(''), fund, { problem: '请输入有效份额' }],
  [
    'a value in CNY of a share in HKD',
    typed('100', '920'),
    connect,
    { body: { quantity: 100, market_value: 1000 } },
  ],
  [
    'the same without a rate',
    typed('100', '920'),
    { ...connect, exchange_rate: null },
    { problem: expect.stringContaining('缺少汇率') },
  ],
  ['an unreadable value', typed('100', '1,200'), fund, { problem: '请输入有效市值' }],
  ['a negative value', typed('100', '-5'), fund, { problem: '请输入有效市值' }],
  [
    'a calculated value, whose price may be out of date',
    typed('100', '1200', false),
    fund,
    { body: { quantity: 100 } },
  ],
])('handles a quantity with %s', (_, form, asset, expected) =>
  expect(checkQuantity(form, asset)).toEqual(expected),
)

test.each<[string, Partial<Asset>, number | undefined]>([
  ['held', {}, 1000],
  ['sold out', { quantity: 0 }, 0],
  ['sold out, without its quantity of 0', { quantity: undefined, is_cleared: true }, 0],
  ['unknown', { quantity: undefined }, undefined],
])('the quantity of a holding: %s', (_, change, quantity) => {
  expect(alignedFigures({ ...fund, ...change })).toMatchObject({ quantity, isCleared: quantity === 0 })
})

test('validates cost and profit, and converts only the profit', () => {
  expect(checkCost('0')).toEqual({ body: { original_cost_price: 0 } })
  expect(checkCost('-0.5')).toBe('negative')
  expect(checkCost('')).toEqual({ problem: '请输入单位成本' })
  expect(checkProfit('46', true, connect)).toEqual({ body: { cumulative_pnl_original: -50 } })
  expect(checkProfit('46', true, fund)).toEqual({ body: { cumulative_pnl_original: -46 } })
  // A loss that was copied with its sign.
  expect(checkProfit('-46', true, fund)).toEqual({ body: { cumulative_pnl_original: -46 } })
  expect(checkProfit('46', false, { ...connect, exchange_rate: 0 })).toHaveProperty('problem')
})

test("previews follow the user's input", () => {
  const form = withQuantity(typed('1000', '5'), '2000', 1.2)
  expect(form).toEqual({ quantity: '2000', value: '2400.00', isTyped: false })
  expect([valuePreview(form, 1.2), valuePreview({ ...form, value: '99', isTyped: true }, 1.2)]).toEqual([
    2400, 99,
  ])
  // The price in CNY is rounded.
  const share = { ...connect, original_price: 44.33, exchange_rate: 0.9055, price: 40.1408 }
  expect(valuePreview(typed('1000'), alignedFigures(share).price)).toBe(40140.82)
  expect(positionPreview('1.1', fund)).toBe(150)
  // 9200 − 1000 × 8 × 0.92 + dividends, which are in CNY already.
  expect(positionPreview('8', connect)).toBe(1890)
  // The unchanged, rounded cost keeps the shown profit.
  const held = { ...fund, original_cost_price: 1.1, position_pnl: 150.01 }
  expect(['1.1000', '1.2'].map((cost) => positionPreview(cost, held))).toEqual([150.01, 50])
  expect(positionPreview('abc', fund)).toBeUndefined()
})
