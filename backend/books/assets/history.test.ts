import { expect, test } from 'vitest'
import { openTestAccount } from '../../accounts/testAccount'
import { readEntry } from '../trades/readEntry'
import { recordEntry } from '../trades/recording'
import { createHolding } from './creation'
import { historyDays } from './history'

test('the history ends with a day trade in which only the exchange rate caused a loss', () => {
  const account = openTestAccount('2026-03-06')
  const share = { system_asset_id: 'hk-09801', is_hk_connect: true, quantity: 0 }
  const holding = createHolding(account, { portfolio_id: 'p', ...share })
  const trade = (date: string, type: string, amount: number) => {
    const paid = { quantity: 10, original_amount: 3000, amount }
    recordEntry(account, readEntry(account, { asset_id: holding.id, date, type, ...paid }), {})
  }
  trade('2026-03-02', 'buy', 2700)
  trade('2026-03-03', 'sell', 2700)
  trade('2026-03-05', 'buy', 2710)
  trade('2026-03-05', 'sell', 2700)
  const [last, ...earlier] = historyDays(account, holding).reverse()
  expect(last).toMatchObject({ date: '2026-03-05', daily_pnl: -10, daily_pnl_original: 0 })
  expect(earlier).toHaveLength(3)
})

test("earlier purchases add profits to the holding's history only if they explain its opening quantity", () => {
  let today = '2026-03-02'
  const account = openTestAccount(() => today)
  const opening = { quantity: 1000, original_cost_price: 5, cumulative_pnl_original: 5000 }
  const share = createHolding(account, { portfolio_id: 'p', system_asset_id: 'a-609101', ...opening })
  today = '2026-03-10'
  const buy = (quantity: number) => {
    const bought = { asset_id: share.id, type: 'buy', date: '2026-02-03', quantity }
    recordEntry(account, readEntry(account, { ...bought, original_amount: 10 * quantity }), {})
  }
  const firstProfits = () => {
    const days = historyDays(account, share)
    return [days.find((day) => day.holding_pnl !== null), days.find((day) => day.cumulative_pnl !== null)]
  }
  buy(600)
  expect(firstProfits()).toMatchObject([{ date: '2026-03-02' }, { date: '2026-03-02' }])
  buy(400)
  expect(firstProfits()).toMatchObject([{ date: '2026-02-03' }, { date: '2026-02-03' }])
})
