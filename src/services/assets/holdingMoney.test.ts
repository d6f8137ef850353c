import { expect, test } from 'vitest'
import { getAssetDisplayCurrency, getSettlementAmount, pickMoney } from './holdingMoney'

const hkConnect = { original_currency: 'HKD', is_hk_connect: true }
test.each([
  ['a dollar holding', { original_currency: ' usd ' }, 5, 35, 5, 'USD'],
  ['without its own figure', { original_currency: 'USD' }, null, 35, 35, 'CNY'],
  ['through Hong Kong Connect', hkConnect, 5, 4.5, 4.5, 'CNY'],
  ['the same without a figure in CNY', hkConnect, 5, undefined, 5, 'HKD'],
  ['a domestic holding', {}, 5, 7, 7, 'CNY'],
])('%s: keeps amount and currency together', (_, asset, own, cny, amount, currency) => {
  expect(pickMoney(asset, own, cny)).toEqual({ amount, currency })
})

test('returns the display and settlement currency of a holding', () => {
  expect(getAssetDisplayCurrency(hkConnect)).toBe('CNY')
  expect(getAssetDisplayCurrency({ original_currency: ' usd ' })).toBe('USD')
  expect(getSettlementAmount({ settlement_currency: 'CNY', amount: 0, original_amount: 5 })).toBe(0)
  expect(getSettlementAmount({ original_currency: 'USD', amount: 5, original_amount: 0 })).toBe(5)
})
