import { afterEach, expect, test } from 'vitest'
import { getAssetAliasOrName, getMarketBadgeLabel, setDisplayNamePreference } from './holdingNames'

afterEach(() => setDisplayNamePreference(() => true))

test.each([
  [{ market: 'a', type: 'etf' }, '基'],
  [{ market: '美股', type: 'stock' }, '美'],
  [{ market: 'a', type: 'bond' }, ''],
  [{ market: 'A股', type: 'other', invest_type: '货币型-普通货币' }, '基'],
  [{ market: 'hk', is_custom: true }, '自定义'],
  [{ market: 'hk', is_hk_connect: true }, '港股通'],
  [undefined, ''],
])('the badge of %j is "%s"', (asset, label) => expect(getMarketBadgeLabel(asset)).toBe(label))

test("prefers the user's own name, then the preferred type of name", () => {
  const asset = { name: 'Sample Inc', display_name: ' 样本公司 ', alias: ' ' }
  expect(getAssetAliasOrName(asset)).toBe('样本公司')
  expect(getAssetAliasOrName({ ...asset, alias: '养老' })).toBe('养老')
  setDisplayNamePreference(() => false)
  expect(getAssetAliasOrName(asset)).toBe('Sample Inc')
  expect(getAssetAliasOrName(null, '')).toBe('')
})
