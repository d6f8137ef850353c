import { expect, test } from 'vitest'
import {
  calcFeeFromAmount,
  calcFeeFromInclusiveAmount,
  calcUnitPrice,
  formatRateValue,
  isOffExchangeFund,
} from './feeMath'

test.each([
  [10000, 0.15, 14.98, 15],
  [1000, 1.5, 14.78, 15],
  [5000, 0.12, 5.99, 6],
  [1234.56, 0.15, 1.85, 1.85],
  ['', 0.15, null, null],
  ['1,000', 0.15, null, null],
  [1000, '', 0, 0],
  [1000, undefined, null, null],
  [1000, -1, null, null],
])('%s at %s%% includes a fee of %s, or has %s added', (amount, rate, inside, onTop) => {
  expect(calcFeeFromInclusiveAmount(amount, rate)).toBe(inside)
  expect(calcFeeFromAmount(amount, rate)).toBe(onTop)
})

test.each([
  [1000, 1.5, 100, 9.985],
  [1000, 0, 3, 333.3333],
  [1000, 'abc', 100, 10],
  [10, 10, 1, null],
  [1000, 0, 0, null],
])('%s with fee %s for %s units cost %s each', (amount, fee, quantity, price) =>
  expect(calcUnitPrice(amount, fee, quantity)).toBe(price),
)

test.each([
  [0.15, '0.15'],
  [1.23456, '1.2346'],
  ['0.100', '0.1'],
  [0.00001, '0'],
  ['abc', ''],
  [null, ''],
])('shows the rate %s as "%s"', (rate, text) => expect(formatRateValue(rate)).toBe(text))

test('recognises unlisted catalogue funds in both formats', () => {
  const fund = { type: 'fund', system_asset_id: 's1', is_custom: false, is_exchange_traded: false }
  expect(isOffExchangeFund(fund)).toBe(true)
  expect(isOffExchangeFund({ type: 'fund', systemAssetId: 's1' })).toBe(true)
  expect(isOffExchangeFund({ ...fund, is_custom: null, isCustom: true })).toBe(false)
  expect(isOffExchangeFund({ ...fund, is_exchange_traded: true })).toBe(false)
  expect(isOffExchangeFund({ ...fund, system_asset_id: null })).toBe(false)
  expect(isOffExchangeFund(undefined)).toBe(false)
})
