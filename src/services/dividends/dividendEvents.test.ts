import { expect, test } from 'vitest'
import type { DividendEvent, DividendShare, RankedDividends } from '@/api/dividends'
import { dividendEntry, dividendKey, isDividendOf } from './dividendEvents'

test.each([{ ex_date: '2026-05-06' }, { date: '2026-05-06' }, { ex_date: '20260506' }])(
  'shows the ex-dividend date that the service sends as %o',
  (dated) => {
    const event = { amount: 10, sub_holdings: [], ...dated } as unknown as DividendEvent
    expect(dividendEntry(event, 'CNY').ex_date).toBe('2026-05-06')
  },
)

test.each([
  { of: 'a new holding of the asset', asset_id: 'c', system_asset_id: 'fund', isFound: true },
  { of: 'a holding, from a service that omits the asset', asset_id: 'b', isFound: true },
  { of: 'another asset', asset_id: 'd', system_asset_id: 'stock', isFound: false },
])("finds an asset's dividends: $of", ({ asset_id, system_asset_id, isFound }) => {
  const holdings = [{ asset_id: 'a' }, { asset_id: 'b' }]
  const asset = { asset_id: 'a', system_asset_id: 'fund', sub_holdings: holdings } as RankedDividends
  const event = { asset_id, system_asset_id, sub_holdings: [{ asset_id }] } as DividendEvent
  expect(isDividendOf(asset, event)).toBe(isFound)
})

test.each([
  [{ dividend_id: 'regular' }, { dividend_id: 'special' }],
  // A service that omits the ids.
  [{}, {}],
])('tells two dividends of an asset on one day apart: %o, %o', (...ids) => {
  const keys = ids.map((share, index) =>
    dividendKey({ ex_date: '2026-05-06', amount: 100 + index, sub_holdings: [share as DividendShare] }),
  )
  expect(new Set(keys).size).toBe(2)
})
