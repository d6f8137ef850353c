import { expect, test } from 'vitest'
import type { Asset } from '@/api/assets'
import {
  automaticFee,
  automaticFeeRate,
  completeNote,
  nothingTyped,
  sizeOf,
  type ContractNote,
  type TradeBasis,
  type TypedTrade,
} from './trade'

const fund: Partial<Asset> = { id: 'a1', type: 'fund', system_asset_id: 's1', subscription_fee_rate: 0.15 }
const typed = (leading: TypedTrade['leading'], size: string) => ({ ...nothingTyped(), leading, size })
const basis = (price: string, change: Partial<TradeBasis> = {}): TradeBasis => ({
  type: 'buy',
  asset: fund,
  price,
  ...change,
})

test.each<[string, TypedTrade, TradeBasis & { fee: string }, object]>([
  ['a buy by shares', typed('quantity', '100'), { ...basis('1.2345'), fee: '' }, { amount: '123.45' }],
  [
    'a buy by shares with a fee',
    typed('quantity', '100'),
    { ...basis('1.5'), fee: '5' },
    { amount: '155.00' },
  ],
  ['a buy by amount', typed('amount', '1000'), { ...basis('2'), fee: '1.5' }, { quantity: '499.2500' }],
  ['a buy by amount without a price', typed('amount', '1000'), { ...basis(''), fee: '' }, { quantity: '' }],
  [
    'a sell by amount',
    typed('amount', '1000'),
    { ...basis('3', { type: 'sell' }), fee: '1' },
    { quantity: '333.3333' },
  ],
  [
    'a sell by shares',
    typed('quantity', '100'),
    { ...basis('3', { type: 'sell' }), fee: '1' },
    { amount: '300.00' },
  ],
  ['what is no number', typed('quantity', '1,000'), { ...basis('3'), fee: '' }, { amount: '' }],
])('%s fills in what follows', (_, trade, options, expected) => {
  expect(sizeOf(trade, options)).toEqual({ [trade.leading]: trade.size, ...expected })
})

test('the default fee depends on whether amount or quantity was typed', () => {
  expect(automaticFee(typed('amount', '10000'), basis(''))).toBe('14.98')
  expect(automaticFee(typed('quantity', '1000'), basis('1.5'))).toBe('2.25')
  expect(automaticFee(typed('quantity', ''), basis('1.5'))).toBeUndefined()
  const dear = { ...fund, subscription_fee_rate: 1.5 }
  expect(automaticFee(typed('amount', '1000'), basis('', { asset: dear }))).toBe('14.78')
})

test.each<[string, Partial<TradeBasis>, number | null]>([
  ['bought', {}, 0.15],
  ['sold', { type: 'sell' }, null],
  ['on an exchange', { asset: { ...fund, is_exchange_traded: true } }, null],
  ['without a rate', { asset: { ...fund, subscription_fee_rate: null } }, null],
  ['without a fee', { asset: { ...fund, subscription_fee_rate: 0 } }, 0],
  ['of the user’s own', { asset: { ...fund, is_custom: true } }, null],
])('a fund %s has a fee rate of its own: %j', (_, change, rate) =>
  expect(automaticFeeRate(basis('1', change))).toBe(rate),
)

test.each<[Partial<ContractNote>, 'buy' | 'sell', Partial<ContractNote>]>([
  [{ trade: '10000', fee: '5' }, 'buy', { settle: '10005.00' }],
  [{ trade: '10000', fee: '10' }, 'sell', { settle: '9990.00' }],
  [{ settle: '10005', fee: '5' }, 'buy', { trade: '10000.00' }],
  [{ settle: '9990', fee: '10' }, 'sell', { trade: '10000.00' }],
  [{ trade: '10000', settle: '9990' }, 'sell', { fee: '10.00' }],
  [{ settle: '10005', fee: '5' }, 'sell', { trade: '10010.00' }],
  [{ trade: '10000', fee: '' }, 'buy', { settle: '' }],
  [{ trade: '10000', fee: '1,000' }, 'buy', { settle: '' }],
  [{ trade: '10000' }, 'buy', { fee: '', settle: '' }],
  [{ trade: '1', fee: '2', settle: '9' }, 'buy', {}],
])('of the contract note %j, a %s, follows %j', (note, type, expected) =>
  expect(completeNote(note, type)).toEqual({ ...note, ...expected }),
)
