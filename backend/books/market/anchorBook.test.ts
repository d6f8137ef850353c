import { beforeEach, expect, test } from 'vitest'
import type { Account } from '../../accounts/account'
import { openTestAccount } from '../../accounts/testAccount'
import { findInstrument } from '../../market/instruments'
import { priceOn } from '../../market/prices'
import type { Holding } from '../../schema/assets'
import { createHolding } from '../assets/creation'
import { editableAnchors, setAnchor, setAnchors, watchedPrices } from './anchorBook'

let today: string
let account: Account
let wine: Holding
let chips: Holding

beforeEach(() => {
  today = '2026-12-22'
  account = openTestAccount(() => today)
  const hold = (system_asset_id: string) =>
    createHolding(account, { portfolio_id: 'p', system_asset_id, quantity: 100 })
  wine = hold('a-609118')
  chips = hold('a-309011')
  hold('a-980501-otc')
  createHolding(account, { portfolio_id: 'p', is_custom: true, name: '存单', original_amount: 1 })
})

const batch = (items: object[], more = {}) =>
  setAnchors(account, {
    portfolio_id: 'p',
    buy_notify_enabled: true,
    sell_notify_enabled: false,
    items,
    ...more,
  })

test('saves the target prices of a portfolio at once: a price changes the stored one, and none keeps it', () => {
  const one = wine.id
  const other = chips.id
  batch([
    { asset_id: one, direction: 'buy', anchor_price: 100, remark: '加仓' },
    { asset_id: one, direction: 'sell', anchor_price: 900, remark: null },
    { asset_id: other, direction: 'buy', anchor_price: 1.2345, remark: null },
  ])
  batch([
    { asset_id: one, direction: 'buy', anchor_price: 120, remark: '加仓' },
    { asset_id: one, direction: 'sell', anchor_price: null, remark: null },
  ])
  expect(editableAnchors(account, 'p')).toMatchObject([
    {
      code: '609118',
      buy_anchor: { anchor_price: 120, remark: '加仓', notify_enabled: true },
      sell_anchor: null,
    },
    { code: '309011', buy_anchor: { anchor_price: 1.2345 }, sell_anchor: null },
  ])
  account.put('portfolios', 'q', { ...account.get('portfolios', 'p')!, id: 'q' })
  const item = { asset_id: one, direction: 'buy', anchor_price: 1 }
  expect(() => batch([item], { portfolio_id: 'q' })).toThrow('资产不在所选的组合里')
  expect(() => batch([{ ...item, anchor_price: 0 }])).toThrow('锚点价格须大于 0')
})

test('lists reached target prices first, then by distance from the current price', () => {
  const price = (id: string, date: string) => priceOn(findInstrument(id)!, date)
  const before = price('a-309011', today)
  const after = price('a-309011', '2026-12-23')
  const chipsNow = price('a-309011', today)
  const wineNow = price('a-609118', today)
  setAnchor(account, chips, after < before ? 'buy' : 'sell', { anchor_price: after })
  // At half of the price the fall is 50 %; at 1.4 times, it is less.
  setAnchor(account, wine, 'buy', { anchor_price: wineNow / 2 })
  setAnchor(account, wine, 'sell', { anchor_price: wineNow * 1.4 })
  setAnchor(account, chips, after < before ? 'sell' : 'buy', {
    anchor_price: chipsNow * (after < before ? 1.9 : 0.1),
  })
  expect(watchedPrices(account).map(({ status }) => status)).toEqual(Array(4).fill('active'))
  today = '2026-12-23'
  expect(watchedPrices(account)).toMatchObject([
    { code: '309011', status: 'triggered', triggered_at: today },
    { code: '609118', direction: 'sell' },
    { code: '609118', direction: 'buy' },
    { code: '309011', status: 'active' },
  ])
})
