import { expect, test } from 'vitest'
import { buildAddedAssetIndex, heldAlreadyText, isSearchable, toCatalogueEntry } from './catalogue'

test.each([
  ['60', false],
  ['600', true],
  [' a ', true],
  ['基', true],
  [' ', false],
])('searches for "%s": %s', (keyword, searched) => expect(isSearchable(keyword)).toBe(searched))

test('an entry shows how often and in which portfolios it is held', () => {
  const assets = [
    { system_asset_id: 's1', portfolio_id: 'p1' },
    { system_asset_id: 's1', portfolio_id: 'p2' },
    { system_asset_id: 's1', portfolio_id: 'p1' },
    { system_asset_id: null, portfolio_id: 'p1' },
  ]
  const added = buildAddedAssetIndex(assets, [{ id: 'p1', name: '养老' }])
  const found = { id: 's1', name: '黄金', code: 'AU9999', type: 'gold', market: 'A股' }
  expect(toCatalogueEntry(found, added)).toMatchObject({ isAdded: true, addedCount: 3 })
  expect(toCatalogueEntry({ ...found, id: 's2' }, added)).toMatchObject({ isAdded: false, addedCount: 0 })
  expect(heldAlreadyText('黄金', added.get('s1')!, false)).toContain(
    '3 条「黄金」（「养老」×2、「某个组合」×1）',
  )
})
