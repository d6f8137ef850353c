import { expect, test } from 'vitest'
import { useTradeFeeSettleLink } from '@/components/trades/useTradeFeeSettleLink'
import { suggestDefaultFeeRate } from './feeRate'

const buy = { amount: 10000, fee: 14.98, defaultFeeRate: null, userEdited: true }

test.each([
  ['a typed fee without a default', buy, { kind: 'set', rate: 0.15, display: '0.15', current: '' }],
  ['the stored rate', { ...buy, defaultFeeRate: 0.15 }, null],
  [
    'another rate',
    { ...buy, defaultFeeRate: 0.12 },
    { kind: 'update', rate: 0.15, display: '0.15', current: '0.12' },
  ],
  [
    'a rate that rounds',
    { ...buy, amount: 1000, fee: 5 },
    { kind: 'set', rate: 0.5, display: '0.5', current: '' },
  ],
  ['a fee that was filled in', { ...buy, userEdited: false }, null],
  [
    'nothing typed yet',
    { ...buy, fee: '', discoverable: true },
    { kind: 'discover', rate: null, display: '', current: '' },
  ],
  ['a fee as large as the amount', { ...buy, fee: 10000 }, null],
])('%s', (_, input, suggestion) => expect(suggestDefaultFeeRate(input)).toEqual(suggestion))

test('the third amount of a contract note follows from the two that were typed', () => {
  let direction = 'buy'
  const link = useTradeFeeSettleLink(() => direction)
  const type = (field: 'trade' | 'fee' | 'settle', text: string) => {
    link[field].value = text
    link.onAmountInput(field)
  }
  type('trade', '10000')
  type('fee', '5')
  expect(link.settle.value).toBe('10005.00')
  direction = 'sell'
  link.relink()
  expect(link.settle.value).toBe('9995.00')
  type('fee', '1,000')
  expect(link.settle.value).toBe('')
  type('settle', '9990')
  type('trade', '20000')
  expect([link.fee.value, link.settle.value]).toEqual(['1,000', '9990'])

  link.reset()
  type('settle', '10005')
  link.applyFee(5)
  expect(link.trade.value).toBe('10010.00')
  link.setTradeAndFee(100, null)
  expect([link.fee.value, link.settle.value]).toEqual(['', ''])
})
