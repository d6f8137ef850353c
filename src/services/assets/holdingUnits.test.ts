import { expect, test } from 'vitest'
import { formatQuantity, getAssetUnit } from './holdingUnits'

test('returns the unit of each type of holding', () => {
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
])('shows %s of %j as %s', (quantity, kind, text) => expect(formatQuantity(quantity, kind)).toBe(text))
