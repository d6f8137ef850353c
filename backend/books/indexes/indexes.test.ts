import { beforeEach, expect, test } from 'vitest'
import type { IndexAnalysis } from '../../../src/api/indexes'
import { round } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { openTestAccount } from '../../accounts/testAccount'
import { exchangeRate } from '../../market/currencies'
import { findIndex, indexes } from '../../market/indexes'
import { levelOn } from '../../market/indexLevels'
import { findInstrument } from '../../market/instruments'
import { priceOn } from '../../market/prices'
import { ask, closeBackend, openBackend, signIn } from '../../testBackend'
import { createHolding } from '../assets/creation'
import { removeEntry } from '../trades/editing'
import { readEntry } from '../trades/readEntry'
import { recordEntry } from '../trades/recording'
import { indexAnalysis } from './analysis'
import { costPoint, exclusionReason } from './costPoint'
import { candidatesFor, membersOf, resetMembers, setMembers } from './members'
import { changeView, indexOverview, orderIndexes } from './overview'

let today: string
let account: Account
beforeEach(() => {
  today = '2026-12-22'
  account = openTestAccount(() => today)
})

const large = findIndex('990300.SH')!
const middle = findIndex('990905.SH')!
const hold = (system_asset_id: string, quantity = 1000) =>
  createHolding(account, { portfolio_id: 'p', system_asset_id, quantity }).id
const buy = (system_asset_id: string, first_tx_date: string, first_tx_quantity: number) => {
  const first = { first_tx_date, first_tx_quantity, first_tx_price: 4, add_mode: 'transaction' }
  return createHolding(account, { portfolio_id: 'p', system_asset_id, ...first }).id
}
const trade = (direction: 'buy' | 'sell', amount: number, point: number | null) => ({
  direction,
  amount,
  point,
})

test("the prices of an index's funds follow the index over years", () => {
  for (const index of indexes) {
    const changeOf = (on: (date: string) => number) => on('2026-06-30') / on('2023-06-30') - 1
    const level = changeOf((date) => levelOn(index, date)!.close)
    for (const id of index.trackers) {
      const fund = changeOf((date) => priceOn(findInstrument(id)!, date))
      expect(Math.abs(fund - level), `${id} and ${index.name}`).toBeLessThan(0.12)
    }
  }
})

test.each([
  ['one buy', [trade('buy', 1000, 4000)], 4000],
  ['as much money at half the level buys twice the points', [trade('buy', 1, 4), trade('buy', 1, 2)], 2.67],
  ['a profit that was taken lowers the cost', [trade('buy', 300, 3000), trade('sell', 200, 4000)], 2000],
])("calculates the user's cost in index points: %s", (_what, trades, expected) => {
  expect(exclusionReason(trades, false)).toBeUndefined()
  expect(costPoint(trades)).toBe(expected)
})

test.each([
  ['no_buy', [], false],
  ['net_sell', [trade('buy', 100, 10), trade('sell', 100, 20)], false],
  ['point_missing', [trade('buy', 100, 10), trade('buy', 100, null)], false],
  ['cleared', [trade('buy', 100, 10)], true],
  [null, [trade('buy', 100, 10), trade('sell', 60, 5)], false],
] as const)('excludes from the cost in index points: %s', (reason, trades, isCleared) => {
  expect(exclusionReason([...trades], isCleared)).toBe(reason)
})

test('calculates the cost from transactions, also on holidays and days without an index level', () => {
  const etf = buy('a-519801', '2026-06-27', 1000)
  buy('a-980101-otc', '2026-12-22', 500)
  hold('a-980101-otc')
  const { timeline, cost_point, ...analysis } = indexAnalysis(account, large)
  expect(timeline).toMatchObject([
    // A transaction on a Saturday gets the next index level.
    {
      date: '2026-06-27',
      point_date: '2026-06-29',
      point: levelOn(large, '2026-06-29')!.close,
      amount: 4000,
    },
    { date: '2026-12-22', point: levelOn(large, today)!.close, amount: 2000 },
  ])
  const points = timeline.reduce((sum, { amount, point }) => sum + amount / point!, 0)
  expect(cost_point).toBeCloseTo(6000 / points, 2)
  const { quotes, current_point, as_of_date, cost_candidate_count, cost_included_count } = analysis
  expect(quotes.at(-1)).toEqual({ date: as_of_date, close: current_point })
  expect([cost_included_count, cost_candidate_count, analysis.net_invest]).toEqual([2, 3, 6000])
  expect(analysis.assets.map((asset) => asset.cost_excluded_reason)).toEqual([null, null, 'no_buy'])
  const incomplete = candidatesFor(account, large).map((asset) => asset.possibly_incomplete)
  expect(incomplete).toEqual([false, false, true])

  // The proceeds of a sale are reduced by its fee.
  const sale = { type: 'sell', date: today, quantity: 100, original_amount: 400, original_fee: 5 }
  const sold = recordEntry(account, readEntry(account, { asset_id: etf, ...sale }), {})
  const { net_invest, timeline: traded } = indexAnalysis(account, large)
  expect([net_invest, traded.find(({ direction }) => direction === 'sell')!.amount]).toEqual([5605, 400])
  removeEntry(account, sold.id)

  buy('a-519801', '2012-03-01', 10)
  expect(indexAnalysis(account, large)).toMatchObject({ skipped_count: 1, cost_point })
  expect(indexAnalysis(account, large, 'all').quotes[0]!.date).toBe('2015-01-05')
})

test("converts each trade at its own day's exchange rate, so that later days don't change it", () => {
  account.put('settings', 'display_main_currency', { key: 'display_main_currency', value: 'USD' })
  buy('a-980101-otc', '2026-03-02', 5000)
  const { timeline, display_net_invest } = indexAnalysis(account, large)
  const paid = round(20_000 / exchangeRate('USD', '2026-03-02'), 2)
  expect([timeline[0]!.display_amount, display_net_invest]).toEqual([paid, paid])
})

test('an asset counts towards one index, can be moved manually, and returns to the index that it tracks', () => {
  const etf = hold('a-519801')
  const fund = hold('a-519812')
  const share = hold('a-609101')
  const members = () => [large, middle].map((index) => membersOf(account, index).map(({ id }) => id))
  const statuses = () => candidatesFor(account, large).map(({ status }) => status)
  expect(members()).toEqual([[etf], [fund]])

  setMembers(account, large, [fund, share])
  expect(members()).toEqual([[fund, share], []])
  expect(statuses()).toEqual(['suggested_not_included', 'included', 'included'])
  // A manually added asset returns to the index that it tracks.
  setMembers(account, large, [share])
  expect(members()).toEqual([[share], [fund]])
  resetMembers(account, large)
  expect(members()).toEqual([[etf], [fund]])
  expect(() => setMembers(account, large, [])).toThrow('至少保留 1 个资产')
  expect(() => setMembers(account, large, ['gone'])).toThrow()
})

test('adding an index and removing it again leaves assets in the other indexes', async () => {
  openBackend()
  await signIn()
  const { id: portfolio_id } = await ask<{ id: string }>('POST', '/portfolios/', { name: '基金' })
  const add = async (system_asset_id: string) =>
    (await ask<{ id: string }>('POST', '/assets/', { portfolio_id, system_asset_id, quantity: 100 })).id
  const etf = await add('a-519801')
  const fund = await add('a-519812')
  const share = await add('a-609101')
  const members = async () =>
    (await ask<IndexAnalysis>('GET', `/index-analysis/${middle.code}`)).assets.map(({ asset_id }) => asset_id)

  await ask('PUT', `/index-analysis/${middle.code}/members`, { asset_ids: [etf, fund] })
  const plan = { index_code: large.code, asset_ids: [share] }
  const { id } = await ask<{ id: string }>('POST', '/index-cost/', plan)
  await ask('DELETE', `/index-cost/${id}`)
  expect(await members()).toEqual([etf, fund])
  closeBackend()
})

test('sorts indexes by value until the user reorders them, and shows them while held or chosen', () => {
  expect(indexOverview(account)).toMatchObject({ indexes: [], empty_reason: 'no_asset' })
  hold('a-609101')
  expect(indexOverview(account).empty_reason).toBe('no_matched_index')
  hold('a-519801', 100)
  hold('a-519812', 10_000)
  const indexCodes = () =>
    indexOverview(account).indexes.map(({ index_code, visible }) =>
      visible ? index_code : `(${index_code})`,
    )
  expect(indexCodes()).toEqual([middle.code, large.code])
  orderIndexes(account, [large.code, middle.code])
  changeView(account, middle, { is_hidden: true })
  expect(indexCodes()).toEqual([large.code, `(${middle.code})`])
  orderIndexes(account, [])
  changeView(account, middle, { is_hidden: false })
  expect(indexCodes()).toEqual([middle.code, large.code])
})
