import { expect, test } from 'vitest'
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
