import { expect, test } from 'vitest'
import { dividendFigures, type TypedDividend } from './dividend'

const dividend = (change: Partial<TypedDividend> = {}): TypedDividend => ({
  total: '',
  cashMode: 'total',
  unitPrice: '',
  baseQuantity: '',
  handedOver: '',
  ...change,
})

test('a cash dividend is the typed total, or the amount per unit times quantity', () => {
  const figures = (typed: Partial<TypedDividend>) =>
    dividendFigures(dividend(typed), 'cash', { price: '1', rate: 1 })
  expect(figures({ total: '35' })).toEqual({ amount: '35', quantity: '' })
  const byUnit = { cashMode: 'unit', baseQuantity: '1000', unitPrice: '0.035', total: '9' } as const
  expect(figures(byUnit)).toEqual({ amount: '35.00', quantity: '' })
  expect(figures({ ...byUnit, unitPrice: '' }).amount).toBe('')
})

test.each<[string, Partial<TypedDividend>, string, number, { quantity: string; amount: string }]>([
  ['typed shares', { quantity: '200' }, '1.5', 1, { quantity: '200', amount: '300.00' }],
  ['shares priced in HKD', { quantity: '200' }, '1.5', 0.92, { quantity: '200', amount: '276.00' }],
  ['the same without a rate', { quantity: '200' }, '1.5', 0, { quantity: '200', amount: '' }],
  ['a handed-over total', { handedOver: '120.5' }, '2', 1, { quantity: '60.2500', amount: '120.50' }],
  ['one in CNY for HKD', { handedOver: '92' }, '2', 0.92, { quantity: '50.0000', amount: '92.00' }],
  ['one without a price', { handedOver: '120.5' }, '', 1, { quantity: '', amount: '120.5' }],
  ['shares in its place', { handedOver: '120.5', quantity: '1' }, '', 1, { quantity: '1', amount: '' }],
])('of a reinvested dividend, %s', (_, typed, price, rate, expected) =>
  expect(dividendFigures(dividend(typed), 'reinvest', { price, rate })).toEqual(expected),
)
