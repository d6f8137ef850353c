import { expect, test } from 'vitest'
import { getAmountBucket, getCurrencyName, getCurrencySymbol } from './currency'

test('reads currency codes in any case, and keeps unknown ones', () => {
  expect(['', 'usd', ' hkd ', 'xau'].map(getCurrencySymbol)).toEqual(['¥', '$', 'HK$', 'XAU'])
  expect(['', ' ', 'usd', 'xau'].map(getCurrencyName)).toEqual(['人民币', '人民币', '美元', 'XAU'])
})

test('reports only the magnitude of amounts', () => {
  expect([-150, 99.99, 100000, 'abc'].map(getAmountBucket)).toEqual(['100-1k', '<100', '>=100k', '0'])
})
