import { expect, test } from 'vitest'
import { formatQuantity, getAssetUnit } from './holdingUnits'

test('each kind of holding has its unit', () => {
  expect([getAssetUnit('gold').per, getAssetUnit('stock', 'coin').per, getAssetUnit('x', 'y').per]).toEqual([
    '克',
    '枚',
    '份',
  ])
})

test.each([
  [12.3456, { type: 'fund' }, '12.35'],
  [0.125, { type: 'stock' }, '0.125'],
  [100.5, {}, '100.50'],
])('%s of %j reads %s', (quantity, kind, text) => expect(formatQuantity(quantity, kind)).toBe(text))
