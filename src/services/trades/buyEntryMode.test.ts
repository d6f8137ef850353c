// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { writeItem } from '@/platform/storage'
import {
  calcBuyAmount,
  calcBuyQuantity,
  calcFeeRatePercent,
  getBuyEntryMode,
  roundRate2,
  setBuyEntryMode,
  type BuyEntryMode,
} from './buyEntryMode'

test('remembers how purchases are entered; invalid values mean by quantity', () => {
  setBuyEntryMode('amount')
  setBuyEntryMode('other' as BuyEntryMode)
  expect(getBuyEntryMode()).toBe('amount')
  writeItem('record.buy_entry_mode', 'AMOUNT')
  expect(getBuyEntryMode()).toBe('shares')
})

test('calculates amount and quantity from each other', () => {
  expect(calcBuyAmount({ quantity: 100, price: 1.5, fee: 5 })).toBe(155)
  expect(calcBuyAmount({ quantity: '100', price: '1.005' })).toBe(100.5)
  expect(calcBuyAmount({ quantity: '1,000', price: 1 })).toBeNull()
  expect(calcBuyQuantity({ amount: 1000, price: 2, fee: 1.5 })).toEqual({ net: 998.5, quantity: 499.25 })
  expect(calcBuyQuantity({ amount: 1000, price: 2, fee: 'abc' })).toEqual({ net: 1000, quantity: 500 })
  expect(calcBuyQuantity({ amount: 5, price: 2, fee: 5 })).toBeNull()
})

test.each([
  [2, 800, 0.25],
  [0, 800, 0],
  [' ', 800, null],
  [900, 800, null],
  [-1, 800, null],
  [1, 0, null],
])('a fee of %s on %s is a rate of %s%%', (fee, net, rate) =>
  expect(calcFeeRatePercent({ fee, net })).toBe(rate),
)

test('rounds only valid rates', () => {
  expect([roundRate2(0.156), roundRate2('0.5025'), roundRate2(-1), roundRate2('abc')]).toEqual([
    0.16,
    0.5,
    -1,
    'abc',
  ])
})
