import { afterEach, expect, test } from 'vitest'
import {
  getAmountBucket,
  getAssetAliasOrName,
  getAssetDisplayCurrency,
  getAssetUnit,
  getCurrencyName,
  getCurrencySymbol,
  getMarketBadgeLabel,
  getSettlementAmount,
  pickMoney,
  setDisplayNamePreference,
} from './currency'

afterEach(() => setDisplayNamePreference(() => true))

test('codes are read in any writing, and unknown ones stand for themselves', () => {
  expect(['', 'usd', ' hkd ', 'xau'].map(getCurrencySymbol)).toEqual(['¥', '$', 'HK$', 'XAU'])
  expect(['', ' ', 'usd', 'xau'].map(getCurrencyName)).toEqual(['人民币', '人民币', '美元', 'XAU'])
})

const hkConnect = { original_currency: 'HKD', is_hk_connect: true }
test.each([
  ['a dollar holding', { original_currency: ' usd ' }, 5, 35, 5, 'USD'],
  ['without its own figure', { original_currency: 'USD' }, null, 35, 35, 'CNY'],
  ['through Hong Kong Connect', hkConnect, 5, 4.5, 4.5, 'CNY'],
  ['the same without a figure in CNY', hkConnect, 5, undefined, 5, 'HKD'],
  ['a domestic holding', {}, 5, 7, 7, 'CNY'],
])('%s: an amount travels with its currency', (_, asset, own, cny, amount, currency) => {
  expect(pickMoney(asset, own, cny)).toEqual({ amount, currency })
})

test('a holding is shown and settled in its currency', () => {
  expect(getAssetDisplayCurrency(hkConnect)).toBe('CNY')
  expect(getAssetDisplayCurrency({ original_currency: ' usd ' })).toBe('USD')
  expect(getSettlementAmount({ settlement_currency: 'CNY', amount: 0, original_amount: 5 })).toBe(0)
  expect(getSettlementAmount({ original_currency: 'USD', amount: 5, original_amount: 0 })).toBe(5)
})

test.each([
  [{ market: 'a', type: 'etf' }, '基'],
  [{ market: '美股', type: 'stock' }, '美'],
  [{ market: 'a', type: 'bond' }, ''],
  [{ market: 'A股', type: 'other', invest_type: '货币型-普通货币' }, '基'],
  [{ market: 'hk', is_custom: true }, '自定义'],
  [{ market: 'hk', is_hk_connect: true }, '港股通'],
  [undefined, ''],
])('the badge of %j is "%s"', (asset, label) => expect(getMarketBadgeLabel(asset)).toBe(label))

test('a name is the one that the user gave, else the one that the user prefers', () => {
  const asset = { name: 'Sample Inc', display_name: ' 样本公司 ', alias: ' ' }
  expect(getAssetAliasOrName(asset)).toBe('样本公司')
  expect(getAssetAliasOrName({ ...asset, alias: '养老' })).toBe('养老')
  setDisplayNamePreference(() => false)
  expect(getAssetAliasOrName(asset)).toBe('Sample Inc')
  expect(getAssetAliasOrName(null, '')).toBe('')
})

test('units and buckets', () => {
  expect([getAssetUnit('gold').per, getAssetUnit('stock', 'coin').per, getAssetUnit('x', 'y').per]).toEqual([
    '克',
    '枚',
    '份',
  ])
  expect([-150, 99.99, 100000, 'abc'].map(getAmountBucket)).toEqual(['100-1k', '<100', '>=100k', '0'])
})
