import { expect, test } from 'vitest'
import type { Asset } from '@/api/assets'
import type { CashAccount, CashLinkMode, CashSettings } from '@/api/cash'
import { proposedSource, sourceIds, storedSource } from './moneySource'

const account = { id: 'purse', currency: 'CNY', enabled: true, balance: 3000 }
const cash = { kind: 'cash', id: 'purse' }

test("suggests the holding's own default, or else an automatically linked cash account", () => {
  const unset = { kind: 'unset' }
  const auto: CashSettings = { link_mode: 'auto', excluded_asset_ids: [] }
  const cases: [Partial<Asset>, CashAccount | null, CashSettings | undefined, object, CashLinkMode?][] = [
    [{ id: 'a', linked_asset_id: 'b' }, account, auto, { kind: 'asset', id: 'b' }],
    [{ id: 'a', linked_asset_id: 'b' }, null, undefined, { kind: 'asset', id: 'b' }],
    [{ id: 'a' }, account, auto, cash],
    [{ id: 'a' }, account, { link_mode: 'auto', excluded_asset_ids: ['a'] }, unset],
    [{ id: 'a' }, account, { link_mode: 'manual' }, unset],
    [{ id: 'a' }, account, undefined, unset],
    [{ id: 'a' }, null, auto, unset],
    [{}, account, auto, unset],
    [{ id: 'a' }, account, auto, unset, 'none'],
    [{ id: 'a' }, account, { link_mode: 'manual' }, cash, 'cash'],
    [{ id: 'a' }, account, { link_mode: 'auto', excluded_asset_ids: ['a'] }, cash, 'cash'],
    [{ id: 'a' }, null, auto, unset, 'cash'],
    [{ id: 'a' }, account, auto, cash, 'inherit'],
  ]
  for (const [asset, purse, settings, expected, link] of cases) {
    expect(proposedSource(asset, purse, settings, link)).toEqual(expected)
  }
  expect(proposedSource({}, account, auto, undefined, true)).toEqual(cash)
})

test('sends at most one payment account, and reads it back', () => {
  expect(sourceIds({ kind: 'unset' })).toEqual({})
  expect(sourceIds({ kind: 'none' })).toEqual({})
  expect(sourceIds({ kind: 'asset', id: 'b' })).toEqual({ linked_asset_id: 'b' })
  expect(sourceIds({ kind: 'cash', id: 'purse' })).toEqual({ cash_account_id: 'purse' })
  expect(storedSource({ linked_asset_id: 'b', cash_account_id: 'purse' })).toEqual({ kind: 'asset', id: 'b' })
  expect(storedSource({ linked_asset_id: null, cash_account_id: 'purse' })).toEqual(cash)
  expect(storedSource({ linked_asset_id: null })).toEqual({ kind: 'none' })
})
