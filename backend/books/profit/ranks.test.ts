import { afterEach, beforeEach, expect, test } from 'vitest'
import { sum } from '../../../src/api/numbers'
import type { Account } from '../../accounts/account'
import { openAccounts } from '../../accounts/openAccounts'
import { fillSampleHousehold } from '../../sample/sample'
import { openStore, type Store } from '../../storage/store'
import { createHolding } from '../assets/creation'
import { homeStats } from '../home/homeStats'
import { profitOverview } from './overview'
import { annualReturn, cumulativeProfit, holdingProfit, rankAssets, rankPortfolios } from './ranks'
import { rankToday, updateStatus } from './ranksToday'
import { unmaintainedAssets } from './unmaintained'

let store: Store
let account: Account
let today: string
let time: string

beforeEach(() => {
  store = openStore(':memory:')
  today = '2026-12-22'
  time = '12:00'
  const clock = { now: () => new Date(`${today}T${time}:00+08:00`), today: () => today }
  account = openAccounts(store, clock)('someone')
  fillSampleHousehold(account)
})
afterEach(() => store.close())

interface Row {
  pnl: number | null
  display_pnl: number | null
  assets?: Row[]
}
const all = ({ profit_top, loss_top }: { profit_top: Row[]; loss_top: Row[] }) => [...profit_top, ...loss_top]
const total = (rows: Row[]) => sum(rows.map(({ display_pnl }) => display_pnl ?? 0))

test.each(['CNY', 'USD'])(
  "in %s, rankings add up to the home tab's profit, and no gain is listed as a loss",
  (currency) => {
    const key = 'display_main_currency'
    account.put('settings', key, { key, value: currency })
    const turned = new Set<string>()
    for (today of ['2026-12-18', '2026-12-20', '2026-12-22', '2026-12-23']) {
      const home = homeStats(account)
      const day = rankToday(account)
      const rankings = [
        ['displayPositionPnl', rankAssets(account, holdingProfit('pnl'), {})],
        ['displayPositionPnl', rankPortfolios(account, holdingProfit('rate'))],
        ['displayCumulativePnl', rankAssets(account, cumulativeProfit, {})],
        ['displayCumulativePnl', rankPortfolios(account, cumulativeProfit)],
        ['displayHoldingPnl', day.asset_breakdown],
        ['displayHoldingPnl', day.portfolio_breakdown],
      ] as const
      expect(day).toMatchObject({
        display_total_pnl: home.displayHoldingPnl,
        effective_date: home.systemEffectiveDate,
        updated_count: home.updatedCount,
        total_return_rate: Math.round(Number(home.dailyPnlRate) * 100) / 10_000,
      })
      // Holdings that wait for their profit have the same value as on home.
      const values = new Map(home.allRankAssets!.map(({ id, displayAmount }) => [id, displayAmount]))
      for (const { id, display_amount } of day.asset_breakdown.pending!)
        expect([today, display_amount]).toEqual([today, values.get(id)])
      for (const [figure, ranking] of rankings) {
        expect([today, figure, total(all(ranking))]).toEqual([today, figure, home[figure]])
        expect(ranking.profit_top.every(({ display_pnl }) => display_pnl! >= 0)).toBe(true)
        expect(ranking.loss_top.every(({ display_pnl }) => display_pnl! < 0)).toBe(true)
        for (const row of all(ranking)) {
          if (row.assets) expect(total(row.assets)).toBe(row.display_pnl)
          if (row.pnl! * row.display_pnl! < 0) turned.add(figure)
        }
      }
    }
    expect([...turned]).toEqual(currency === 'CNY' ? [] : expect.arrayContaining(['displayHoldingPnl']))
  },
)

test('sorts by rate if chosen, with missing rates last', () => {
  const rates = (order: 'pnl' | 'rate') =>
    rankAssets(account, holdingProfit(order), { limit: 5 }).profit_top.map(({ return_rate }) => return_rate!)
  const best = rates('rate')
  expect(best).toEqual([...best].sort((one, other) => other - one))
  expect(best[4]!).toBeGreaterThan(Math.min(...rates('pnl')))
  const returns = rankAssets(account, annualReturn, {})
  expect(returns.profit_top[0]!.xirr).toBeGreaterThan(returns.profit_top[1]!.xirr!)
})

test.each([
  ['2026-12-22', 'shares have the price of the day, funds that of the day before', 'live'],
  ['2026-12-20', 'at the weekend all have that of Friday', 'settled'],
])('in the evening of %s, %s', (day, _prices, mode) => {
  today = day
  time = '18:00'
  const { pnl_mode, updated_count, total_count, portfolio_breakdown } = rankToday(account)
  expect([pnl_mode, updated_count === total_count]).toEqual([mode, mode === 'settled'])
  const rows = [portfolio_breakdown.profit_top, portfolio_breakdown.loss_top, portfolio_breakdown.pending!]
  expect(sum(rows.flat().map((row) => row.updated_count!))).toBe(updated_count)
  // Holdings whose profits aren't calculated yet have a value, too.
  expect(rows.flat().map(({ amount }) => amount! > 0)).toEqual([true, true, true, true])
})

test('a new holding waits for its first profit, or for the user to enter its cost', () => {
  time = '18:00'
  const before = { status: updateStatus(account), unmaintained: unmaintainedAssets(account) }
  const portfolio_id = account.list('portfolios')[0]!.id
  const added = createHolding(account, { portfolio_id, system_asset_id: 'hk-09801', quantity: 100 })
  const status = updateStatus(account)
  expect(status.pending_count).toBe(before.status.pending_count + 1)
  expect(status.pending_assets).toContainEqual(
    expect.objectContaining({ asset_id: added.id, reason: 'new_asset' }),
  )
  expect(rankToday(account)).toMatchObject({ updated_count: status.updated_count })
  expect(rankToday(account).asset_breakdown.pending!.map(({ id }) => id)).toContain(added.id)

  const listed = (metric?: string) => unmaintainedAssets(account, metric).items.map(({ id }) => id)
  expect(listed('cost_price')).toContain(added.id)
  expect(unmaintainedAssets(account).total).toBe(before.unmaintained.total + 1)
  const { total_assets } = profitOverview(account)
  expect(unmaintainedAssets(account, 'cost_price').total).toBe(total_assets)
  today = '2026-12-23'
  expect(updateStatus(account).pending_assets.map(({ asset_id }) => asset_id)).not.toContain(added.id)

  const maintained = account.book
    .holdings()
    .find((one) => account.book.valuation(one).position && one.system_asset_id)!
  expect(listed()).not.toContain(maintained.id)
  account.book.saveHolding({ ...maintained, enable_cost_pnl: false })
  expect(listed('cost_price')).toContain(maintained.id)
  expect(listed('cum_pnl')).not.toContain(maintained.id)
})
