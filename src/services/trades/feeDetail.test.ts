import { expect, test } from 'vitest'
import { buildFeeDetail, noFeeDetail } from './feeDetail'

test('only includes items other than 0, in the order in which they were typed', () => {
  const amounts = new Map([
    ['stamp', '3.5'],
    ['levy', '0'],
    ['commission', ''],
    ['other', '1,000'],
  ])
  expect(buildFeeDetail('hk_connect', 'buy', amounts)).toEqual({
    total: 3.5,
    detail: {
      v: 1,
      market: 'hk_connect',
      direction: 'buy',
      currency: 'CNY',
      items: [{ key: 'stamp', amount: 3.5 }],
      total: 3.5,
    },
  })
  amounts.set('stamp', '')
  expect(buildFeeDetail('hk_connect', 'buy', amounts)).toEqual(noFeeDetail)
})
