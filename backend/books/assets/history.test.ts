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
