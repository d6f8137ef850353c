import { expect, test } from 'vitest'
import { getAmountBucket, getCurrencyName, getCurrencySymbol } from './currency'

test('codes are read in any writing, and unknown ones stand for themselves', () => {
  expect(['', 'usd', ' hkd ', 'xau'].map(getCurrencySymbol)).toEqual(['¥', '$', 'HK$', 'XAU'])
  expect(['', ' ', 'usd', 'xau'].map(getCurrencyName)).toEqual(['人民币', '人民币', '美元', 'XAU'])
})

test('telemetry learns the size of an amount alone', () => {
  expect([-150, 99.99, 100000, 'abc'].map(getAmountBucket)).toEqual(['100-1k', '<100', '>=100k', '0'])
})
